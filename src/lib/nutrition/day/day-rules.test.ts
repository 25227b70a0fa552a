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

test('a stored day is shown to the role it was made for, and coaches share theirs', () => {
  const roles = ['coach', 'admin', 'athlete', 'canteen'] as const
  const matches = roles.flatMap(made =>
    roles.filter(role => getMatchingNutritionDay(dayOf(made), role, DAY)).map(role => `${made} ${role}`),
  )
  expect(matches).toEqual([
    'coach coach',
    'coach admin',
    'admin coach',
    'admin admin',
    'athlete athlete',
    'canteen canteen',
  ])
  expect(getMatchingNutritionDay(dayOf('coach'), 'coach', '2026-03-12')).toBeNull()
  expect(getMatchingNutritionDay(null, 'coach', DAY)).toBeNull()
})

test('only a coach finds an order by its id', () => {
  expect(getNutritionCoachOrderById(dayOf('admin'), 'order')).toEqual({ order: { id: 'order' } })
  expect(getNutritionCoachOrderById(dayOf('admin'), 'other')).toBeNull()
  expect(getNutritionCoachOrderById(dayOf('canteen'), 'order')).toBeNull()
})

test.each([
  [2, [1, 2, 3], 2],
  [3, [2, 1], 2],
  [1, [], undefined],
])('an order at version %i of %o', (currentVersion, numbers, shown) => {
  const versions = numbers.map(version => ({ version }) as NutritionOrderVersion)
  expect(getCurrentNutritionOrderVersion({ currentVersion, versions })?.version).toBe(shown)
})

test('rows of a draft have ids of their own', () => {
  expect(createNutritionDraftEntityId('item')).toMatch(/^item-[0-9a-f-]{36}$/)
})
