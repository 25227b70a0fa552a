/**
 * The small heart rate chart on a tile. Its coordinates are in a box of 100 by 44, which is stretched to the
 * size of the tile.
 */
import { getLocalDayBounds } from '../../../lib/dates'
import { getSampleRange, limitDeviceWorkoutSamples } from '../../../lib/device-health/charts/graph-samples'
import type { DeviceHealthDailySummary, DeviceHealthSample } from '../../../types/device-health'
import { buildWatchTimedPoints, getWatchSampleValidRange } from '../charts/day-charts'

export interface Sparkline {
  /** The y coordinate of the line for the average. */
  averageY: string
  points: string
}

const MAX_POINTS = 34
/**
 * The limits of the value axis, and its minimum range. With a smaller range, the heart rate of a calm day
 * would look like that of a workout.
 */
const [MIN_BPM, MAX_BPM, MIN_RANGE_BPM] = [35, 220, 35]
const [TOP, HEIGHT] = [8, 30]

/** Builds the chart, or returns null if the day has fewer than two valid samples. */
export function buildWatchHeartRateSparkline(
  summary: DeviceHealthDailySummary | null,
  samples: readonly DeviceHealthSample[],
): Sparkline | null {
  const bounds = getLocalDayBounds(summary?.entryDate ?? samples[0]?.entryDate ?? '')
  if (!bounds) return null
  const valid = getWatchSampleValidRange('pulse')
  const all = buildWatchTimedPoints(samples, bounds, valid.lower, valid.upper)
  const points = limitDeviceWorkoutSamples(all, MAX_POINTS)
  const range = points.length > 1 ? getSampleRange(points) : null
  if (!range) return null

  const { lower, upper } = getScale(range.lowest, range.highest)
  const y = (value: number) =>
    (TOP + HEIGHT - ((value - lower) / Math.max(1, upper - lower)) * HEIGHT).toFixed(2)
  const x = (index: number) => ((index / (points.length - 1)) * 100).toFixed(2)
  return {
    averageY: y(range.mean),
    points: points.map(({ value }, index) => `${x(index)},${y(value)}`).join(' '),
  }
}

function getScale(min: number, max: number): { lower: number; upper: number } {
  const margin = Math.max(8, (max - min) * 0.28)
  const scale = roundOutwards(min - margin, max + margin)
  if (scale.upper - scale.lower >= MIN_RANGE_BPM) return scale
  const middle = (scale.upper + scale.lower) / 2
  return roundOutwards(middle - 18, middle + 18)
}

function roundOutwards(lower: number, upper: number): { lower: number; upper: number } {
  return {
    lower: Math.max(MIN_BPM, Math.floor(lower / 5) * 5),
    upper: Math.min(MAX_BPM, Math.ceil(upper / 5) * 5),
  }
}
