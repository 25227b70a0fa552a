/*
 * Checks which day a workout belongs to when it is read again under a later date. Each case varies
 * one reading against a single filed record.
 */
import { expect, it } from 'vitest'
import { makeWorkout } from '../../../../tests/records'
import type { DeviceWorkout } from '../../../types/device-health'
import { findFiledDay } from './filed-day'

/** The evening of the tenth in Moscow, which is past midnight in Vladivostok. */
const EVENING = { startTime: '2025-03-10T15:00:00Z', endTime: '2025-03-10T16:30:00Z' }
const filed = makeWorkout({ id: 'wrestling', entryDate: '2025-03-10', ...EVENING })

it.each<[string, Partial<DeviceWorkout>, string]>([
  ['the same record, grown since', { endTime: '2025-03-10T17:00:00Z' }, '2025-03-10'],
  ['what the watch says of it', { id: 'file 7', provider: 'direct-watch' }, '2025-03-10'],
  ['the copy of another application', { id: 'copy', startTime: '2025-03-10T15:00:05Z' }, '2025-03-10'],
  ['the next training of the same source', { id: 'run', startTime: '2025-03-10T16:40:00Z' }, '2025-03-11'],
  ['a team-mate’s', { athleteId: 'boris', provider: 'direct-watch' }, '2025-03-11'],
])('after a landing: %s', (_, fields, day) => {
  // `fields` comes last so that a case can override the defaults. The reading is dated the
  // eleventh, so a result of the tenth can only come from the filed record.
  const read = makeWorkout({ id: 'wrestling', ...EVENING, entryDate: '2025-03-11', ...fields })
  expect(findFiledDay([filed], read)).toBe(day)
})
