/*
 * Checks which device values are good enough to be filled in as resting heart rate and hours of
 * sleep, and which give null instead.
 */
import { expect, it } from 'vitest'
import { makeSummary } from '../../../../tests/records'
import type { HeartRateSummary, SleepSummary } from '../../../types/device-health'
import { getDeviceRestingHrForReadiness, getDeviceSleepHoursForReadiness } from './readiness-autofill'

// The range is checked before rounding: 29.6 is below 30 and gives null, although it would round
// to 30.
it.each<[string, Partial<HeartRateSummary>, string | null, number | null]>([
  [
    'uses a measured resting heart rate',
    { restingBpm: 52.4, minBpm: 44, averageBpm: 71 },
    'direct-watch-resting',
    52,
  ],
  ['uses the lowest heart rate if there is no resting one', { minBpm: 48, averageBpm: 71 }, null, 48],
  ['ignores the average of the day', { averageBpm: 88 }, 'health-connect-resting-record', null],
  [
    'ignores an average that is stored as resting heart rate',
    { restingBpm: 88 },
    'estimated-from-average-heart-rate',
    null,
  ],
  [
    'ignores a resting heart rate without a source that equals the average',
    { restingBpm: 88, averageBpm: 88 },
    null,
    null,
  ],
  ['ignores an impossible value and does not replace it', { restingBpm: 29.6, minBpm: 48 }, null, null],
])('fills in the resting heart rate: %s', (_case, rates, restingHeartRateSource, expected) => {
  const summary = makeSummary({
    heartRate: rates as HeartRateSummary,
    rawPayload: restingHeartRateSource === null ? null : { restingHeartRateSource },
  })
  expect(getDeviceRestingHrForReadiness(summary)).toBe(expected)
})

// 348 minutes are 5.8 hours and would round up to 6, past the short-night threshold, so tenths are
// returned. 435 minutes cross no threshold and become 7.5. 119 and 781 lie just outside the range
// of 2 to 13 hours.
it.each([
  [119, null],
  [430, 7],
  [435, 7.5],
  [239, 3.9],
  [348, 5.8],
  [359, 5.9],
  [360, 6],
  [781, null],
])('fills in %i minutes of sleep as %s hours, without hiding a short night', (durationMinutes, hours) => {
  const summary = makeSummary({ sleep: { durationMinutes } as SleepSummary })
  expect(getDeviceSleepHoursForReadiness(summary)).toBe(hours)
})
