/*
 * Passes hand-made answers through readNutritionWeek and on to the day functions, so parsing and
 * locking are checked as one chain. An order that can't be read has to come out as a locked day,
 * not as a free one.
 */
import { expect, it } from 'vitest'
import { readNutritionWeek } from './week-answers'
import { createUneditedDay, isNutritionWeekDayLocked } from './week-days'

const WEEK = { athleteId: 'anna', canteenId: 'kitchen', startDate: '2026-03-09' }
const ORDER = { id: 'order', currentVersion: 1, versions: [{ version: 1, status: 'draft' }] }

it.each<[string, unknown, boolean]>([
  ['a draft', ORDER, false],
  ['no order at all', undefined, true],
  ['an order without a name', { ...ORDER, id: null }, true],
  ['an order in no version', { ...ORDER, currentVersion: undefined }, true],
  ['a version without a number', { ...ORDER, versions: [{ status: 'draft' }] }, true],
])('a day with %s can be planned only when it can be read', (_name, order, isLocked) => {
  const response = readNutritionWeek({ ...WEEK, days: [{ date: WEEK.startDate, order: { order } }] }, WEEK)
  expect(isNutritionWeekDayLocked({ response }, WEEK.startDate)).toBe(isLocked)
  // A day whose order lost its versions must still give a menu with the right date.
  expect(createUneditedDay(WEEK, response, WEEK.startDate)).toMatchObject({ serviceDate: WEEK.startDate })
})

it.each(['athleteId', 'canteenId', 'startDate'])('a week with another %s is not the one asked for', field => {
  // The computed key comes last, so it overrides the matching field of WEEK.
  expect(readNutritionWeek({ ...WEEK, days: [], [field]: 'another' }, WEEK)).toBeNull()
})
