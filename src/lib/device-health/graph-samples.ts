/** Long lists of measured values: what they come to, and how few of them draw the same picture. */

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

export interface ValueRange {
  lowest: number
  highest: number
  mean: number
}

/** Skips what is no finite number; all three are null when nothing is left. */
export function summarizeWorkoutValues(values: readonly (number | null | undefined)[]): WorkoutValueStats {
  const range = measureSamples(
    values.flatMap(value => (typeof value === 'number' && Number.isFinite(value) ? { value } : [])),
  )
  return range
    ? { avg: Math.round(range.mean), min: range.lowest, max: range.highest }
    : { avg: null, min: null, max: null }
}

export function measureSamples(samples: readonly { value: number }[]): ValueRange | null {
  if (samples.length === 0) return null
  let sum = 0
  let lowest = Number.POSITIVE_INFINITY
  let highest = Number.NEGATIVE_INFINITY
  for (const { value } of samples) {
    sum += value
    if (value < lowest) lowest = value
    if (value > highest) highest = value
  }
  return { lowest, highest, mean: sum / samples.length }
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
  const stretches = Math.max(1, Math.floor(maxCount / 2))
  const kept: Point[] = []
  let lastPlace = -1
  const keep = (place: number) => {
    const point = samples[place]
    if (!point || place <= lastPlace) return
    kept.push(point)
    lastPlace = place
  }

  keep(0)
  for (let stretch = 0; stretch < stretches; stretch += 1) {
    const start = Math.floor((stretch * samples.length) / stretches)
    const end = Math.floor(((stretch + 1) * samples.length) / stretches)
    const { lowest, highest } = findExtremes(samples, start, end)
    keep(Math.min(lowest, highest))
    keep(Math.max(lowest, highest))
  }
  keep(samples.length - 1)
  return kept
}

/** Their places; of equal values the earliest. */
function findExtremes(
  samples: readonly { value: number }[],
  start: number,
  end: number,
): { lowest: number; highest: number } {
  let lowest = start
  let highest = start
  let low = Number.POSITIVE_INFINITY
  let high = Number.NEGATIVE_INFINITY
  for (let place = start; place < end; place += 1) {
    const value = samples[place]?.value ?? Number.NaN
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
