/*
 * Runs the two heaviest watch charts on generated data: a day of heart rate and a long workout.
 * The data is created once, when the module loads, so the measured functions don't include that
 * work.
 */
import { buildDeviceWorkoutGraphSeries } from '../../src/lib/device-health/charts/workout-graph-series'
import { buildWatchHeartRateChartPayload } from '../../src/screens/watch/charts/day-charts'
import { renderDeviceWorkoutSeriesDetailGraph } from '../../src/screens/watch/workouts/heart-rate-detail.view'
import type { DeviceHealthSample } from '../../src/types/device-health'
import { makeWorkout, makeWorkoutSamples } from '../records'

/**
 * Months count from zero, so this is midnight on 10 March in local time.
 */
const DAY = new Date(2025, 2, 10).getTime()

/**
 * Samples are 8 seconds apart: 10,000 of them cover 80,000 seconds, about 22 hours, and stay
 * within one day. The values repeat from 60 to 109.
 */
const daySamples = Array.from(
  { length: 10_000 },
  (_, index): DeviceHealthSample => ({
    metric: 'heart_rate',
    sampledAt: new Date(DAY + index * 8000).toISOString(),
    value: 60 + (index % 50),
    rawPayload: null,
    entryDate: '2025-03-10',
  }),
)

const workout = makeWorkout({ endTime: '2025-03-10T12:00:00Z', samples: makeWorkoutSamples(7200) })

export function buildHeartRateChart(): void {
  buildWatchHeartRateChartPayload(null, daySamples)
}

/**
 * Renders the graphs of a two-hour workout. Copies the workout first, so that cached results are not used.
 */
export function renderLongWorkout(): void {
  const copiedWorkout = { ...workout }
  for (const series of buildDeviceWorkoutGraphSeries(copiedWorkout)) {
    renderDeviceWorkoutSeriesDetailGraph(series, copiedWorkout)
  }
}
