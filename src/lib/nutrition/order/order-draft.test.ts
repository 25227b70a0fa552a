/*
 * Checks how a draft is started, either with default meals for a date or from a saved order. The
 * main concern is which confirmations may be taken over from a saved version and which have to be
 * given again.
 */
import { expect, it } from 'vitest'
import { createOrderVersion } from '../../../../tests/order-version'
import type { NutritionOrder, NutritionOrderVersion } from '../../../types/nutrition'
import { createDefaultNutritionCoachDraft, createNutritionCoachDraftFromOrder } from './order-draft'

/**
 * The change goes into the only version of the order, while the IDs, the date and `currentVersion`
 * stay the same in all cases.
 */
function createOrder(change: Partial<NutritionOrderVersion>): NutritionOrder {
  const ids = { id: 'order', athleteId: 'anna', canteenId: 'kitchen', serviceDate: '2026-03-05' }
  return { ...ids, currentVersion: 2, publishedVersion: null, versions: [createOrderVersion(change)] }
}

it('the IDs in a new menu depend only on the date and the position', () => {
  const draft = createDefaultNutritionCoachDraft('key', 'anna', 'kitchen', '2026-03-05')
  // Dishes are numbered through the whole menu, 1 to 3, and not from 1 in each meal, which keeps
  // their IDs unique.
  expect(draft.meals.map(({ id, items, label }) => [id, items[0]?.id, label])).toEqual([
    ['meal-breakfast-20260305', 'item-1-20260305', 'Завтрак'],
    ['meal-lunch-20260305', 'item-2-20260305', 'Обед'],
    ['meal-dinner-20260305', 'item-3-20260305', 'Ужин'],
  ])
})

it('a draft from a saved menu keeps its texts and confirmations', () => {
  expect(createNutritionCoachDraftFromOrder(createOrder({}))).toMatchObject({
    key: 'order',
    sourceOrderId: 'order',
    baseVersion: 2,
    restrictionNotes: 'Соус отдельно\nБез спешки',
    allergensConfirmed: true,
    meals: [{ note: '', items: [{ allergens: 'орехи, мёд', portionGrams: '150.5', recipeConfirmed: true }] }],
  })
})

it('an order without versions becomes a new menu', () => {
  const empty = { ...createOrder({}), versions: [] }
  // The key is still the ID of the order, but without a version there is no saved menu to refer to
  // as the source.
  expect(createNutritionCoachDraftFromOrder(empty)).toMatchObject({ key: 'order', sourceOrderId: null })
})

// A list that can't be read becomes `unreadable` instead of an empty list, so the menu doesn't
// look like one without restrictions.
it.each<[string, Partial<NutritionOrderVersion>, string[]]>([
  ['the status "sent"', { status: 'sent' }, ['gluten_free']],
  ['an unknown restriction', { kitchenRestrictionCodes: ['halal'] }, ['halal']],
  ['a repeated restriction', { kitchenRestrictionCodes: ['soy_free', 'soy_free'] }, ['soy_free', 'soy_free']],
  [
    'an invalid list of restrictions',
    { kitchenRestrictionCodes: null as unknown as string[] },
    ['unreadable'],
  ],
])(
  'a menu with %s keeps its restrictions and has to be confirmed again',
  (_name, change, kitchenRestrictionCodes) => {
    // The dish itself is kept; only the confirmations are reset, both for the menu and for the
    // dish.
    expect(createNutritionCoachDraftFromOrder(createOrder(change))).toMatchObject({
      kitchenRestrictionCodes,
      restrictionsConfirmed: false,
      recipesConfirmed: false,
      allergensConfirmed: false,
      meals: [{ items: [{ name: 'Гречка', recipeConfirmed: false, allergensConfirmed: false }] }],
    })
  },
)
