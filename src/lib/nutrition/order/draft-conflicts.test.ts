import { expect, it } from 'vitest'
import { createOrderVersion } from '../../../../tests/order-version'
import type { NutritionCoachDay, NutritionOrder } from '../../../types/nutrition'
import { attachNutritionConflict, continueNutritionDraftOver } from './draft-conflicts'
import { createDefaultNutritionCoachDraft } from './order-draft'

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
