/**
 * Long lists of measured values: what they come to, and how few of them draw the same picture. A tap on a workout of
 * hours is answered by code that the browser has hardly run before, and there `for … of` takes several times as long as
 * counting places.
 */

import { isFiniteNumber } from '../../guards'

export interface WorkoutValueStats {
  /** A whole number. */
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
 * Points by time, each with a place in both rows. A workout may have a value a second for hours, and as many small
 * records take longer to make than all that is worked out of them.
 */
export interface PointRows {
  /** In milliseconds. */
  times: Float64Array
  values: Float64Array
}

export interface ValueRange {
  lowest: number
  highest: number
  mean: number
}

export function toPointRows(points: readonly WatchTimedPoint[]): PointRows {
  return {
    times: Float64Array.from(points, ({ sampledAt }) => sampledAt),
    values: Float64Array.from(points, ({ value }) => value),
  }
}

/** Skips what is no finite number; all three are null when nothing is left. */
export function summarizeWorkoutValues(values: readonly (number | null | undefined)[]): WorkoutValueStats {
  const range = measureValues(values.filter(isFiniteNumber))
  return range
    ? { avg: Math.round(range.mean), min: range.lowest, max: range.highest }
    : { avg: null, min: null, max: null }
}

export const measureSamples = (samples: readonly { value: number }[]): ValueRange | null =>
  measureValues(samples.map(({ value }) => value))

export function measureValues(values: ArrayLike<number>): ValueRange | null {
  if (values.length === 0) return null
  let sum = 0
  let lowest = Number.POSITIVE_INFINITY
  let highest = Number.NEGATIVE_INFINITY
  for (let place = 0; place < values.length; place += 1) {
    const value = values[place] as number
    sum += value
    if (value < lowest) lowest = value
    if (value > highest) highest = value
  }
  return { lowest, highest, mean: sum / values.length }
}

/**
 * At most `maxCount` points and two more. Of every stretch of the list the lowest and the highest stay, besides the
 * first and the last point of all, so that no peak is lost.
 */
export function limitDeviceWorkoutSamples<Point extends { value: number }>(
  samples: readonly Point[],
  maxCount = 260,
): readonly Point[] {
  if (samples.length <= maxCount) return samples
  const places = findPlacesToDraw(
    samples.map(({ value }) => value),
    maxCount,
  )
  return places.map(place => samples[place] as Point)
}

/** The same points out of rows. */
export function pickPointsToDraw({ times, values }: PointRows, maxCount = 260): WatchTimedPoint[] {
  const places = values.length <= maxCount ? [...values.keys()] : findPlacesToDraw(values, maxCount)
  return places.map(place => ({ sampledAt: times[place] as number, value: values[place] as number }))
}

/** Points by time, parted wherever nothing was measured for longer than this: a line would invent what was between. */
export function splitAtGaps<Point extends Pick<WatchTimedPoint, 'sampledAt'>>(
  points: readonly Point[],
  longestMs: number,
): Point[][] {
  const runs: Point[][] = []
  for (const point of points) {
    const run = runs.at(-1)
    const last = run?.at(-1)
    if (run && last && point.sampledAt - last.sampledAt <= longestMs) run.push(point)
    else runs.push([point])
  }
  return runs
}

function findPlacesToDraw(values: ArrayLike<number>, maxCount: number): number[] {
  const stretches = Math.max(1, Math.floor(maxCount / 2))
  const kept = [0]
  const keep = (place: number) => {
    if (place > (kept.at(-1) ?? 0)) kept.push(place)
  }
  for (let stretch = 0; stretch < stretches; stretch += 1) {
    const start = Math.floor((stretch * values.length) / stretches)
    const end = Math.floor(((stretch + 1) * values.length) / stretches)
    const { lowest, highest } = findExtremes(values, start, end)
    keep(Math.min(lowest, highest))
    keep(Math.max(lowest, highest))
  }
  keep(values.length - 1)
  return kept
}

/** Their places; of equal values the earliest. */
function findExtremes(
  values: ArrayLike<number>,
  start: number,
  end: number,
): { lowest: number; highest: number } {
  let lowest = start
  let highest = start
  let low = Number.POSITIVE_INFINITY
  let high = Number.NEGATIVE_INFINITY
  for (let place = start; place < end; place += 1) {
    const value = values[place] as number
    if (value < low) {
      low = value
      lowest = place
    }
    if (value > high) {
      high = value
      highest = place
    }
  }
  return { lowest, highest }
}
