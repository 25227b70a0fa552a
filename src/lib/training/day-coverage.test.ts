import { expect, it, vi } from 'vitest'
import { stateOf } from '../../../tests/records'
import { type DayPart, getDayKey, isDayRead } from './day-coverage'

it.each<[string, DayPart, string, string | undefined, boolean]>([
  ['today, an hour ago', 'execution', '2026-03-11', '2026-03-11T11:00:00', true],
  ['today, yesterday', 'execution', '2026-03-11', '2026-03-10T23:00:00', false],
  ['yesterday, before the evening', 'execution', '2026-03-10', '2026-03-10T18:00:00', false],
  ['yesterday, this morning', 'execution', '2026-03-10', '2026-03-11T00:01:00', true],
  ['a day that was never read', 'readiness', '2026-03-10', undefined, false],
  ['a damaged time', 'readiness', '2026-03-10', 'soon', false],
  ['the reports of tomorrow', 'execution', '2026-03-12', undefined, true],
  ['the ties of yesterday to its plan', 'links', '2026-03-10', '2026-03-11T08:00:00', true],
  ['the comments on tomorrow', 'diary', '2026-03-12', undefined, false],
  ['the plan of tomorrow', 'plans', '2026-03-12', undefined, false],
])('%s: %s of %s, read at %s: %s', (_case, part, date, readAt, isRead) => {
  vi.useFakeTimers({ now: new Date('2026-03-11T12:00:00') })
  const state = stateOf({ trainingCoverage: readAt ? { [getDayKey('anna', part, date)]: readAt } : {} })
  expect(isDayRead(state, 'anna', date, part)).toBe(isRead)
  expect(isDayRead(state, 'boris', date, part)).toBe(date > '2026-03-11' && part === 'execution')
  vi.useRealTimers()
})

it('knows what is tied to the plan of a day once its devices have been read, and not the other way round', () => {
  const read = (part: DayPart) =>
    stateOf({ trainingCoverage: { [getDayKey('anna', part, '2026-03-10')]: '2026-03-11T08:00:00' } })
  expect(isDayRead(read('devices'), 'anna', '2026-03-10', 'links')).toBe(true)
  expect(isDayRead(read('links'), 'anna', '2026-03-10', 'devices')).toBe(false)
})

it('takes the list of active plans for every day from the one on which it was read', () => {
  const state = stateOf({
    trainingCoverage: { [getDayKey('anna', 'plans', 'active')]: '2026-03-10T08:00:00' },
  })
  const days = ['2026-03-09', '2026-03-10', '2026-03-30']
  expect(days.map(day => isDayRead(state, 'anna', day, 'plans'))).toEqual([false, true, true])
})
