/*
 * Checks when the stored loading times let a day count as loaded for an athlete and a kind of
 * data. Each test builds a state whose `trainingCoverage` maps a coverage key to a loading time,
 * then asks `isDayLoaded`.
 */
import { expect, it, vi } from 'vitest'
import { stateOf } from '../../../tests/records'
import { type DayDataKind, getCoverageKey, isDayLoaded } from './day-coverage'

// A past day must have been loaded after it ended: 18:00 on the same evening is too early, 00:01
// on the next day is enough. For today, a load from earlier today will do.
it.each<[string, DayDataKind, string, string | undefined, boolean]>([
  ['today, loaded an hour ago', 'execution', '2026-03-11', '2026-03-11T11:00:00', true],
  ['today, loaded yesterday', 'execution', '2026-03-11', '2026-03-10T23:00:00', false],
  ['yesterday, loaded before the evening', 'execution', '2026-03-10', '2026-03-10T18:00:00', false],
  ['yesterday, loaded after midnight', 'execution', '2026-03-10', '2026-03-11T00:01:00', true],
  ['a day that was never loaded', 'readiness', '2026-03-10', undefined, false],
  ['a day with an invalid loading time', 'readiness', '2026-03-10', 'soon', false],
  ["reports of tomorrow, which can't exist yet", 'execution', '2026-03-12', undefined, true],
  ['workout links of yesterday, loaded today', 'links', '2026-03-10', '2026-03-11T08:00:00', true],
  ['coach comments for tomorrow, never loaded', 'diary', '2026-03-12', undefined, false],
  ['the plan of tomorrow, never loaded', 'plans', '2026-03-12', undefined, false],
])('%s (%s of %s, loaded at %s) counts as loaded: %s', (_case, part, date, readAt, isRead) => {
  // The time has no zone, so it is read as local time, like the loading times in the table.
  vi.useFakeTimers({ now: new Date('2026-03-11T12:00:00') })
  const state = stateOf({ trainingCoverage: readAt ? { [getCoverageKey('anna', part, date)]: readAt } : {} })
  expect(isDayLoaded(state, 'anna', date, part)).toBe(isRead)
  // Nothing was loaded for Boris, so Anna's entry must not count for him. Only reports of a future
  // day hold without an entry. Dates in this format compare correctly as text.
  expect(isDayLoaded(state, 'boris', date, part)).toBe(date > '2026-03-11' && part === 'execution')
  vi.useRealTimers()
})

it('counts the workout links as loaded with the device data, but not the other way round', () => {
  const read = (part: DayDataKind) =>
    stateOf({ trainingCoverage: { [getCoverageKey('anna', part, '2026-03-10')]: '2026-03-11T08:00:00' } })
  expect(isDayLoaded(read('devices'), 'anna', '2026-03-10', 'links')).toBe(true)
  expect(isDayLoaded(read('links'), 'anna', '2026-03-10', 'devices')).toBe(false)
})

it('the list of active plans covers all days from the one on which it was loaded', () => {
  // The key has "active" in place of a date, so a single entry stands for many days.
  const state = stateOf({
    trainingCoverage: { [getCoverageKey('anna', 'plans', 'active')]: '2026-03-10T08:00:00' },
  })
  const days = ['2026-03-09', '2026-03-10', '2026-03-30']
  // The list was loaded on March 10: the day before isn't covered, that day and March 30 are.
  expect(days.map(day => isDayLoaded(state, 'anna', day, 'plans'))).toEqual([false, true, true])
})
