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

it('a menu that goes on over another coach’s keeps the restrictions of both, and is confirmed anew', () => {
  const typed = { ...createDraft('new'), kitchenRestrictionCodes: ['egg_free', 'soy_free'] }
  expect(continueNutritionDraftOver({ ...typed, restrictionsConfirmed: true }, ORDER)).toEqual({
    ...typed,
    baseVersion: 2,
    kitchenRestrictionCodes: ['egg_free', 'soy_free', 'fish_free'],
    sourceOrderId: 'o1',
  })
})
