import { formatMobileChartTime } from '../../../lib/dates'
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
 * further apart.
 */
export function getLongestBridge({ start, end }: TimeAxis): number {
  return Math.max(3 * 60_000, (end - start) / 50)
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
