/*
 * Checks the rules for reading a loaded nutrition day: which role may use it, and how an order and
 * its current version are found. The role, date and order cases share a partial day from `dayOf`,
 * cast to the full type. The version cases need nothing but version numbers, and the last test
 * covers the format of new IDs.
 */
import { expect, test } from 'vitest'
import type { NutritionCoachDay, NutritionDay, NutritionOrderVersion } from '../../../types/nutrition'
import {
  createNutritionDraftEntityId,
  getCurrentNutritionOrderVersion,
  getMatchingNutritionDay,
  getNutritionCoachOrderById,
} from './day-rules'

const DAY = '2026-03-11'
const dayOf = (role: NutritionDay['role']): NutritionDay => {
  const order = { id: 'order' }
  return { role, date: DAY, facilities: [], orders: [{ order }] } as unknown as NutritionCoachDay
}

test('returns a stored day only to the role that has loaded it, but coaches and admins share theirs', () => {
  const roles = ['coach', 'admin', 'athlete', 'canteen'] as const
  const matches = roles.flatMap(loadedBy =>
    roles
      .filter(role => getMatchingNutritionDay(dayOf(loadedBy), role, DAY))
      .map(role => `${loadedBy} ${role}`),
  )
  // Each entry names the role that loaded the day, then the role that reads it. Of the 16 pairs, 6
  // match.
  expect(matches).toEqual([
    'coach coach',
    'coach admin',
    'admin coach',
    'admin admin',
    'athlete athlete',
    'canteen canteen',
  ])
})

test('returns null if the stored day has another date or is missing', () => {
  expect(getMatchingNutritionDay(dayOf('coach'), 'coach', '2026-03-12')).toBeNull()
  expect(getMatchingNutritionDay(null, 'coach', DAY)).toBeNull()
})

test('finds an order by its ID only in the day of a coach or admin', () => {
  expect(getNutritionCoachOrderById(dayOf('admin'), 'order')).toEqual({ order: { id: 'order' } })
  expect(getNutritionCoachOrderById(dayOf('admin'), 'other')).toBeNull()
  // This day holds the same order ID, so the null comes from the role check alone.
  expect(getNutritionCoachOrderById(dayOf('canteen'), 'order')).toBeNull()
})

// Version 3 is missing from 2 and 1, so the highest number, 2, is returned. Without versions the
// result is null, which `?.` turns into undefined.
test.each([
  [2, [1, 2, 3], 2],
  [3, [2, 1], 2],
  [1, [], undefined],
])(
  'if the current version is %i and the order contains the versions %o, returns version %s',
  (currentVersion, numbers, expected) => {
    const versions = numbers.map(version => ({ version }) as NutritionOrderVersion)
    expect(getCurrentNutritionOrderVersion({ currentVersion, versions })?.version).toBe(expected)
  },
)

test('the ID of a new dish consists of its prefix and a UUID', () => {
  expect(createNutritionDraftEntityId('item')).toMatch(/^item-[0-9a-f-]{36}$/)
})
