/** Long lists of measured values: what they come to, and how few of them draw the same picture. */

export interface WorkoutValueStats {
  /** A whole number. */
  avg: number | null
  min: number | null
  max: number | null
}

export interface WorkoutGraphPoint {
  sampleTime: string
  value: number
}

export interface ValueRange {
  lowest: number
  highest: number
  mean: number
}

/** Skips what is no finite number; all three are null when nothing is left. */
export function summarizeWorkoutValues(values: readonly (number | null | undefined)[]): WorkoutValueStats {
  const range = measureValues(values.filter(value => Number.isFinite(value)) as number[])
  return range
    ? { avg: Math.round(range.mean), min: range.lowest, max: range.highest }
    : { avg: null, min: null, max: null }
}

export function measureValues(values: readonly number[]): ValueRange | null {
  if (values.length === 0) return null
  let [sum, lowest, highest] = [0, Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY]
  for (const value of values) {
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
  const stretches = Math.max(1, Math.floor(maxCount / 2))
  const kept = new Set([0])
  for (let stretch = 0; stretch < stretches; stretch += 1) {
    const start = Math.floor((stretch * samples.length) / stretches)
    const end = Math.floor(((stretch + 1) * samples.length) / stretches)
    const [lowest, highest] = findExtremes(samples, start, end)
    kept.add(Math.min(lowest, highest)).add(Math.max(lowest, highest))
  }
  kept.add(samples.length - 1)
  return samples.filter((_, index) => kept.has(index))
}

/** Their positions; of equal values the earliest. */
function findExtremes(
  samples: readonly { value: number }[],
  start: number,
  end: number,
): [lowest: number, highest: number] {
  let [lowest, highest] = [start, start]
  let [low, high] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY]
  for (let index = start; index < end; index += 1) {
    const value = samples[index]?.value ?? Number.NaN
    if (value < low) [low, lowest] = [value, index]
    if (value > high) [high, highest] = [value, index]
  }
  return [lowest, highest]
}
