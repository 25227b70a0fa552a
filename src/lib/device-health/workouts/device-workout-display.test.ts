/*
 * Checks which records of a day are shown when several describe the same training, and how the
 * day's totals and the values of old records are corrected. The cases go from plain copies,
 * through overlapping recordings of two providers, to a linked record that borrows values from
 * another. A set of linked ids can overrule the choice by completeness. The last two groups work
 * without that set: one recalculates a summary from its workouts, the other reads single values of
 * a stored walk.
 */
import { describe, expect, it } from 'vitest'
import { makeSummary, makeWorkout, makeWorkoutSamples } from '../../../../tests/records'
import type { DeviceWorkout } from '../../../types/device-health'
import { dedupeDeviceWorkoutsForDisplay, recalculateWorkoutTotals } from './device-workout-display'
import {
  getTrustedWatchWorkoutActiveCalories,
  getTrustedWatchWorkoutDistanceMeters,
  getTrustedWatchWorkoutSteps,
} from './watch-workout-values'

describe('two copies of one workout', () => {
  // Without any difference in content the later record wins, but it takes the place of the earlier
  // one. The unrelated workout starts at 07:00 and still stays second, so the list is not sorted
  // by start.
  it.each([
    ['the copy with samples', { sampleCount: 120 }, {}, 'first'],
    ['the later of equal copies', {}, {}, 'second'],
  ])('shows %s at the position of the first copy', (_, first, second, expected) => {
    const shown = dedupeDeviceWorkoutsForDisplay([
      makeWorkout({ id: 'first', ...first }),
      makeWorkout({ id: 'other', startTime: '2025-03-10T07:00:00Z' }),
      makeWorkout({ id: 'second', ...second }),
    ])
    expect(shown.map(workout => workout.id)).toEqual([expected, 'other'])
  })

  const fromWatchApp = { sourceBundleIdentifier: 'watch.app' }
  const fromBridge = { sourceBundleIdentifier: 'bridge.app' }
  // Each row changes one or two fields of a copy that starts 10 seconds after the original. An end
  // one minute later is accepted only with distances that agree: 5120 against 5000 meters passes,
  // while 5200 separates the records even though their times are close.
  it.each<[isMerged: boolean, string, Partial<DeviceWorkout>]>([
    [true, 'starts and ends almost together', {}],
    [false, 'comes from the same app', { rawPayload: fromWatchApp }],
    [false, 'starts 16 seconds later', { startTime: '2025-03-10T10:00:16Z' }],
    [false, 'ends a minute later', { endTime: '2025-03-10T11:01:00Z' }],
    [
      true,
      'ends a minute later with almost the same distance',
      { endTime: '2025-03-10T11:01:00Z', distanceMeters: 5120 },
    ],
    [false, 'is 200 meters longer', { distanceMeters: 5200 }],
    [false, 'took much longer', { durationMinutes: 67 }],
    [false, 'has no valid start', { startTime: 'ten' }],
  ])('merges the copies of two apps: %s if the second copy %s', (isMerged, _, fields) => {
    // The original has a distance only in rows that give the copy one. In the others it is null,
    // so there are no two distances to compare and the remaining fields decide.
    const distanceMeters = fields.distanceMeters ? 5000 : null
    const original = makeWorkout({ provider: 'apple-health', rawPayload: fromWatchApp, distanceMeters })
    const copy = makeWorkout({
      id: 'copy',
      provider: 'apple-health',
      rawPayload: fromBridge,
      startTime: '2025-03-10T10:00:10Z',
      ...fields,
    })
    expect(dedupeDeviceWorkoutsForDisplay([original, copy])).toHaveLength(isMerged ? 1 : 2)
  })
})

/**
 * The id doubles as the workout type, so overlapping records differ in type and have to be matched
 * without it.
 */
const timed = (
  id: string,
  provider: string,
  start: string,
  end: string,
  fields: Partial<DeviceWorkout> = {},
) =>
  makeWorkout({
    id,
    provider,
    workoutType: id,
    startTime: `2025-03-10T${start}:00Z`,
    endTime: `2025-03-10T${end}:00Z`,
    ...fields,
  })

// The counts are close on purpose of the comparison: 90 samples in the whole record against 4 + 85
// = 89 in the two parts. Setting the whole to 0 turns the result round.
describe('a workout that one provider has recorded in two parts', () => {
  const whole = timed('whole', 'health-connect', '17:30', '19:00', { sampleCount: 90 })
  const [first, second] = [
    timed('first', 'direct-watch', '17:31', '17:35', { sampleCount: 4 }),
    timed('second', 'direct-watch', '17:35', '19:00', { sampleCount: 85 }),
  ]
  const both = ['first', 'second']
  // The columns are the title, the changes to the whole record, the linked ids and the ids
  // expected. Both parts belong to one provider, so a link to one of them keeps the other visible
  // too. The expected ids are in alphabetical order because the result is sorted before it is
  // compared.
  it.each<[string, Partial<DeviceWorkout>, string[], string[]]>([
    ['shows the most complete provider', {}, [], ['whole']],
    ['shows both parts if they are more complete', { sampleCount: 0 }, [], both],
    ['shows the linked record even if it is less complete', { sampleCount: 0 }, ['whole'], ['whole']],
    ['shows both parts if one of them is linked', {}, ['second'], both],
    ['shows only one provider even if records of both are linked', {}, ['whole', 'first'], ['whole']],
  ])('%s, in any order of the records', (_, fields, linked, expected) => {
    const other = { ...whole, ...fields }
    for (const workouts of [
      [other, first, second],
      [first, other, second],
      [second, first, other],
    ]) {
      const shown = dedupeDeviceWorkoutsForDisplay(workouts, new Set(linked))
      expect(shown.map(({ id }) => id).sort()).toEqual(expected)
    }
  })
})

it.each<[string, string, Partial<DeviceWorkout>, string[], string]>([
  [
    'the training instead of a walk during the training, even if the walk has more samples',
    '17:55',
    { sampleCount: 1200 },
    [],
    'training',
  ],
  ['the walk if it is linked to the plan', '17:55', { sampleCount: 1200 }, ['other'], 'other'],
  [
    'the training instead of a recording that was stopped too late',
    '20:55',
    { averageHeartRateBpm: 90 },
    [],
    'training',
  ],
])('shows %s', (_, end, fields, linked, expected) => {
  // The training lasts 85 minutes. The other record starts five minutes into it and ends at 17:55
  // or 20:55, which makes it 20 or 200 minutes long.
  const training = timed('training', 'direct-watch', '17:30', '18:55', {
    averageHeartRateBpm: 140,
    durationMinutes: 85,
    sampleCount: 85,
  })
  // Null removes any stated duration, so only the start and end tell how long this record is.
  const other = timed('other', 'health-connect', '17:35', end, { durationMinutes: null, ...fields })
  const shown = dedupeDeviceWorkoutsForDisplay([training, other], new Set(linked))
  expect(shown.map(({ id }) => id)).toEqual([expected])
})

// A calorie value of 0 counts as missing here, so 680 may replace it, but only from a record of
// about the same span: 17:34 to 18:50 qualifies, a walk of 20 minutes does not. The last two rows
// differ just in the samples. With them the maximum of 172 comes along, because a maximum has to
// fit the samples it is shown with.
describe('a linked workout that lacks values of another record', () => {
  const samples = makeWorkoutSamples(2)
  const tied = timed('tied', 'health-connect', '17:30', '18:55', { activeCalories: 0, maxHeartRateBpm: 150 })
  it.each<[string, string, string, Partial<DeviceWorkout>, Partial<DeviceWorkout>]>([
    [
      'the calories of the other record if it covers the same time',
      '17:34',
      '18:50',
      { activeCalories: 680 },
      { activeCalories: 680 },
    ],
    [
      'no calories of a walk during the workout',
      '18:00',
      '18:20',
      { activeCalories: 90 },
      { activeCalories: 0 },
    ],
    [
      'its own value if both records have one',
      '17:30',
      '18:55',
      { maxHeartRateBpm: 172 },
      { maxHeartRateBpm: 150 },
    ],
    [
      'the samples of the other record, together with its maximum heart rate',
      '17:30',
      '18:55',
      { maxHeartRateBpm: 172, samples },
      { maxHeartRateBpm: 172, samples },
    ],
  ])('shows %s', (_, start, end, fields, expected) => {
    const other = timed('other', 'direct-watch', start, end, fields)
    // The linked record keeps its id although the other comes first, and the array must hold
    // exactly this one entry.
    expect(dedupeDeviceWorkoutsForDisplay([other, tied], new Set(['tied']))).toMatchObject([
      { id: 'tied', ...expected },
    ])
  })
})

it('corrects the workout totals of a day, even to lower values, if all its workouts are known', () => {
  const totals = {
    activeCalories: null,
    averageHeartRateBpm: 1,
    maxHeartRateBpm: null,
    totalDistanceMeters: null,
  }
  // The stored total of 3675 minutes is far above the real one, so the correction has to be able
  // to lower it.
  const day = makeSummary({ workout: { ...totals, count: 2, totalDurationMinutes: 3675 } })
  const long = timed('long', 'health-connect', '10:00', '11:00', {
    averageHeartRateBpm: 140,
    durationMinutes: 60,
  })
  const short = timed('short', 'health-connect', '12:00', '12:20', {
    averageHeartRateBpm: 100,
    durationMinutes: 20,
  })
  // The average is weighted by duration: (140 × 60 + 100 × 20) / 80 = 130, where a plain mean
  // would give 120.
  expect(recalculateWorkoutTotals(day, [long, short]).workout).toMatchObject({
    averageHeartRateBpm: 130,
    count: 2,
    totalDurationMinutes: 80,
  })
  // The day names two workouts and only one is given, so the same summary object comes back.
  expect(recalculateWorkoutTotals(day, [long])).toBe(day)
  // Two records satisfy the day's count of 2, and only then do they merge into one workout of 60
  // minutes.
  const writtenTwice = [long, { ...long, id: 'of another application' }]
  expect(recalculateWorkoutTotals(day, writtenTwice).workout).toMatchObject({
    count: 1,
    totalDurationMinutes: 60,
  })
})

describe('a walk stored by the old watch reader', () => {
  const walk = makeWorkout({
    provider: 'direct-watch',
    durationMinutes: 30,
    distanceMeters: 1830,
    activeCalories: 2400,
    rawPayload: { steps: 2400, workoutSummary: { type: 'walking' } },
  })
  const current = { ...walk, sourceWorkoutId: 'direct-watch:workout-file:1' }
  // Thirty minutes are 1800 seconds, so a distance of 1830 is taken for a duration and the 2400 in
  // the calories for the distance. A distance of 2000 is not close enough to that and stays, but
  // calories equal to the 2400 steps are dropped.
  it.each([
    ['has its distance in the calories if the distance contains seconds', walk, [2400, null, null]],
    ['has no calories if they equal the steps', { ...walk, distanceMeters: 2000 }, [2000, 2400, null]],
    [
      'keeps all values if the current reader has created the record',
      { ...current, rawPayload: { ...walk.rawPayload, dataCompleteness: 'complete' } },
      [1830, 2400, 2400],
    ],
  ])('a walk stored by the old watch reader %s', (_, workout, expected) => {
    // The expected arrays list distance, steps and calories in this order.
    expect([
      getTrustedWatchWorkoutDistanceMeters(workout),
      getTrustedWatchWorkoutSteps(workout),
      getTrustedWatchWorkoutActiveCalories(workout),
    ]).toEqual(expected)
  })
})
