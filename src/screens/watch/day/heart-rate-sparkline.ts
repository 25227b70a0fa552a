/** The pulse of a day in a box of 100 by 44, to be stretched over a tile. */
import { getLocalDayBounds } from '../../../lib/dates'
import { getSampleRange, limitDeviceWorkoutSamples } from '../../../lib/device-health/charts/graph-samples'
import type { DeviceHealthDailySummary, DeviceHealthSample } from '../../../types/device-health'
import { buildWatchTimedPoints, getWatchSampleValidRange } from '../charts/day-charts'

export interface Sparkline {
  /** The height of the line that marks the mean. */
  averageY: string
  points: string
}

const MOST_POINTS = 34
/** The scale keeps within these, and is never so narrow that a calm day looks like a training. */
const [LOWEST, HIGHEST, LEAST_SPAN] = [35, 220, 35]
const [TOP, HEIGHT] = [8, 30]

/** Null for a day with fewer than two usable samples. */
export function buildWatchHeartRateSparkline(
  summary: DeviceHealthDailySummary | null,
  samples: readonly DeviceHealthSample[],
): Sparkline | null {
  const bounds = getLocalDayBounds(summary?.entryDate ?? samples[0]?.entryDate ?? '')
  if (!bounds) return null
  const valid = getWatchSampleValidRange('pulse')
  const all = buildWatchTimedPoints(samples, bounds, valid.lower, valid.upper)
  const points = limitDeviceWorkoutSamples(all, MOST_POINTS)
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
  if (scale.upper - scale.lower >= LEAST_SPAN) return scale
  const middle = (scale.upper + scale.lower) / 2
  return roundOutwards(middle - 18, middle + 18)
}

function roundOutwards(lower: number, upper: number): { lower: number; upper: number } {
  return {
    lower: Math.max(LOWEST, Math.floor(lower / 5) * 5),
    upper: Math.min(HIGHEST, Math.ceil(upper / 5) * 5),
  }
}
