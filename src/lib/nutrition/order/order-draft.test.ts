import { expect, it } from 'vitest'
import { createOrderVersion } from '../../../../tests/order-version'
import type { NutritionOrder, NutritionOrderVersion } from '../../../types/nutrition'
import { createDefaultNutritionCoachDraft, createNutritionCoachDraftFromOrder } from './order-draft'

function createOrder(change: Partial<NutritionOrderVersion>): NutritionOrder {
  const ids = { id: 'order', athleteId: 'anna', canteenId: 'kitchen', serviceDate: '2026-03-05' }
  return { ...ids, currentVersion: 2, publishedVersion: null, versions: [createOrderVersion(change)] }
}

it('the menu of a new day has the same ids at every render', () => {
  const draft = createDefaultNutritionCoachDraft('key', 'anna', 'kitchen', '2026-03-05')
  expect(draft.meals.map(({ id, items, label }) => [id, items[0]?.id, label])).toEqual([
    ['meal-breakfast-20260305', 'item-1-20260305', 'Завтрак'],
    ['meal-lunch-20260305', 'item-2-20260305', 'Обед'],
    ['meal-dinner-20260305', 'item-3-20260305', 'Ужин'],
  ])
})

it('a saved draft goes on as it was left', () => {
  expect(createNutritionCoachDraftFromOrder(createOrder({}))).toMatchObject({
    key: 'order',
    sourceOrderId: 'order',
    baseVersion: 2,
    restrictionNotes: 'Соус отдельно\nБез спешки',
    allergensConfirmed: true,
    meals: [{ note: '', items: [{ allergens: 'орехи, мёд', portionGrams: '150.5', recipeConfirmed: true }] }],
  })
  const empty = { ...createOrder({}), versions: [] }
  expect(createNutritionCoachDraftFromOrder(empty)).toMatchObject({ key: 'order', sourceOrderId: null })
})

it.each<[string, Partial<NutritionOrderVersion>, string[]]>([
  ['one that was sent', { status: 'sent' }, ['gluten_free']],
  ['an unknown restriction', { kitchenRestrictionCodes: ['halal'] }, ['halal']],
  ['a repeated one', { kitchenRestrictionCodes: ['soy_free', 'soy_free'] }, ['soy_free', 'soy_free']],
  ['lost restrictions', { kitchenRestrictionCodes: null as unknown as string[] }, ['unreadable']],
])('%s is confirmed anew and keeps its restrictions', (_name, change, kitchenRestrictionCodes) => {
  expect(createNutritionCoachDraftFromOrder(createOrder(change))).toMatchObject({
    kitchenRestrictionCodes,
    restrictionsConfirmed: false,
    recipesConfirmed: false,
    allergensConfirmed: false,
    meals: [{ items: [{ name: 'Гречка', recipeConfirmed: false, allergensConfirmed: false }] }],
  })
})
