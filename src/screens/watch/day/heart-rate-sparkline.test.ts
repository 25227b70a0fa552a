/*
 * Checks the sparkline's scaling and its null result with hourly samples of one local day and no
 * summary, so the day comes from the first sample.
 */
import { expect, it } from 'vitest'
import type { DeviceHealthSample } from '../../../types/device-health'
import { buildWatchHeartRateSparkline } from './heart-rate-sparkline'

const samplesOf = (...values: number[]): DeviceHealthSample[] =>
  values.map((value, hour) => ({
    metric: 'heart_rate',
    entryDate: '2025-03-10',
    sampledAt: new Date(2025, 2, 10, hour).toISOString(),
    value,
    rawPayload: null,
  }))

// For 55 to 120 the axis is 35 to 140, so 55 gives 38 - 20 / 105 * 30 = 32.29.
it.each([
  [[60, 60], { averageY: '23.00', points: '0.00,23.00 100.00,23.00' }],
  [[55, 70, 120, 90], { averageY: '24.07', points: '0.00,32.29 33.33,28.00 66.67,13.71 100.00,22.29' }],
  [[60, 250, 20], null],
])('returns the line for the heart rates %j, or null if fewer than two are valid', (values, line) => {
  expect(buildWatchHeartRateSparkline(null, samplesOf(...values))).toEqual(line)
})
