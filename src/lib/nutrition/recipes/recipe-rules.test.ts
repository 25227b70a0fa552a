/*
 * Checks which issue paths the recipe rules return, and in which order. A table applies one change
 * at a time to a valid recipe and runs both the validation and the stricter verification on it, so
 * it also pins that verification repeats the validation issues before its own.
 */
import { expect, it } from 'vitest'
import { createRecipeVersion } from '../../../../tests/recipes'
import { getNutritionRecipeVerificationIssues, validateNutritionRecipeDraft } from './recipe-rules'

const { ingredients, nutrientsPer100g, provenance } = createRecipeVersion()
const [ingredient] = ingredients

// The first list has the validation issues, the second what verification adds to them. For the
// invalid ingredients, null yields just its own path, the second entry is valid, and the third
// repeats the id of the second. The missing nutrient counts as invalid but not as unproven.
it.each<[string, object, string[], string[]]>([
  ['a verified recipe', {}, [], []],
  ['no name and a yield below 1 g', { name: ' ', yieldGrams: 0.5 }, ['name', 'yieldGrams'], []],
  ['a yield in thousandths of a gram', { yieldGrams: 10.125 }, ['yieldGrams'], []],
  ['no ingredients', { ingredients: [] }, ['ingredients'], []],
  [
    'invalid ingredients',
    { ingredients: [null, ingredient, { ...ingredient, amountGrams: 0, allergens: ['молоко', 'молоко'] }] },
    ['ingredients.0', 'ingredients.2.id', 'ingredients.2.amountGrams', 'ingredients.2.allergens'],
    [],
  ],
  ['unconfirmed allergens', { allergensConfirmed: false }, [], ['allergensConfirmed']],
  ['an undeclared allergen of an ingredient', { allergens: ['яйца'] }, [], ['allergens']],
  [
    'a missing nutrient and one above the maximum',
    { nutrientsPer100g: { ...nutrientsPer100g, sodiumMg: undefined, fatG: 1001 } },
    ['nutrientsPer100g.fatG', 'nutrientsPer100g.sodiumMg'],
    [],
  ],
  [
    'a nutrient without evidence',
    { nutrientsPer100g: { ...nutrientsPer100g, fiberG: 3 } },
    [],
    ['evidenceScope.nutrientKeys.fiberG'],
  ],
  [
    'an unknown kind of source and a timestamp in another format',
    { provenance: { ...provenance, sourceType: 'toString', checkedAt: '2026-03-01T08:00:00+00:00' } },
    ['provenance.sourceType', 'provenance.checkedAt'],
    [],
  ],
])('lists the validation and verification issues of %s', (_name, change, validationIssues, otherIssues) => {
  // The spread replaces whole top-level fields, which is why cases for a nested field spread the
  // original nutrients or provenance themselves.
  const recipe = { ...createRecipeVersion(), ...change }
  expect(validateNutritionRecipeDraft(recipe)).toEqual(validationIssues)
  expect(getNutritionRecipeVerificationIssues(recipe)).toEqual([...validationIssues, ...otherIssues])
})

it('reports a single issue if the recipe is not a record', () => {
  expect(getNutritionRecipeVerificationIssues([])).toEqual(['shape'])
})
