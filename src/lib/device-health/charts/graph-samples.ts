/**
 * Summarizes long lists of measured values, and reduces them to the points that a chart needs. The loops use
 * an index, because `for … of` is several times slower in code that the browser has not optimized yet.
 */

import { isFiniteNumber } from '../../guards'

export interface WorkoutValueStats {
  /** Rounded to a whole number. */
  avg: number | null
  min: number | null
  max: number | null
}

export interface WatchTimedPoint {
  /** In milliseconds. */
  sampledAt: number
  value: number
}

/**
 * Measured values, sorted by time: `times[i]` belongs to `values[i]`. For the thousands of samples of a
 * workout, two typed arrays are created much faster than an object for each sample.
 */
export interface TimeSeries {
  /** In milliseconds. */
  times: Float64Array
  values: Float64Array
}

export interface ValueRange {
  lowest: number
  highest: number
  mean: number
}

export function toTimeSeries(points: readonly WatchTimedPoint[]): TimeSeries {
  return {
    times: Float64Array.from(points, ({ sampledAt }) => sampledAt),
    values: Float64Array.from(points, ({ value }) => value),
  }
}

/**
 * Returns the average, minimum and maximum of the finite numbers. All three are null if there are no numbers.
 */
export function summarizeWorkoutValues(values: readonly (number | null | undefined)[]): WorkoutValueStats {
  const range = getValueRange(values.filter(isFiniteNumber))
  return range
    ? { avg: Math.round(range.mean), min: range.lowest, max: range.highest }
    : { avg: null, min: null, max: null }
}

export const getSampleRange = (samples: readonly { value: number }[]): ValueRange | null =>
  getValueRange(samples.map(({ value }) => value))

export function getValueRange(values: ArrayLike<number>): ValueRange | null {
  if (values.length === 0) return null
  let sum = 0
  let lowest = Number.POSITIVE_INFINITY
  let highest = Number.NEGATIVE_INFINITY
  for (let index = 0; index < values.length; index += 1) {
    const value = values[index] as number
    sum += value
    if (value < lowest) lowest = value
    if (value > highest) highest = value
  }
  return { lowest, highest, mean: sum / values.length }
}

/**
 * Reduces the samples to at most `maxCount` + 2 for a chart. Keeps the first, the last, and the lowest and
 * highest of each section of the list, so that no peak is lost.
 */
export function limitDeviceWorkoutSamples<Point extends { value: number }>(
  samples: readonly Point[],
  maxCount = 260,
): readonly Point[] {
  if (samples.length <= maxCount) return samples
  const indexes = findIndexesToDraw(
    samples.map(({ value }) => value),
    maxCount,
  )
  return indexes.map(index => samples[index] as Point)
}

/** Like `limitDeviceWorkoutSamples`, but for a time series. */
export function reduceTimeSeries({ times, values }: TimeSeries, maxCount = 260): WatchTimedPoint[] {
  const indexes = values.length <= maxCount ? [...values.keys()] : findIndexesToDraw(values, maxCount)
  return indexes.map(index => ({ sampledAt: times[index] as number, value: values[index] as number }))
}

/**
 * Splits the points wherever nothing was measured for longer than `maxGapMs`, because a line across the gap
 * would show invented values. Expects points sorted by time.
 */
export function splitAtGaps<Point extends Pick<WatchTimedPoint, 'sampledAt'>>(
  points: readonly Point[],
  maxGapMs: number,
): Point[][] {
  const sections: Point[][] = []
  for (const point of points) {
    const section = sections.at(-1)
    const last = section?.at(-1)
    if (section && last && point.sampledAt - last.sampledAt <= maxGapMs) section.push(point)
    else sections.push([point])
  }
  return sections
}

function findIndexesToDraw(values: ArrayLike<number>, maxCount: number): number[] {
  const sectionCount = Math.max(1, Math.floor(maxCount / 2))
  const indexes = [0]
  const addIndex = (index: number) => {
    if (index > (indexes.at(-1) ?? 0)) indexes.push(index)
  }
  for (let section = 0; section < sectionCount; section += 1) {
    const start = Math.floor((section * values.length) / sectionCount)
    const end = Math.floor(((section + 1) * values.length) / sectionCount)
    const { lowest, highest } = findExtremeIndexes(values, start, end)
    addIndex(Math.min(lowest, highest))
    addIndex(Math.max(lowest, highest))
  }
  addIndex(values.length - 1)
  return indexes
}

/** Returns the indexes of the lowest and highest value. Of equal values, the first one is used. */
function findExtremeIndexes(
  values: ArrayLike<number>,
  start: number,
  end: number,
): { lowest: number; highest: number } {
  let lowest = start
  let highest = start
  let low = Number.POSITIVE_INFINITY
  let high = Number.NEGATIVE_INFINITY
  for (let index = start; index < end; index += 1) {
    const value = values[index] as number
    if (value < low) {
      low = value
      lowest = index
    }
    if (value > high) {
      high = value
      highest = index
    }
  }
  return { lowest, highest }
}
