/*
 * Covers two corrections made before a workout is shown. Copies of one workout are merged into a
 * single entry, whether they are equal or were passed on between apps with slightly different
 * times. For walks of the watch, distance, steps and calories are checked against each other,
 * because older records can hold them in the wrong fields.
 */
import { describe, expect, it } from 'vitest'
import { makeWorkout } from '../../../tests/records'
import type { DeviceWorkout } from '../../types/device-health'
import { dedupeDeviceWorkoutsForDisplay } from './device-workout-display'
import {
  getTrustedWatchWorkoutActiveCalories,
  getTrustedWatchWorkoutDistanceMeters,
  getTrustedWatchWorkoutSteps,
} from './watch-workout-values'

describe('one workout recorded twice', () => {
  it.each([
    ['the copy with samples', { sampleCount: 120 }, {}, 'first'],
    ['the later of equal copies', {}, {}, 'second'],
  ])('shows %s in the place of the first', (_, first, second, expected) => {
    // The unrelated workout stands between the copies to show that the survivor takes the position
    // of the first copy, even when the second one is kept.
    const shown = dedupeDeviceWorkoutsForDisplay([
      makeWorkout({ id: 'first', ...first }),
      makeWorkout({ id: 'other', startTime: '2025-03-10T07:00:00Z' }),
      makeWorkout({ id: 'second', ...second }),
    ])
    expect(shown.map(workout => workout.id)).toEqual([expected, 'other'])
  })

  const fromWatchApp = { sourceBundleIdentifier: 'watch.app' }
  const fromBridge = { sourceBundleIdentifier: 'bridge.app' }
  // Each row changes the copy in one respect, and the boolean tells whether it still merges. A
  // later end is tolerated only with similar distances: 5120 against 5000 metres passes, 5200
  // doesn't.
  it.each<[string, Partial<DeviceWorkout>, boolean]>([
    ['starts and ends almost together', {}, true],
    ['comes from the same app', { rawPayload: fromWatchApp }, false],
    ['starts 16 seconds later', { startTime: '2025-03-10T10:00:16Z' }, false],
    ['ends a minute later', { endTime: '2025-03-10T11:01:00Z' }, false],
    [
      'ends a minute later after as many metres',
      { endTime: '2025-03-10T11:01:00Z', distanceMeters: 5120 },
      true,
    ],
    ['has gone 200 metres further', { distanceMeters: 5200 }, false],
    ['took much longer', { durationMinutes: 67 }, false],
    ['has no readable start', { startTime: 'ten' }, false],
  ])('passed on between apps, when the copy %s: %s', (_, fields, isMirrored) => {
    // The original gets a distance only if the row gives the copy one, so the other rows are
    // decided without comparing distances.
    const distanceMeters = fields.distanceMeters ? 5000 : null
    const original = makeWorkout({ provider: 'apple-health', rawPayload: fromWatchApp, distanceMeters })
    // Starts 10 seconds after the original unless the row overrides it, so `fields` has to be
    // spread last.
    const copy = makeWorkout({
      id: 'copy',
      provider: 'apple-health',
      rawPayload: fromBridge,
      startTime: '2025-03-10T10:00:10Z',
      ...fields,
    })
    expect(dedupeDeviceWorkoutsForDisplay([original, copy])).toHaveLength(isMirrored ? 1 : 2)
  })
})

describe('a walk stored by the old watch reader', () => {
  // 30 minutes are 1800 seconds, close to the 1830 stored as metres, so the 2400 stored as steps
  // is taken for the distance. Calories equal to the steps are dropped.
  const walk = makeWorkout({
    provider: 'direct-watch',
    durationMinutes: 30,
    distanceMeters: 1830,
    activeCalories: 2400,
    rawPayload: { steps: 2400, workoutSummary: { type: 'walking' } },
  })
  // The same suspicious numbers are kept as they are once this id and the completeness mark in the
  // last row are both present.
  const current = { ...walk, sourceWorkoutId: 'direct-watch:workout-file:1' }
  it.each([
    ['has its seconds for metres', walk, [2400, null, null]],
    ['has its steps for calories', { ...walk, distanceMeters: 2000 }, [2000, 2400, null]],
    [
      'is believed when the present reader made it',
      { ...current, rawPayload: { ...walk.rawPayload, dataCompleteness: 'complete' } },
      [1830, 2400, 2400],
    ],
  ])('%s', (_, workout, expected) => {
    expect([
      getTrustedWatchWorkoutDistanceMeters(workout),
      getTrustedWatchWorkoutSteps(workout),
      getTrustedWatchWorkoutActiveCalories(workout),
    ]).toEqual(expected)
  })
})
