/** Builds the chart data of a workout, for example for its heart rate or pace. */
import type { DeviceWorkoutGraphSeries } from '../../../lib/device-health/charts/workout-graph-series'
import { type MobileChartPayload, toChartPoints } from './chart-payloads'

/**
 * The Record type requires an entry for each series key, so a new key does not compile until it
 * has a style here. Pace and speed share a colour and differ only in format.
 */
const CHART_STYLES: Record<DeviceWorkoutGraphSeries['key'], Pick<MobileChartPayload, 'color' | 'format'>> = {
  heartRate: { color: '#0f766e', format: 'integer' },
  spo2: { color: '#0891b2', format: 'percent' },
  stress: { color: '#ad6a15', format: 'integer' },
  pace: { color: '#426f9d', format: 'pace' },
  speed: { color: '#426f9d', format: 'decimal' },
}

export function buildDeviceWorkoutChartPayload(
  { key, label, samples }: DeviceWorkoutGraphSeries,
  lower: number,
  upper: number,
  average: number,
): MobileChartPayload {
  // Later properties win, so the given average, lower, upper, label and title replace fields of
  // the same name from the two spreads.
  return { ...CHART_STYLES[key], ...toChartPoints(samples), average, lower, upper, label, title: label }
}
