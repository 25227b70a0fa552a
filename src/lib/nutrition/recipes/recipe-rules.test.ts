import { expect, it } from 'vitest'
import { createRecipeVersion } from '../../../../tests/recipes'
import { getNutritionRecipeVerificationIssues, validateNutritionRecipeDraft } from './recipe-rules'

const { ingredients, nutrientsPer100g, provenance } = createRecipeVersion()
const [ingredient] = ingredients

it.each<[string, object, string[], string[]]>([
  ['a verified recipe', {}, [], []],
  ['no name and no yield', { name: ' ', yieldGrams: 0.5 }, ['name', 'yieldGrams'], []],
  ['thousandths of a gram', { yieldGrams: 10.125 }, ['yieldGrams'], []],
  ['no ingredients', { ingredients: [] }, ['ingredients'], []],
  [
    'unsound ingredients',
    { ingredients: [null, ingredient, { ...ingredient, amountGrams: 0, allergens: ['молоко', 'молоко'] }] },
    ['ingredients.0', 'ingredients.2.id', 'ingredients.2.amountGrams', 'ingredients.2.allergens'],
    [],
  ],
  ['an unconfirmed list', { allergensConfirmed: false }, [], ['allergensConfirmed']],
  ['an undeclared allergen', { allergens: ['яйца'] }, [], ['allergens']],
  [
    'a lost and an impossible nutrient',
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
    'a source of no known kind, checked some time',
    { provenance: { ...provenance, sourceType: 'toString', checkedAt: '2026-03-01T08:00:00+00:00' } },
    ['provenance.sourceType', 'provenance.checkedAt'],
    [],
  ],
])('%s', (_name, change, faults, doubts) => {
  const recipe = { ...createRecipeVersion(), ...change }
  expect(validateNutritionRecipeDraft(recipe)).toEqual(faults)
  expect(getNutritionRecipeVerificationIssues(recipe)).toEqual([...faults, ...doubts])
})

it('what is no record at all has one fault', () => {
  expect(getNutritionRecipeVerificationIssues([])).toEqual(['shape'])
})
