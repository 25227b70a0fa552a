import { expect, it } from 'vitest'
import type { NutritionWeek } from '../../../types/nutrition-week'
import { createDefaultNutritionCoachDraft, createEmptyNutritionCoachItem } from '../order/order-draft'
import {
  beginWithRestrictions,
  collectRestrictions,
  type KnownRestrictions,
  listCodes,
} from './known-restrictions'

const WEEK = { athleteId: 'anna', startDate: '2026-03-09' }
const menu = createDefaultNutritionCoachDraft('new', 'anna', 'kitchen', '2026-03-11')
const know = (...codes: string[]): KnownRestrictions => ({
  ...WEEK,
  answers: [],
  gaps: [],
  places: [],
  marks: codes.map(code => ({ code, date: WEEK.startDate, versionId: 'monday 1' })),
  state: 'read',
})

it('takes each restriction over once: what the coach has unticked stays so, and a new one is looked at again', () => {
  const begun = beginWithRestrictions(menu, know('fish_free'))
  const dish = {
    ...createEmptyNutritionCoachItem('soup'),
    catalogRecipeVersionId: 'soup-v1',
    recipeConfirmed: true,
  }
  const meals = menu.meals.map(meal => ({ ...meal, items: [dish] }))
  const written = { ...begun, kitchenRestrictionCodes: [], meals, restrictionsConfirmed: true }
  expect(beginWithRestrictions(written, know('fish_free'))).toEqual(written)
  expect(beginWithRestrictions(written, know('fish_free', 'soy_free'))).toMatchObject({
    kitchenRestrictionCodes: ['soy_free'],
    meals: [{ items: [{ catalogRecipeVersionId: 'soup-v1', recipeConfirmed: false }] }, {}, {}],
    restrictionsConfirmed: false,
  })
})

it.each<[string, unknown, string[], string]>([
  ['no order', null, [], 'none'],
  ['the newest version', [['fish_free'], ['soy_free']], ['soy_free'], 'read'],
  ['a list that cannot be read', [null], [], 'unread'],
  ['an order without versions', [], [], 'unread'],
])('a week says what its menus forbid: %s', (_name, lists, codes, state) => {
  const versions = Array.isArray(lists)
    ? lists.map((kitchenRestrictionCodes, index) => ({ version: index + 1, kitchenRestrictionCodes }))
    : []
  const order = lists === null ? null : { order: { id: 'o', currentVersion: versions.length, versions } }
  const week = { ...WEEK, canteenId: 'kitchen', days: [{ date: WEEK.startDate, order }] }
  const known = collectRestrictions([week as unknown as NutritionWeek])
  expect([listCodes(known.marks), known.state]).toEqual([codes, state])
  expect(collectRestrictions([week as unknown as NutritionWeek, null]).state).toBe('unread')
})
