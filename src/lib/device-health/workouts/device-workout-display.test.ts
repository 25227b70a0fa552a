import { describe, expect, it } from 'vitest'
import { makeSummary, makeWorkout, makeWorkoutSamples } from '../../../../tests/records'
import type { DeviceWorkout } from '../../../types/device-health'
import { dedupeDeviceWorkoutsForDisplay, putWorkoutTotalsRight } from './device-workout-display'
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
    const shown = dedupeDeviceWorkoutsForDisplay([
      makeWorkout({ id: 'first', ...first }),
      makeWorkout({ id: 'other', startTime: '2025-03-10T07:00:00Z' }),
      makeWorkout({ id: 'second', ...second }),
    ])
    expect(shown.map(workout => workout.id)).toEqual([expected, 'other'])
  })

  const fromWatchApp = { sourceBundleIdentifier: 'watch.app' }
  const fromBridge = { sourceBundleIdentifier: 'bridge.app' }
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
    const distanceMeters = fields.distanceMeters ? 5000 : null
    const original = makeWorkout({ provider: 'apple-health', rawPayload: fromWatchApp, distanceMeters })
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

describe('a training that one source has in two parts', () => {
  const whole = timed('whole', 'health-connect', '17:30', '19:00', { sampleCount: 90 })
  const [first, second] = [
    timed('first', 'direct-watch', '17:31', '17:35', { sampleCount: 4 }),
    timed('second', 'direct-watch', '17:35', '19:00', { sampleCount: 85 }),
  ]
  const both = ['first', 'second']
  it.each<[string, Partial<DeviceWorkout>, string[], string[]]>([
    ['shows the fullest source', {}, [], ['whole']],
    ['shows both parts when they tell more', { sampleCount: 0 }, [], both],
    ['shows the linked record', { sampleCount: 0 }, ['whole'], ['whole']],
    ['shows both parts when one is linked', {}, ['second'], both],
    ['shows one source also when both are linked', {}, ['whole', 'first'], ['whole']],
  ])('%s, in whatever order they came', (_, fields, linked, expected) => {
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
  ['the training, and not a walk within it', '17:55', { sampleCount: 1200 }, [], 'training'],
  ['the walk when it is tied to the plan', '17:55', { sampleCount: 1200 }, ['other'], 'other'],
  [
    'the training within a recording that was stopped late',
    '20:55',
    { averageHeartRateBpm: 90 },
    [],
    'training',
  ],
])('shows %s, however closely either was measured', (_, end, fields, linked, expected) => {
  const training = timed('training', 'direct-watch', '17:30', '18:55', {
    averageHeartRateBpm: 140,
    durationMinutes: 85,
    sampleCount: 85,
  })
  const other = timed('other', 'health-connect', '17:35', end, { durationMinutes: null, ...fields })
  const shown = dedupeDeviceWorkoutsForDisplay([training, other], new Set(linked))
  expect(shown.map(({ id }) => id)).toEqual([expected])
})

describe('a training of which another source knows more', () => {
  const samples = makeWorkoutSamples(2)
  const tied = timed('tied', 'health-connect', '17:30', '18:55', { activeCalories: 0, maxHeartRateBpm: 150 })
  it.each<[string, string, string, Partial<DeviceWorkout>, Partial<DeviceWorkout>]>([
    ['the calories of the whole', '17:34', '18:50', { activeCalories: 680 }, { activeCalories: 680 }],
    ['none of a walk within it', '18:00', '18:20', { activeCalories: 90 }, { activeCalories: 0 }],
    ['what it measured itself', '17:30', '18:55', { maxHeartRateBpm: 172 }, { maxHeartRateBpm: 150 }],
    [
      'a line that it lacks, with the limits of its points',
      '17:30',
      '18:55',
      { maxHeartRateBpm: 172, samples },
      { maxHeartRateBpm: 172, samples },
    ],
  ])('shows %s', (_, start, end, fields, expected) => {
    const other = timed('other', 'direct-watch', start, end, fields)
    expect(dedupeDeviceWorkoutsForDisplay([other, tied], new Set(['tied']))).toMatchObject([
      { id: 'tied', ...expected },
    ])
  })
})

it('puts the totals of a day right, downwards too, once all its trainings are known', () => {
  const totals = {
    activeCalories: null,
    averageHeartRateBpm: 1,
    maxHeartRateBpm: null,
    totalDistanceMeters: null,
  }
  const day = makeSummary({ workout: { ...totals, count: 2, totalDurationMinutes: 3675 } })
  const long = timed('long', 'health-connect', '10:00', '11:00', {
    averageHeartRateBpm: 140,
    durationMinutes: 60,
  })
  const short = timed('short', 'health-connect', '12:00', '12:20', {
    averageHeartRateBpm: 100,
    durationMinutes: 20,
  })
  expect(putWorkoutTotalsRight(day, [long, short]).workout).toMatchObject({
    averageHeartRateBpm: 130,
    count: 2,
    totalDurationMinutes: 80,
  })
  expect(putWorkoutTotalsRight(day, [long])).toBe(day)
  const writtenTwice = [long, { ...long, id: 'of another application' }]
  expect(putWorkoutTotalsRight(day, writtenTwice).workout).toMatchObject({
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
