/** Builds the chart data of one day for heart rate, SpO₂ and stress. */
import { getLocalDayBounds, type LocalDayBounds } from '../../../lib/dates'
import {
  buildAdaptiveHeartRateScale,
  buildWatchSampleScale,
} from '../../../lib/device-health/charts/chart-scales'
import { getSampleRange, type WatchTimedPoint } from '../../../lib/device-health/charts/graph-samples'
import { getDeviceWorkoutGraphTime } from '../../../lib/device-health/workouts/workout-time'
import type { DeviceHealthDailySummary, DeviceHealthSample } from '../../../types/device-health'
import { type MobileChartPayload, toChartPoints } from './chart-payloads'

type DayMetric = 'pulse' | 'oxygen' | 'stress'

/** Values outside these ranges are ignored as measurement errors. */
const VALID_RANGES: Record<DayMetric, { lower: number; upper: number }> = {
  pulse: { lower: 25, upper: 240 },
  oxygen: { lower: 70, upper: 100 },
  stress: { lower: 1, upper: 100 },
}

const CHART_STYLES: Record<DayMetric, Pick<MobileChartPayload, 'color' | 'format' | 'label' | 'title'>> = {
  pulse: { color: '#0f766e', format: 'integer', label: 'Пульс', title: 'График пульса' },
  oxygen: { color: '#0891b2', format: 'percent', label: 'SpO₂', title: 'График SpO₂' },
  stress: { color: '#ad6a15', format: 'integer', label: 'Стресс', title: 'График стресса' },
}

/** Builds the heart rate chart of a day, or returns null if the day has fewer than two valid samples. */
export function buildWatchHeartRateChartPayload(
  summary: Pick<DeviceHealthDailySummary, 'entryDate'> | null,
  samples: readonly DeviceHealthSample[],
): MobileChartPayload | null {
  const entryDate = summary?.entryDate ?? samples[0]?.entryDate
  return buildDayPayload('pulse', entryDate, samples, buildAdaptiveHeartRateScale)
}

/** Builds the SpO₂ or stress chart of a day, or returns null if the day has fewer than two valid samples. */
export function buildWatchSampleChartPayload(
  metric: 'oxygen' | 'stress',
  entryDate: string | null,
  samples: readonly DeviceHealthSample[],
): MobileChartPayload | null {
  return buildDayPayload(metric, entryDate, samples, (min, max) => buildWatchSampleScale(metric, min, max))
}

export function getWatchSampleValidRange(metric: DayMetric): { lower: number; upper: number } {
  return VALID_RANGES[metric]
}

/**
 * Returns the samples of the day with values between the limits, sorted by time. Includes midnight at the end
 * of the day.
 */
export function buildWatchTimedPoints(
  samples: readonly DeviceHealthSample[],
  { start, end }: LocalDayBounds,
  lowerLimit: number,
  upperLimit: number,
): WatchTimedPoint[] {
  const points: WatchTimedPoint[] = []
  for (const { sampledAt: text, value } of samples) {
    const sampledAt = getDeviceWorkoutGraphTime(text)
    if (sampledAt === null || sampledAt < start || sampledAt > end) continue
    if (typeof value === 'number' && value >= lowerLimit && value <= upperLimit) {
      points.push({ sampledAt, value })
    }
  }
  return points.sort((left, right) => left.sampledAt - right.sampledAt)
}

function buildDayPayload(
  metric: DayMetric,
  entryDate: string | null | undefined,
  samples: readonly DeviceHealthSample[],
  buildScale: (min: number, max: number) => { lower: number; upper: number },
): MobileChartPayload | null {
  const bounds = entryDate ? getLocalDayBounds(entryDate) : null
  if (!bounds) return null
  const validRange = getWatchSampleValidRange(metric)
  const points = buildWatchTimedPoints(samples, bounds, validRange.lower, validRange.upper)
  const range = points.length > 1 ? getSampleRange(points) : null
  if (!range) return null
  const { lower, upper } = buildScale(range.lowest, range.highest)
  return { ...CHART_STYLES[metric], ...toChartPoints(points), average: range.mean, lower, upper }
}
