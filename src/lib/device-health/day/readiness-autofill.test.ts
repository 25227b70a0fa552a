import { expect, it } from 'vitest'
import { makeSummary } from '../../../../tests/records'
import type { HeartRateSummary, SleepSummary } from '../../../types/device-health'
import { getDeviceRestingHrForReadiness, getDeviceSleepHoursForReadiness } from './readiness-autofill'

it.each<[string, Partial<HeartRateSummary>, string | null, number | null]>([
  ['a measured resting rate', { restingBpm: 52.4, minBpm: 44, averageBpm: 71 }, 'direct-watch-resting', 52],
  ['the lowest rate', { minBpm: 48, averageBpm: 71 }, null, 48],
  ['nothing but an average', { averageBpm: 88 }, 'health-connect-resting-record', null],
  [
    'an average that passes for a resting rate',
    { restingBpm: 88 },
    'estimated-from-average-heart-rate',
    null,
  ],
  ['the same on the phone, without its source', { restingBpm: 88, averageBpm: 88 }, null, null],
  ['an impossible rate, which nothing stands in for', { restingBpm: 29.6, minBpm: 48 }, null, null],
])('fills in the pulse from %s', (_case, rates, restingHeartRateSource, expected) => {
  const summary = makeSummary({
    heartRate: rates as HeartRateSummary,
    rawPayload: restingHeartRateSource === null ? null : { restingHeartRateSource },
  })
  expect(getDeviceRestingHrForReadiness(summary)).toBe(expected)
})

it.each([
  [119, null],
  [430, 7],
  [435, 7.5],
  [239, 3.9],
  [348, 5.8],
  [359, 5.9],
  [360, 6],
  [781, null],
])(
  '%i minutes of sleep are %s hours, never a night that only looks long enough',
  (durationMinutes, hours) => {
    const summary = makeSummary({ sleep: { durationMinutes } as SleepSummary })
    expect(getDeviceSleepHoursForReadiness(summary)).toBe(hours)
  },
)
