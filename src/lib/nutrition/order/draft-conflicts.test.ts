/*
 * Checks what happens to a draft if the server has a newer version of its order: one test locks
 * the draft, the others rebase it. The rebase tests build the order of another coach and a draft
 * with typed dishes, then compare restrictions, allergens and confirmations. Their dishes start
 * confirmed, because a dish without confirmation could not show that the rebase clears it.
 */
import { expect, it } from 'vitest'
import { createOrderVersion } from '../../../../tests/order-version'
import type { NutritionCoachDay, NutritionOrder } from '../../../types/nutrition'
import { lockNutritionDraft, rebaseNutritionDraft } from './draft-conflicts'
import {
  createDefaultNutritionCoachDraft,
  createNutritionCoachDraftFromOrder,
  toNutritionDraftItem,
} from './order-draft'

const DAY = '2026-03-11'
const ORDER: NutritionOrder = {
  id: 'o1',
  athleteId: 'anna',
  canteenId: 'kitchen',
  serviceDate: DAY,
  currentVersion: 2,
  publishedVersion: null,
  versions: [createOrderVersion({ kitchenRestrictionCodes: ['fish_free', 'soy_free'] })],
}
const createDraft = (key: string) => createDefaultNutritionCoachDraft(key, 'anna', 'kitchen', DAY)

it('a new menu that is locked does not replace another draft of the same order', () => {
  const order = { order: ORDER, progress: [], publishedProgress: [] }
  const day: NutritionCoachDay = {
    role: 'coach',
    date: DAY,
    facilities: [],
    dailyTargets: [],
    orders: [order],
  }
  const revision = createDraft('o1')
  const drafts = { new: createDraft('new'), o1: revision }
  // The order matches the new draft by athlete, canteen and date, and its version 2 is newer. The
  // draft would take over the key o1, but another draft uses it. So it is locked under its old key
  // and not linked to the order.
  expect(lockNutritionDraft(drafts, drafts.new, day).drafts).toEqual({
    new: { ...drafts.new, hasVersionConflict: true },
    o1: revision,
  })
})

it.each([
  [
    'become invalid if a restriction is new',
    ['egg_free', 'soy_free'],
    ['egg_free', 'soy_free', 'fish_free'],
    false,
  ],
  ['stay valid if no restriction is new', ['soy_free', 'fish_free'], ['soy_free', 'fish_free'], true],
])(
  'a menu gets the restrictions of another coach, and the confirmations of its dishes %s',
  (_name, ownRestrictions, expectedRestrictions, staysConfirmed) => {
    const draft = createDraft('new')
    const createMeals = (allergensConfirmed: boolean) =>
      draft.meals.map(meal => ({
        ...meal,
        items: meal.items.map(item => ({ ...item, allergensConfirmed, recipeConfirmed: allergensConfirmed })),
      }))
    // The restrictions are confirmed here but not in the expected draft, since a rebase clears the
    // menu's confirmations even if the dishes stay confirmed.
    const typed = {
      ...draft,
      kitchenRestrictionCodes: ownRestrictions,
      meals: createMeals(true),
      restrictionsConfirmed: true,
    }
    expect(rebaseNutritionDraft(typed, ORDER)).toEqual({
      ...draft,
      baseVersion: 2,
      kitchenRestrictionCodes: expectedRestrictions,
      meals: createMeals(staysConfirmed),
      sourceOrderId: 'o1',
    })
  },
)

// Names decide before rows. Каша is in the rows breakfast and dinner: row dinner matches its own
// dish, which has no allergens, while row new matches neither and gets глютен from the two
// together. Рис in row soup has no namesake and gets nothing.
it.each([
  [
    'lacks one of them gets it and has to be checked again',
    'soup',
    'Суп',
    'Молоко',
    null,
    'Молоко, сельдерей',
    false,
  ],
  [
    'declares all of them stays checked',
    'soup',
    'Суп',
    'сельдерей, молоко, рыба',
    null,
    'сельдерей, молоко, рыба',
    true,
  ],
  ['occurs twice gets only those of its own row', 'dinner', 'Каша', '', null, '', true],
  ['is in another row gets those of the dish with the same name', 'new', 'каша', '', null, 'глютен', false],
  ['has replaced another dish does not get the allergens of that dish', 'soup', 'Рис', '', null, '', true],
  ['comes from the catalog keeps only those of its recipe', 'soup', 'Суп', '', 'soup-v1', '', true],
])(
  'if another coach has declared allergens, a dish that %s',
  (_name, id, name, allergens, catalogRecipeVersionId, expected, isChecked) => {
    const version = createOrderVersion()
    const [meal] = version.menu.meals
    const [dish] = meal?.items ?? []
    if (!meal || !dish) throw new Error('The menu has no dish')
    const items = [
      { ...dish, id: 'soup', name: 'Суп', allergens: ['молоко', 'сельдерей'] },
      { ...dish, id: 'breakfast', name: 'Каша', allergens: ['глютен'] },
      { ...dish, id: 'dinner', name: 'Каша', allergens: [] },
    ]
    const order = { ...ORDER, versions: [{ ...version, menu: { meals: [{ ...meal, items }] } }] }
    const typed = { ...toNutritionDraftItem(dish, true), id, name, allergens, catalogRecipeVersionId }
    const draft = createDraft('o1')
    const meals = draft.meals.map(one => ({ ...one, items: [typed] }))
    // Takes the order's own restrictions, so that the rebase adds none. A new one would clear the
    // confirmations of the dishes and hide the effect of the allergens.
    const kitchenRestrictionCodes = version.kitchenRestrictionCodes
    const next = rebaseNutritionDraft({ ...draft, kitchenRestrictionCodes, meals }, order)
    expect(next.meals[0]?.items).toEqual([
      { ...typed, allergens: expected, allergensConfirmed: isChecked, recipeConfirmed: true },
    ])
  },
)

// Version 2 adds сельдерей to row soup, which had only молоко in version 1. A dish in this row
// needs a new check unless it declares сельдерей itself. Row porridge has глютен in both versions,
// so nothing is new there.
it.each([
  ['has replaced the soup has to be checked again', { name: 'Борщ' }, false],
  ['comes from the catalog has to be checked again', { catalogRecipeVersionId: 'soup-v1' }, false],
  ['declares the allergen itself stays checked', { name: 'Борщ', allergens: 'Сельдерей' }, true],
  ['has replaced the porridge stays checked', { id: 'porridge', name: 'Борщ' }, true],
])('if another coach has added an allergen to the soup, a dish that %s', (_name, change, isChecked) => {
  const createVersion = (version: number, ...soupAllergens: string[]) => {
    const source = createOrderVersion({ version })
    const [meal] = source.menu.meals
    const [dish] = meal?.items ?? []
    if (!meal || !dish) throw new Error('The menu has no dish')
    const soup = { ...dish, id: 'soup', name: 'Суп', allergens: soupAllergens }
    const porridge = { ...dish, id: 'porridge', name: 'Каша', allergens: ['глютен'] }
    return { ...source, menu: { meals: [{ ...meal, items: [soup, porridge] }] } }
  }
  const order = { ...ORDER, versions: [createVersion(2, 'молоко', 'сельдерей'), createVersion(1, 'молоко')] }
  // Makes version 1 current for this call only, so that the draft is based on it. The rebase below
  // still gets version 2.
  const draft = createNutritionCoachDraftFromOrder({ ...order, currentVersion: 1 })
  const [soup] = draft.meals[0]?.items ?? []
  if (!soup) throw new Error('The draft has no dish')
  const typed = { ...soup, allergens: '', ...change, allergensConfirmed: true }
  const meals = draft.meals.map(meal => ({ ...meal, items: [typed] }))
  const next = rebaseNutritionDraft({ ...draft, meals }, order)
  // The allergen text stays as typed even if the confirmation is cleared: Борщ has no namesake,
  // and the merge skips a catalog dish.
  expect(next.meals[0]?.items).toEqual([{ ...typed, allergensConfirmed: isChecked }])
})
