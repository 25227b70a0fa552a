import type { DeviceWorkoutGraphSeries } from '../../../lib/device-health/charts/workout-graph-series'
import { formatDeviceWorkoutDurationMs } from '../../../lib/device-health/clock-texts'
import {
  buildDeviceWorkoutHeartRateZones,
  getDeviceWorkoutRawHeartRateZones,
  type HeartRateZone,
} from '../../../lib/device-health/workouts/heart-rate-zones'
import { html, type Markup } from '../../../lib/markup'
import type { DeviceWorkout } from '../../../types/device-health'
import { getMaxGap, getWorkoutTimeAxis } from './time-axis'

/**
 * Returns the heart rate zones that the watch has calculated. If there are none, calculates them from the
 * samples of the workout, but never from other samples of the day.
 */
export function getDeviceWorkoutHeartRateZonesForRender(
  workout: DeviceWorkout,
  series: DeviceWorkoutGraphSeries,
  estimatedMax: number,
): HeartRateZone[] {
  const zonesFromWatch = getDeviceWorkoutRawHeartRateZones(workout)
  const { samples, source } = series
  const axis = getWorkoutTimeAxis(workout, samples[0]?.sampledAt ?? 0, samples.at(-1)?.sampledAt ?? 0)
  return zonesFromWatch.length > 0 || source !== 'workout' || !axis
    ? zonesFromWatch
    : buildDeviceWorkoutHeartRateZones(series, estimatedMax, getMaxGap(axis, samples))
}

export function renderDeviceWorkoutZoneRows(
  zones: readonly HeartRateZone[],
  className = 'device-workout-zone-row',
): Markup {
  return html`${zones.map(({ zone, percent, durationMs }) => {
    // Keeps the bar visible if the share of the zone is very small.
    const width = percent === 0 ? '0' : Math.max(2, percent).toFixed(1)
    return html`<div class="${className} z${zone}">
      <span class="zone-number">${zone}</span>
      <span class="zone-bar"><i style="inline-size: ${width}%"></i> <span>${Math.round(percent)}%</span></span>
      <span class="zone-time">${formatDeviceWorkoutDurationMs(durationMs)}</span>
    </div>`
  })}`
}

/**
 * Renders the heart rate zones of a workout without samples, or returns null if the watch has not sent any.
 */
export function renderDeviceWorkoutRawZoneSummary(workout: DeviceWorkout): Markup | null {
  const zones = renderDeviceWorkoutRawZones(workout)
  if (!zones) return null
  return html`<section class="watch-workout-data-note">
    <strong>Зоны ЧСС из часов</strong>
    <p>Часы отдали summary тренировки без точек графика. Показываю зоны по готовому итогу устройства.</p>
    ${zones}
  </section>`
}

/** Renders the heart rate zones that the watch has calculated, or returns null if there are none. */
export function renderDeviceWorkoutRawZones(workout: DeviceWorkout): Markup | null {
  const zones = getDeviceWorkoutRawHeartRateZones(workout).filter(({ durationMs }) => durationMs > 0)
  return renderZonePanel(zones, 'is-summary-only')
}

/** Renders a row for each heart rate zone, or returns null if there are no zones. */
export function renderZonePanel(
  zones: readonly HeartRateZone[],
  className = '',
  rowClassName?: string,
): Markup | null {
  if (zones.length === 0) return null
  return html`<div class="device-workout-zone-panel ${className}">
    <h4>Зоны ЧСС</h4>
    ${renderDeviceWorkoutZoneRows(zones, rowClassName)}
  </div>`
}
