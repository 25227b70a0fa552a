/*
 * Checks how the copies of an Apple Health workout fold into one and how the totals of a day
 * follow from that. One factory makes the records, so a case varies only the app, the second of
 * the start and the fields it names. Folding is tested by itself first, then through the day's
 * totals, which fold their list before they count.
 */
import { describe, expect, it } from 'vitest'
import { makeSummary, makeWorkout } from '../../../../tests/records'
import type { DeviceWorkout } from '../../../types/device-health'
import {
  getAppleHealthReconciliationDates,
  reconcileAppleHealthWorkoutSummary,
} from './apple-health-workout-totals'
import { dedupeAppleHealthWorkouts } from './apple-health-workouts'

/**
 * `fields` is spread last, so a rawPayload given there replaces the whole object, bundle
 * identifier included.
 */
const run = (second: number, sourceBundleIdentifier: string, fields: Partial<DeviceWorkout> = {}) =>
  makeWorkout({
    id: `${sourceBundleIdentifier} ${second}`,
    provider: 'apple-health',
    startTime: `2025-03-10T10:00:${String(second).padStart(2, '0')}Z`,
    distanceMeters: 5000,
    rawPayload: { sourceBundleIdentifier },
    ...fields,
  })

describe('copies of one run from several apps', () => {
  // The source score is 30 for the first app and 10 for the other two, so the first record has to
  // win in whatever order they arrive.
  const copies = [run(0, 'com.huawei.health'), run(5, 'b.sync'), run(10, 'a.diary')]
  const orders = [
    [0, 1, 2],
    [0, 2, 1],
    [1, 0, 2],
    [1, 2, 0],
    [2, 0, 1],
    [2, 1, 0],
  ]

  it.each(orders)('merges copies of one run from several apps, in the order %i, %i, %i', (...order) => {
    const folded = dedupeAppleHealthWorkouts(order.flatMap(index => copies[index] ?? []))
    expect(folded.map(workout => workout.rawPayload)).toEqual([
      {
        sourceBundleIdentifier: 'com.huawei.health',
        appleHealthMirroredSourceBundleIdentifiers: ['a.diary', 'b.sync', 'com.huawei.health'],
        appleHealthMirroredWorkoutCount: 3,
      },
    ])
    // Folding again must change nothing: the kept record brings its count of 3 along instead of
    // starting at 1.
    expect(dedupeAppleHealthWorkouts(folded)).toEqual(folded)
  })

  // Seconds 0 and 24 are too far apart to match. The best copy at 12 replaces the one at 0, and
  // only the repeated search then compares it with 24.
  it('merges three copies of a run if only the best copy starts close enough to both others', () => {
    const best = run(12, 'com.huawei.health', { activeCalories: 300 })
    expect(dedupeAppleHealthWorkouts([run(0, 'b.sync'), run(24, 'a.diary'), best])).toHaveLength(1)
  })

  it.each([
    ['if they come from the same app', run(0, 'B.Sync')],
    [
      'if they have different dates',
      run(0, 'a.diary', { entryDate: '2025-03-11', endTime: '2025-03-10T11:00:00Z' }),
    ],
  ])('does not merge two workouts %s', (_, other) => {
    expect(dedupeAppleHealthWorkouts([run(0, 'b.sync'), other])).toHaveLength(2)
  })
})

it('keeps the copy with more values', () => {
  // Three more values add 30 points, which outweighs the 20 by which the other app's source score
  // leads.
  const withPulse = run(0, 'b.sync', { averageHeartRateBpm: 140, maxHeartRateBpm: 170, activeCalories: 300 })
  const [kept] = dedupeAppleHealthWorkouts([run(0, 'com.huawei.health'), withPulse])
  expect(kept?.id).toBe(withPulse.id)
})

it('calculates the workout totals of a day without copies', () => {
  const evening = { startTime: '2025-03-10T18:00:00Z', endTime: '2025-03-10T19:00:00Z', distanceMeters: null }
  const workouts = [
    run(0, 'b.sync', { averageHeartRateBpm: 150, maxHeartRateBpm: 170 }),
    run(5, 'a.diary'),
    run(0, 'b.sync', { ...evening, averageHeartRateBpm: 121, rawPayload: { heartRateReadFailed: true } }),
  ]
  const day = makeSummary({ provider: 'apple-health', rawPayload: null })
  const payload = { entryDate: day.entryDate, provider: 'apple-health', workouts }
  const { workout, rawPayload } = reconcileAppleHealthWorkoutSummary(day, payload)
  expect(workout).toEqual({
    activeCalories: null,
    averageHeartRateBpm: 136,
    count: 2,
    maxHeartRateBpm: 170,
    totalDistanceMeters: 5000,
    totalDurationMinutes: 120,
  })
  // Three records went in and two workouts remain, hence one duplicate. The evening run has no
  // bundle identifier, so its device name stands in as the source.
  expect(rawPayload).toEqual({
    appleHealthDeduplicatedWorkoutCount: 2,
    appleHealthDuplicateWorkoutCount: 1,
    appleHealthRawWorkoutCount: 3,
    appleHealthWorkoutHeartRateQueryFailed: true,
    appleHealthWorkoutHeartRateSampleCount: 0,
    workoutCanonicalizationVersion: 1,
    workoutHeartRateCanonicalizationVersion: 1,
    workoutHeartRateSelectedSource: null,
    workoutSelectedSource: 'Watch, b.sync',
  })
  expect(reconcileAppleHealthWorkoutSummary(day, { ...payload, workouts: [] })).toBe(day)
})

// 30 February is no real date, so no day before it is worked out.
it.each([
  ['2026-03-01', ['2026-03-01', '2026-02-28']],
  ['2026-02-30', ['2026-02-30']],
])('for %s, returns the dates %j', (day, days) => {
  expect(getAppleHealthReconciliationDates(day)).toEqual(days)
})
