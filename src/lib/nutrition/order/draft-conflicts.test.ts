import { expect, it } from 'vitest'
import { createOrderVersion } from '../../../../tests/order-version'
import type { NutritionCoachDay, NutritionOrder } from '../../../types/nutrition'
import { attachNutritionConflict, continueNutritionDraftOver } from './draft-conflicts'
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

it('a refused new menu takes the place of no other that is typed for the same order', () => {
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
  expect(attachNutritionConflict(drafts, drafts.new, day).drafts).toEqual({
    new: { ...drafts.new, hasVersionConflict: true },
    o1: revision,
  })
})

it.each([
  ['has forbidden something', ['egg_free', 'soy_free'], ['egg_free', 'soy_free', 'fish_free'], false],
  ['has forbidden nothing new', ['soy_free', 'fish_free'], ['soy_free', 'fish_free'], true],
])(
  'a menu goes on over that of a coach who %s, with the restrictions of both',
  (_name, own, codes, isLookedAt) => {
    const draft = createDraft('new')
    const tick = (allergensConfirmed: boolean) =>
      draft.meals.map(meal => ({
        ...meal,
        items: meal.items.map(item => ({ ...item, allergensConfirmed, recipeConfirmed: allergensConfirmed })),
      }))
    const typed = { ...draft, kitchenRestrictionCodes: own, meals: tick(true), restrictionsConfirmed: true }
    expect(continueNutritionDraftOver(typed, ORDER)).toEqual({
      ...draft,
      baseVersion: 2,
      kitchenRestrictionCodes: codes,
      meals: tick(isLookedAt),
      sourceOrderId: 'o1',
    })
  },
)

it.each([
  ['gets what it lacks', 'soup', 'Суп', 'Молоко', null, 'Молоко, сельдерей', false],
  ['has everything', 'soup', 'Суп', 'сельдерей, молоко, рыба', null, 'сельдерей, молоко, рыба', true],
  ['is served twice', 'dinner', 'Каша', '', null, '', true],
  ['was moved to another meal', 'new', 'каша', '', null, 'глютен', false],
  ['has taken the place of another', 'soup', 'Рис', '', null, '', true],
  ['is of the catalog', 'soup', 'Суп', '', 'soup-v1', '', true],
])(
  'a dish that %s: allergens that the other coach has declared, and the tick',
  (_name, id, name, allergens, catalogRecipeVersionId, expected, isTicked) => {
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
    const kitchenRestrictionCodes = version.kitchenRestrictionCodes
    const next = continueNutritionDraftOver({ ...draft, kitchenRestrictionCodes, meals }, order)
    expect(next.meals[0]?.items).toEqual([
      { ...typed, allergens: expected, allergensConfirmed: isTicked, recipeConfirmed: true },
    ])
  },
)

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
  const draft = createNutritionCoachDraftFromOrder({ ...order, currentVersion: 1 })
  const [soup] = draft.meals[0]?.items ?? []
  if (!soup) throw new Error('The draft has no dish')
  const typed = { ...soup, allergens: '', ...change, allergensConfirmed: true }
  const meals = draft.meals.map(meal => ({ ...meal, items: [typed] }))
  const next = continueNutritionDraftOver({ ...draft, meals }, order)
  expect(next.meals[0]?.items).toEqual([{ ...typed, allergensConfirmed: isChecked }])
})
