import { formatMobileChartTime } from '../../../lib/dates'
import type { WatchTimedPoint } from '../../../lib/device-health/charts/graph-samples'
import { getDeviceWorkoutGraphTime } from '../../../lib/device-health/workouts/workout-time'
import { html, type Markup } from '../../../lib/markup'
import type { DeviceWorkout } from '../../../types/device-health'

/** In milliseconds. */
export interface TimeAxis {
  start: number
  end: number
}

/** From the start of a workout to its end, or as far as its points reach when they do not lie within it. */
export function getTimeAxis(workout: DeviceWorkout, firstPoint: number, lastPoint: number): TimeAxis | null {
  const start = getDeviceWorkoutGraphTime(workout.startTime) ?? firstPoint
  const end = getDeviceWorkoutGraphTime(workout.endTime) ?? lastPoint
  if (end > start && firstPoint >= start && lastPoint <= end) return { start, end }
  return lastPoint > firstPoint ? { start: firstPoint, end: lastPoint } : null
}

/**
 * How long a pulse is taken to last. A sensor that has lost it for minutes leaves a gap; the points of a long workout stand
 * further apart, and so do those of a watch that measures every few minutes.
 */
export function getLongestBridge({ start, end }: TimeAxis, points: readonly WatchTimedPoint[]): number {
  const steps = points
    .map(({ sampledAt }, place) => sampledAt - (points[place - 1]?.sampledAt ?? sampledAt))
    .filter(step => step > 0)
    .sort((left, right) => left - right)
  const usualStep = steps[Math.floor((steps.length - 1) / 2)] ?? 0
  return Math.max(3 * 60_000, (end - start) / 50, Math.min(20 * 60_000, 2 * usualStep))
}

/** In per cent of the axis. */
export function getPlaceOnAxis({ start, end }: TimeAxis, time: number): number {
  return Math.min(100, Math.max(0, ((time - start) / (end - start)) * 100))
}

/** Its start, middle and end. */
export function renderTimeLabels({ start, end }: TimeAxis): Markup {
  const times = [start, (start + end) / 2, end]
  return html`<p class="device-workout-axis-x" aria-hidden="true">${times.map(time => html`<span>${formatMobileChartTime(time / 1000)}</span> `)}</p>`
}
