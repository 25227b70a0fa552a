/*
 * Checks which past days `findOpenDays` wants read again, with a fixed current time so that the
 * results don't depend on the clock.
 */
import { expect, it } from 'vitest'
import { findOpenDays } from './open-days'

const read = (entryDate: string, syncedAt: string) => ({
  entryDate,
  syncedAt: new Date(syncedAt).toISOString(),
})
/**
 * Without an offset this is local time, like the day bounds it is compared with.
 */
const NOON = new Date('2026-03-11T12:30')
/** Read so long after its end that no watch delivers any more. */
const LONG_AGO = read('2026-03-09', '2026-03-10T12:00')

// March 10 is complete once read at or after noon on March 11. The 11:45 reading is too early, but
// less than an hour old.
it.each([
  [
    'nothing of a day that was read half a day after its end',
    [LONG_AGO, read('2026-03-10', '2026-03-11T12:00')],
    [],
  ],
  [
    'an evening that may have come after breakfast',
    [LONG_AGO, read('2026-03-10', '2026-03-11T07:30')],
    ['2026-03-10'],
  ],
  ['none twice within an hour', [LONG_AGO, read('2026-03-10', '2026-03-11T11:45')], []],
  ['nothing before the first reading', [read('2026-03-11', '2026-03-11T12:00')], []],
  [
    'days without any reading',
    [read('2026-03-07', '2026-03-08T13:00'), read('2026-03-08', '2026-03-08T15:00'), LONG_AGO],
    ['2026-03-10', '2026-03-08'],
  ],
])('asks for %s', (_, readings, days) => {
  expect(findOpenDays(readings, new Set(), NOON)).toEqual(days)
})

// At 13:00 the reading is exactly one hour old, which ends the pause.
it('asks again for a day of which something is missing', () => {
  const day = read('2026-03-10', '2026-03-11T12:00')
  const ask = (now: string) => findOpenDays([LONG_AGO, day], new Set(['2026-03-10']), new Date(now))
  expect([ask('2026-03-11T12:30'), ask('2026-03-11T13:00')]).toEqual([[], ['2026-03-10']])
})

it('asks for a week at most', () => {
  const days = findOpenDays([read('2026-01-10', '2026-01-10T15:00')], new Set(), NOON)
  expect([days.length, days.at(-1)]).toEqual([7, '2026-03-04'])
})
