/*
 * Passes made-up samples through the payload builders and checks which values are drawn, then
 * feeds some of the payloads to the line data and the chart options. Sample times are offsets from
 * local midnight, so the results don't depend on the time zone of the machine.
 */
import { expect, it, test } from 'vitest'
import type { DeviceHealthSample } from '../../../types/device-health'
import { buildMobileChartOptions, formatMobileChartValue } from './chart-options'
import { toLineDataWithGaps } from './chart-payloads'
import { buildWatchHeartRateChartPayload, buildWatchSampleChartPayload } from './day-charts'

const DAY = '2025-03-10'
/**
 * Months count from 0 here, so 2 is March and this matches `DAY`.
 */
const MIDNIGHT = new Date(2025, 2, 10).getTime()

const samplesOf = (values: number[], secondsApart = 60): DeviceHealthSample[] =>
  values.map((value, index) => ({
    metric: 'heart_rate',
    sampledAt: new Date(MIDNIGHT + index * secondsApart * 1000).toISOString(),
    value,
    rawPayload: null,
    entryDate: DAY,
  }))

// A null payload gives undefined here: of 0 and 40, only 40 is a valid stress value, and one point
// is not enough for a chart. The text '70' is dropped because only real numbers are accepted.
test.each([
  ['pulse', [20, 60, 250, 80], [60, 80]],
  ['oxygen', [65, 95, 97, 101], [95, 97]],
  ['stress', [0, 1, 100], [1, 100]],
  ['stress', [0, 40], undefined],
  ['pulse', ['70', 60, 80], [60, 80]],
] as const)('leaves out impossible values: %s of %j', (metric, values, drawn) => {
  const samples = samplesOf([...values] as number[])
  const payload =
    metric === 'pulse'
      ? buildWatchHeartRateChartPayload(null, samples)
      : buildWatchSampleChartPayload(metric, DAY, samples)
  expect(payload?.y).toEqual(drawn)
})

it('leaves out samples of other days, and sorts the rest by time', () => {
  // The samples are at 0, 12, 24 and 36 hours. The one at 24 hours stays, because the end of the
  // day is included.
  const samples = samplesOf([70, 80, 90, 100], 12 * 3600).reverse()
  expect(buildWatchHeartRateChartPayload({ entryDate: DAY }, samples)?.y).toEqual([70, 80, 90])
})

it('interrupts the line where samples are missing for hours', () => {
  const hours = [8, 9, 18, 19].map(hour => MIDNIGHT / 1000 + hour * 3600)
  const samples = samplesOf([52, 54, 120, 110]).map((sample, index) => ({
    ...sample,
    sampledAt: new Date((hours[index] ?? 0) * 1000).toISOString(),
  }))
  const payload = buildWatchHeartRateChartPayload(null, samples)
  // Nine hours lie between 54 and 120, more than the 90 minutes that a line may bridge. The steps
  // of one hour stay connected.
  expect(payload && toLineDataWithGaps(payload)[1]).toEqual([52, 54, null, 120, 110])
})

it('reduces the samples of a long day, but calculates the average from all of them', () => {
  // 500 values of 100 and 4500 of 60 give an average of 64. At 15 seconds apart, they all fit into
  // one day.
  const values = Array.from({ length: 5000 }, (_, index) => (index % 10 === 0 ? 100 : 60))
  const payload = buildWatchHeartRateChartPayload(null, samplesOf(values, 15))
  expect(payload?.x.length).toBeLessThanOrEqual(902)
  expect(payload?.average).toBe(64)
})

it('shows a time range of one hour if all samples have the same timestamp', () => {
  const payload = buildWatchHeartRateChartPayload(null, samplesOf([60, 70], 0))
  const options = payload && buildMobileChartOptions(payload, 300, 274)
  const midnight = MIDNIGHT / 1000
  expect(options?.scales?.['x']?.range).toEqual([midnight - 1800, midnight + 1800])
})

it('extends the value axis if its ends are equal or reversed', () => {
  const payload = buildWatchHeartRateChartPayload(null, samplesOf([60, 70]))
  // `upper` is raised to `lower` + 1, hence 81.
  const options = payload && buildMobileChartOptions({ ...payload, lower: 80, upper: 78 }, 300, 274)
  expect(options?.scales?.['y']?.range).toEqual([80, 81])
})

// 299.6 seconds must round up to a full minute, not to 4:60.
test.each([
  [Number.NaN, 'integer', ''],
  [71.6, 'integer', '72'],
  [95, 'percent', '95%'],
  [12.34, 'decimal', '12.3'],
  [299.6, 'pace', '5:00'],
] as const)('formats %d as %s: %s', (value, format, text) => {
  expect(formatMobileChartValue(value, { format })).toBe(text)
})
