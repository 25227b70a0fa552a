/*
 * Builds a week from a raw response and reads both the lock and the unedited day from the result,
 * so a change in either the parser or the day rules can fail these cases.
 */
import { expect, it } from 'vitest'
import { createUneditedDay, isNutritionWeekDayLocked } from './week-days'
import { readNutritionWeek } from './week-responses'

const WEEK = { athleteId: 'anna', canteenId: 'kitchen', startDate: '2026-03-09' }
const ORDER = { id: 'order', currentVersion: 1, versions: [{ version: 1, status: 'draft' }] }

it.each<[string, unknown, boolean]>([
  ['is open if its menu is a saved draft', ORDER, false],
  ['is locked if the order is missing', undefined, true],
  ['is locked if the order has no ID', { ...ORDER, id: null }, true],
  ['is locked if the order has no current version', { ...ORDER, currentVersion: undefined }, true],
  ['is locked if a version has no number', { ...ORDER, versions: [{ status: 'draft' }] }, true],
])('a day in the week planner %s', (_name, order, isLocked) => {
  // The undefined case sits inside a wrapper, so the day counts as having an unreadable order.
  // With order: null it would be a day without an order, which isn't locked.
  const response = readNutritionWeek({ ...WEEK, days: [{ date: WEEK.startDate, order: { order } }] }, WEEK)
  expect(isNutritionWeekDayLocked({ response }, WEEK.startDate)).toBe(isLocked)
  expect(createUneditedDay(WEEK, response, WEEK.startDate)).toMatchObject({ serviceDate: WEEK.startDate })
})

it.each(['athleteId', 'canteenId', 'startDate'])(
  'rejects a response with another %s than requested',
  field => {
    // The empty days array passes the array check, so only the changed field can cause the null.
    expect(readNutritionWeek({ ...WEEK, days: [], [field]: 'another' }, WEEK)).toBeNull()
  },
)
