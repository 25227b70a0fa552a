/*
 * Checks which date a workout gets when it is read again under a new day: the stored one if it is
 * recognized, otherwise its own.
 */
import { expect, it } from 'vitest'
import { makeWorkout } from '../../../../tests/records'
import type { DeviceWorkout } from '../../../types/device-health'
import { findStoredWorkoutDate } from './stored-workout-date'

/** In Moscow, this is the evening of 10 March. In Vladivostok, it is already 11 March. */
const EVENING = { startTime: '2025-03-10T15:00:00Z', endTime: '2025-03-10T16:30:00Z' }
const stored = makeWorkout({ id: 'wrestling', entryDate: '2025-03-10', ...EVENING })

// The copy starts 5 s later, within the 15 s allowed between mirrored workouts. The run starts 100
// minutes later and is a workout of its own.
it.each<[string, Partial<DeviceWorkout>, string]>([
  [
    'keeps the old date of the same record, even if it ends later now',
    { endTime: '2025-03-10T17:00:00Z' },
    '2025-03-10',
  ],
  [
    'keeps the old date for the record of the watch',
    { id: 'file 7', provider: 'direct-watch' },
    '2025-03-10',
  ],
  [
    'keeps the old date for the copy of another app',
    { id: 'copy', startTime: '2025-03-10T15:00:05Z' },
    '2025-03-10',
  ],
  ['uses the new date for the next workout', { id: 'run', startTime: '2025-03-10T16:40:00Z' }, '2025-03-11'],
  [
    "uses the new date for a teammate's workout",
    { athleteId: 'boris', provider: 'direct-watch' },
    '2025-03-11',
  ],
])('after a flight to another time zone, %s', (_, fields, day) => {
  // The dates differ on purpose: mirrored workouts must share a date, so the search compares the
  // stored record under the new date and then returns its old one.
  const read = makeWorkout({ id: 'wrestling', ...EVENING, entryDate: '2025-03-11', ...fields })
  expect(findStoredWorkoutDate([stored], read)).toBe(day)
})
