/*
 * Checks how a draft with untidy typed texts becomes a save request, and how that request becomes
 * one for the next version. The tests share one breakfast with two dishes, built from the default
 * draft, and don't change it. The order of fields is compared as well as the values, because a
 * repeated save must produce the same JSON text.
 */
import { expect, it } from 'vitest'
import { createDefaultNutritionCoachDraft } from './order-draft'
import { nutritionCoachDraftToUpsertInput, toNutritionRevisionInput } from './order-input'

const draft = createDefaultNutritionCoachDraft('k', 'anna', 'kitchen', '2026-03-11')
const [breakfast] = draft.meals
const [dish] = breakfast?.items ?? []
if (!breakfast || !dish) throw new Error('the menu has no dish')
/**
 * The stray spaces, the empty allergen between two commas, the blank line and the decimal comma
 * give the conversion something to clean up.
 */
const typed = {
  ...draft,
  meals: [
    {
      ...breakfast,
      label: ' Завтрак ',
      note: '  ',
      items: [
        { ...dish, allergens: 'орехи, , мёд', name: 'Каша ', portionGrams: '150,5', note: ' тёплая ' },
        { ...dish, catalogRecipeVersionId: 'v2' },
      ],
    },
  ],
  restrictionNotes: 'без соли\n\n  гастрит ',
}

it('converts the texts of a draft to the values and the order of fields in the request', () => {
  const input = nutritionCoachDraftToUpsertInput(typed, null)
  expect(input).toMatchObject({
    dailyTargetVersionId: null,
    menu: { meals: [{ label: 'Завтрак', note: null, items: [{}, { catalogRecipeVersionId: 'v2' }] }] },
    restrictionNotes: ['без соли', 'гастрит'],
  })
  // Compares text because `toMatchObject` ignores the order of keys. It also shows that a dish
  // without a catalog version gets no such key at all.
  expect(JSON.stringify(input.menu.meals[0]?.items[0])).toBe(
    '{"allergens":["орехи","мёд"],"allergensConfirmed":false,"id":"item-1-20260311","name":"Каша","note":"тёплая","portionGrams":150.5,"recipeConfirmed":false,"recipeReference":"","recipeVersion":""}',
  )
})

it('the request omits an unknown daily target', () => {
  const input = nutritionCoachDraftToUpsertInput(typed)
  expect(Object.keys(input)).toEqual([
    'athleteId',
    'canteenId',
    'confirmations',
    'menu',
    'kitchenRestrictionCodes',
    'restrictionNotes',
    'serviceDate',
  ])
})

it('the request for the next version contains the expected version, but no athlete, canteen and date', () => {
  const input = nutritionCoachDraftToUpsertInput(typed)
  // Null has to keep its key here, since only undefined is dropped.
  expect(Object.keys(toNutritionRevisionInput({ ...input, dailyTargetVersionId: null }, 3))).toEqual([
    'confirmations',
    'dailyTargetVersionId',
    'expectedVersion',
    'kitchenRestrictionCodes',
    'menu',
    'restrictionNotes',
  ])
})
