/*
 * Checks how missing workout values are filled in, and when they must stay unknown. The cases go
 * from whole workouts, with the samples and the summary of their day as fallback, to the small
 * calculations for steps, pace and speed. Many rows sit on both sides of a limit, so changing a
 * limit or the order of the sources shows up here.
 */
import { describe, expect, it, test } from 'vitest'
import { makeSummary, makeWorkout, makeWorkoutSamples } from '../../../../tests/records'
import type { DeviceHealthSample, DeviceWorkout } from '../../../types/device-health'
import { formatMinutesAndSeconds } from '../clock-texts'
import {
  deriveWatchWorkoutMetrics,
  deriveWatchWorkoutPaceSecondsPerKm,
  deriveWatchWorkoutSpeedKmh,
  inferWatchWorkoutSteps,
  inferWatchWorkoutStepsFromValues,
  type WatchWorkoutDetailContext,
  type WatchWorkoutMetrics,
} from './workout-metrics'
import { getDeviceWorkoutSummaryHeartRateStats } from './workout-summary-heart-rate'

/**
 * Offers nothing to fall back on, so a test that spreads it adds only the data it wants to
 * examine.
 */
const EMPTY_DAY: WatchWorkoutDetailContext = {
  heartRateSamples: [],
  oxygenSamples: [],
  stressSamples: [],
  summary: null,
}

/** Heart rate samples at the given minutes after 10:00, when the workout starts. */
const heartRateAt = (...minutes: number[]): DeviceHealthSample[] =>
  minutes.map(minute => ({
    metric: 'heart_rate',
    sampledAt: new Date(Date.UTC(2025, 2, 10, 10, minute)).toISOString(),
    value: 90,
    rawPayload: null,
  }))

/**
 * Removes the reported duration, so the length has to come from samples or stay unknown.
 */
const WITHOUT_LENGTH: Partial<DeviceWorkout> = { provider: 'direct-watch', durationMinutes: null }

describe('the duration of a workout', () => {
  it.each<[string, Partial<DeviceWorkout>, number[], WatchWorkoutMetrics['durationDetail'], number | null]>([
    ['is the one that the watch reported', { samples: makeWorkoutSamples(600) }, [10], 'с часов', 60],
    [
      'is calculated from its own samples if the watch reported none',
      { ...WITHOUT_LENGTH, samples: makeWorkoutSamples(600).reverse() },
      [40],
      'по точкам пульса',
      10,
    ],
    [
      'is calculated from the samples of the day if the workout has none',
      WITHOUT_LENGTH,
      [-5, 10, 90],
      'по точкам пульса',
      90,
    ],
    ['is unknown if the watch measures all day', WITHOUT_LENGTH, [10, 90, 91], 'только старт', null],
    ['is unknown without samples after the start', WITHOUT_LENGTH, [-5], 'только старт', null],
  ])('the duration of a workout %s', (_, fields, minutes, durationDetail, durationMinutes) => {
    // Minutes are counted from the start, and `Date.UTC` also accepts values outside the hour: -5
    // becomes 09:55 and 90 becomes 11:30. The sample before the start is ignored. A last sample at
    // 90 minutes still gives a duration, but one at 91 makes it unknown.
    const day = { ...EMPTY_DAY, heartRateSamples: heartRateAt(...minutes) }
    expect(deriveWatchWorkoutMetrics(makeWorkout(fields), day)).toMatchObject({
      durationDetail,
      durationMinutes,
    })
  })
})

describe('missing values', () => {
  // The day has 2000 calories for 10,000 steps. A workout with 2500 steps has a quarter of them
  // and gets 500 calories. Its distance of 1875 m equals 0.75 m for each step.
  const day = { ...EMPTY_DAY, summary: makeSummary({ rawPayload: { steps: 10_000, calories: 2000 } }) }
  const derive = (fields: Partial<DeviceWorkout>) => deriveWatchWorkoutMetrics(makeWorkout(fields), day)

  it('estimates missing values from the steps of the workout', () => {
    expect(derive({ rawPayload: { steps: 2500 } })).toMatchObject({
      steps: 2500,
      stepsDetail: 'с часов',
      activeCalories: 500,
      activeCaloriesPrefix: '≈',
      distanceMeters: 1875,
      distanceDetail: 'примерно по шагам',
    })
  })

  it('does not estimate missing values for a sport without steps and distance', () => {
    // Steps and distance are both stored here, yet neither is returned, and the steps aren't used
    // to estimate calories either.
    const wrestling = { workoutType: 'wrestling', distanceMeters: 900, rawPayload: { steps: 2500 } }
    expect(derive(wrestling)).toMatchObject({
      steps: null,
      stepsDetail: null,
      activeCalories: null,
      distanceMeters: null,
      distanceDetail: null,
    })
  })
})

// Different counts are read as a running counter, whose growth is the total: 400 - 100 = 300, in
// any order. Equal counts are added up, a single count is used as it is, and zeros mean that
// nothing is known.
test.each([
  [[100, 250, 400], 300],
  [[400, 100, 250], 300],
  [[120], 120],
  [[5, 5, 5], 15],
  [[0, 0], null],
  [[], null],
])('calculates from the step counts %j a total of %s', (values, steps) => {
  expect(inferWatchWorkoutStepsFromValues(values)).toBe(steps)
})

it('adds up the steps that a linked watch has counted for each minute', () => {
  // The source marks these as counts for each minute, so 150 + 155 + 165 = 470 is expected,
  // although they rise just like the counter readings above.
  const rawPayload = (steps: number) => ({ rawPayload: { source: 'direct-watch-workout-file', steps } })
  expect(inferWatchWorkoutSteps([150, 155, 165].map(rawPayload))).toBe(470)
})

// 5000 m in 25 minutes is a normal run. 100 m in 200 minutes is too slow for a pace but keeps its
// speed, and 1000 m in half a minute would be 120 km/h, so both results are rejected.
test.each([
  [5000, 25, '5:00', 12],
  [100, 200, null, 0.03],
  [1000, 0.5, null, null],
  [null, 25, null, null],
])(
  'for %s m in %s minutes, calculates a pace of %s and a speed of %s km/h',
  (distance, minutes, pace, speed) => {
    const seconds = deriveWatchWorkoutPaceSecondsPerKm(distance, minutes)
    // Passes null on without formatting it, so that a missing pace can be compared with the
    // expected null.
    expect(seconds && formatMinutesAndSeconds(seconds)).toBe(pace)
    expect(deriveWatchWorkoutSpeedKmh(distance, minutes)).toBe(speed)
  },
)

it.each<[string, Partial<DeviceWorkout>, (number | null)[]]>([
  [
    'that the watch has listed',
    { rawPayload: { summaryHeartRateSamples: [150, 120, 175] } },
    [120, 150, 175],
  ],
  ['that are plausible', { averageHeartRateBpm: 20, maxHeartRateBpm: 170 }, [null, null, 170]],
])('for a workout without samples, returns the heart rates %s', (_, fields, figures) => {
  // The figures are checked one by one: an average of 20 is dropped as implausible, while the
  // maximum of 170 next to it is kept.
  const { min, avg, max } = getDeviceWorkoutSummaryHeartRateStats(makeWorkout(fields))
  expect([min, avg, max]).toEqual(figures)
})
