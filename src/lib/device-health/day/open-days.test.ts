import { expect, it } from 'vitest'
import { findOpenDays } from './open-days'

const read = (entryDate: string, syncedAt: string) => ({
  entryDate,
  syncedAt: new Date(syncedAt).toISOString(),
})

it.each([
  ['nothing before the first reading', [], []],
  ['nothing of a day that was read after its end', [read('2026-03-10', '2026-03-11T00:00')], []],
  ['an evening after the last reading', [read('2026-03-10', '2026-03-10T15:00')], ['2026-03-10']],
  [
    'days without any reading',
    [read('2026-03-08', '2026-03-08T15:00'), read('2026-03-09', '2026-03-11T08:00')],
    ['2026-03-10', '2026-03-08'],
  ],
])('asks for %s', (_, readings, days) => {
  expect(findOpenDays(readings, new Set(), '2026-03-11')).toEqual(days)
})

it('asks again for a day that has lost something on a full phone', () => {
  const readings = [read('2026-03-09', '2026-03-10T08:00')]
  expect(findOpenDays(readings, new Set(['2026-03-09']), '2026-03-10')).toEqual(['2026-03-09'])
})

it('asks for a week at most', () => {
  const days = findOpenDays([read('2026-01-10', '2026-01-10T15:00')], new Set(), '2026-03-11')
  expect([days.length, days.at(-1)]).toEqual([7, '2026-03-04'])
})
