/** The line charts of one day of the watch. */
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

/** What a watch can have measured. */
const VALID_RANGES: Record<DayMetric, { lower: number; upper: number }> = {
  pulse: { lower: 25, upper: 240 },
  oxygen: { lower: 70, upper: 100 },
  stress: { lower: 1, upper: 100 },
}

const LOOKS: Record<DayMetric, Pick<MobileChartPayload, 'color' | 'format' | 'label' | 'title'>> = {
  pulse: { color: '#0f766e', format: 'integer', label: 'Пульс', title: 'График пульса' },
  oxygen: { color: '#0891b2', format: 'percent', label: 'SpO₂', title: 'График SpO₂' },
  stress: { color: '#ad6a15', format: 'integer', label: 'Стресс', title: 'График стресса' },
}

/** Null for a day with fewer than two usable samples. */
export function buildWatchHeartRateChartPayload(
  summary: Pick<DeviceHealthDailySummary, 'entryDate'> | null,
  samples: readonly DeviceHealthSample[],
): MobileChartPayload | null {
  const entryDate = summary?.entryDate ?? samples[0]?.entryDate
  return buildDayPayload('pulse', entryDate, samples, buildAdaptiveHeartRateScale)
}

/** Null for a day with fewer than two usable samples. */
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

/** The samples of the day that can be believed, by time. Midnight at its end still belongs to it. */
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
  const valid = getWatchSampleValidRange(metric)
  const points = buildWatchTimedPoints(samples, bounds, valid.lower, valid.upper)
  const range = points.length > 1 ? getSampleRange(points) : null
  if (!range) return null
  const { lower, upper } = buildScale(range.lowest, range.highest)
  return { ...LOOKS[metric], ...toChartPoints(points), average: range.mean, lower, upper }
}
