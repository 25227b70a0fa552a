/*
 * Checks which past days are chosen for another read, using a fixed current time instead of the
 * clock. Each case pairs the times at which days were read with the expected days, latest first.
 */
import { expect, it } from 'vitest'
import { findDaysToReadAgain } from './days-to-read-again'

/**
 * The time has no zone, so it is parsed as local time, matching the local day bounds; the cases
 * therefore hold in every time zone.
 */
const read = (entryDate: string, syncedAt: string) => ({
  entryDate,
  syncedAt: new Date(syncedAt).toISOString(),
})
const NOON = new Date('2026-03-11T12:30')
/** A day that was read after all its data had arrived. */
const COMPLETE_DAY = read('2026-03-09', '2026-03-10T12:00')

it.each([
  [
    'does not return a day that was read 12 hours after its end',
    [COMPLETE_DAY, read('2026-03-10', '2026-03-11T12:00')],
    [],
  ],
  [
    'returns a day that was read the next morning, because its evening may be missing',
    [COMPLETE_DAY, read('2026-03-10', '2026-03-11T07:30')],
    ['2026-03-10'],
  ],
  [
    'does not return a day that was read within the last hour',
    [COMPLETE_DAY, read('2026-03-10', '2026-03-11T11:45')],
    [],
  ],
  ['does not return days before the first one that was read', [read('2026-03-11', '2026-03-11T12:00')], []],
  [
    'returns days that were never read, or read before they had ended',
    [read('2026-03-07', '2026-03-08T13:00'), read('2026-03-08', '2026-03-08T15:00'), COMPLETE_DAY],
    ['2026-03-10', '2026-03-08'],
  ],
])('%s', (_, readings, days) => {
  expect(findDaysToReadAgain(readings, new Set(), NOON)).toEqual(days)
})

it('returns a partly read day again after an hour', () => {
  const day = read('2026-03-10', '2026-03-11T12:00')
  // The read at 12:00 is late enough to be complete, so only the partly read set can bring the day
  // back. At exactly 13:00 the one-hour pause is over.
  const findDaysAt = (now: string) =>
    findDaysToReadAgain([COMPLETE_DAY, day], new Set(['2026-03-10']), new Date(now))
  expect([findDaysAt('2026-03-11T12:30'), findDaysAt('2026-03-11T13:00')]).toEqual([[], ['2026-03-10']])
})

it('returns at most the last 7 days', () => {
  const days = findDaysToReadAgain([read('2026-01-10', '2026-01-10T15:00')], new Set(), NOON)
  expect([days.length, days.at(-1)]).toEqual([7, '2026-03-04'])
})
