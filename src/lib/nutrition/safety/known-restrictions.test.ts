/*
 * Tests how a menu takes over restrictions from the athlete's other menus, and how those are
 * collected from a week. The first two tests share a menu that remembers an inherited restriction
 * which it no longer contains. The last one builds weeks from lists of restrictions and checks the
 * codes together with the loading state.
 */
import { expect, it } from 'vitest'
import type { NutritionWeek } from '../../../types/nutrition-week'
import { createDefaultNutritionCoachDraft, createEmptyNutritionCoachItem } from '../order/order-draft'
import {
  collectRestrictions,
  inheritNewRestrictions,
  type KnownRestrictions,
  listRestrictionCodes,
} from './known-restrictions'

const WEEK = { athleteId: 'anna', startDate: '2026-03-09' }
const menu = createDefaultNutritionCoachDraft('new', 'anna', 'kitchen', '2026-03-11')
/**
 * `answers` is empty, so no restriction has ended and each code given here applies to the menu.
 */
const createKnownRestrictions = (...codes: string[]): KnownRestrictions => ({
  ...WEEK,
  answers: [],
  gaps: [],
  places: [],
  marks: codes.map(code => ({ code, date: WEEK.startDate, versionId: 'monday 1' })),
  state: 'read',
})

/** Returns a confirmed menu that has inherited "fish_free", which the coach has removed since. */
function createMenuWithRemovedRestriction() {
  const dish = {
    ...createEmptyNutritionCoachItem('soup'),
    catalogRecipeVersionId: 'soup-v1',
    recipeConfirmed: true,
  }
  // The overrides must follow the spread: they empty the list of restrictions, but
  // `inheritedRestrictionCodes` still holds "fish_free". That memory is what marks the restriction
  // as removed rather than new.
  return {
    ...inheritNewRestrictions(menu, createKnownRestrictions('fish_free')),
    kitchenRestrictionCodes: [],
    meals: menu.meals.map(meal => ({ ...meal, items: [dish] })),
    restrictionsConfirmed: true,
  }
}

it('does not add a restriction again that the coach has removed', () => {
  const edited = createMenuWithRemovedRestriction()
  // The confirmations are part of the comparison, so they must survive when nothing new is
  // inherited.
  expect(inheritNewRestrictions(edited, createKnownRestrictions('fish_free'))).toEqual(edited)
})

it('invalidates the confirmations if the menu inherits a new restriction', () => {
  const edited = createMenuWithRemovedRestriction()
  // "fish_free" is already remembered, so only "soy_free" is added. The dish keeps its recipe
  // version and loses just the confirmation. The empty objects are needed because `toMatchObject`
  // compares the length of arrays.
  expect(inheritNewRestrictions(edited, createKnownRestrictions('fish_free', 'soy_free'))).toMatchObject({
    kitchenRestrictionCodes: ['soy_free'],
    meals: [{ items: [{ catalogRecipeVersionId: 'soup-v1', recipeConfirmed: false }] }, {}, {}],
    restrictionsConfirmed: false,
  })
})

it.each<[string, unknown, string[], string]>([
  ['no order', null, [], 'none'],
  [
    'two versions of an order, of which the newer one counts',
    [['fish_free'], ['soy_free']],
    ['soy_free'],
    'read',
  ],
  ['an invalid list of restrictions', [null], [], 'unread'],
  ['an order without versions', [], [], 'unread'],
])('collects the restrictions in the menus of a week with %s', (_name, lists, codes, state) => {
  // Each list becomes one version, numbered from 1, and the last is the current one. An empty
  // array therefore gives an order whose current version 0 doesn't exist, whereas null gives a day
  // without an order.
  const versions = Array.isArray(lists)
    ? lists.map((kitchenRestrictionCodes, index) => ({ version: index + 1, kitchenRestrictionCodes }))
    : []
  const order = lists === null ? null : { order: { id: 'o', currentVersion: versions.length, versions } }
  const week = { ...WEEK, canteenId: 'kitchen', days: [{ date: WEEK.startDate, order }] }
  const known = collectRestrictions([week as unknown as NutritionWeek])
  expect([listRestrictionCodes(known.marks), known.state]).toEqual([codes, state])
  // Null is a week that could not be loaded.
  expect(collectRestrictions([week as unknown as NutritionWeek, null]).state).toBe('unread')
})
