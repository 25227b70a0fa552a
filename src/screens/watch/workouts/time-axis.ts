import { formatMobileChartTime } from '../../../lib/dates'
import type { WatchTimedPoint } from '../../../lib/device-health/charts/graph-samples'
import { getDeviceWorkoutGraphTime } from '../../../lib/device-health/workouts/workout-time'
import { html, type Markup } from '../../../lib/markup'
import type { DeviceWorkout } from '../../../types/device-health'

/** The time range of a chart, in milliseconds. */
export interface TimeAxis {
  start: number
  end: number
}

/**
 * Returns the time range of the workout. If some samples are outside this range, returns the range of the
 * samples, or null if they all have the same timestamp.
 */
export function getWorkoutTimeAxis(
  workout: DeviceWorkout,
  firstPoint: number,
  lastPoint: number,
): TimeAxis | null {
  const start = getDeviceWorkoutGraphTime(workout.startTime) ?? firstPoint
  const end = getDeviceWorkoutGraphTime(workout.endTime) ?? lastPoint
  if (end > start && firstPoint >= start && lastPoint <= end) return { start, end }
  return lastPoint > firstPoint ? { start: firstPoint, end: lastPoint } : null
}

/**
 * Returns the longest time between two samples that a line may bridge, in milliseconds. It is longer for long
 * workouts, and for a watch that only measures every few minutes.
 */
export function getMaxGap({ start, end }: TimeAxis, points: readonly WatchTimedPoint[]): number {
  const steps = points
    .map(({ sampledAt }, index) => sampledAt - (points[index - 1]?.sampledAt ?? sampledAt))
    .filter(step => step > 0)
    .sort((left, right) => left - right)
  const medianStep = steps[Math.floor((steps.length - 1) / 2)] ?? 0
  return Math.max(3 * 60_000, (end - start) / 50, Math.min(20 * 60_000, 2 * medianStep))
}

/** Returns the position of a time on the axis, from 0 to 100. */
export function getAxisPercent({ start, end }: TimeAxis, time: number): number {
  return Math.min(100, Math.max(0, ((time - start) / (end - start)) * 100))
}

/** Renders the start, middle and end time of the axis. */
export function renderTimeLabels({ start, end }: TimeAxis): Markup {
  const times = [start, (start + end) / 2, end]
  return html`<p class="device-workout-axis-x" aria-hidden="true">${times.map(time => html`<span>${formatMobileChartTime(time / 1000)}</span> `)}</p>`
}
