/*
 * Tests the arithmetic of a portion and the guard that depends on it. The first table fixes the
 * rounding of the calculated nutrients; the second damages a valid selection in one place at a
 * time and expects the guard to notice it.
 */
import { expect, it } from 'vitest'
import { createRecipeSelection } from '../../../../tests/recipes'
import type { NutritionRecipeSelectionSnapshot } from '../../../types/nutrition-recipe'
import { calculateNutritionPortion } from '../nutrients'
import { isNutritionRecipeSelectionSnapshot } from './recipe-selection'

// Results are rounded to three decimals: 3.333 × 33.33 / 100 = 1.1108889 gives 1.111, and 0.005 ×
// 10 / 100 = 0.0005 is rounded up to 0.001.
it.each([
  [250, 150, 375],
  [3.333, 33.33, 1.111],
  [7.777, 12.34, 0.96],
  [0.005, 10, 0.001],
  [12.5, 0.01, 0.001],
])('with %f g of protein per 100 g, a portion of %f g contains %f g', (per100g, portionGrams, inPortion) => {
  const nutrients = {
    energyKcal: null,
    proteinG: per100g,
    carbohydrateG: 0,
    fatG: 0,
    fiberG: null,
    sodiumMg: 0,
  }
  // Energy and fiber are both unknown, but only energy is required. The zeros count as known
  // values.
  expect(calculateNutritionPortion(nutrients, portionGrams)).toMatchObject({
    nutrients: { proteinG: inPortion, fiberG: null },
    completeness: 'incomplete',
    missingNutrients: ['energyKcal', 'fiberG'],
    missingRequiredNutrients: ['energyKcal'],
  })
})

// The callbacks change the selection in place and their return values are ignored; `splice(0)`
// empties a list.
it.each<[string, boolean, (selection: NutritionRecipeSelectionSnapshot) => unknown]>([
  ['correct values', true, () => {}],
  [
    'a portion in thousandths of a gram',
    false,
    ({ portion }) => Object.assign(portion, { portionGrams: 12.345 }),
  ],
  ['nutrients for another portion', false, ({ portion }) => Object.assign(portion, { portionGrams: 151 })],
  [
    'a slightly wrong nutrient',
    false,
    ({ portion }) => Object.assign(portion.nutrients, { proteinG: 5.0001 }),
  ],
  ['an incomplete list of missing nutrients', false, ({ portion }) => portion.missingNutrients.splice(0)],
  ['a nutrient without evidence', false, ({ provenance }) => provenance.evidenceScope.nutrientKeys.pop()],
  ['an undeclared allergen', false, ({ allergens }) => allergens.splice(0)],
  [
    'a timestamp without milliseconds',
    false,
    all => Object.assign(all, { verifiedAt: '2026-03-01T08:00:00Z' }),
  ],
])('a selection with %s is valid: %s', (_name, isValid, change) => {
  // Created anew for each case, because `change` modifies it.
  const selection = createRecipeSelection()
  change(selection)
  expect(isNutritionRecipeSelectionSnapshot(selection)).toBe(isValid)
})
