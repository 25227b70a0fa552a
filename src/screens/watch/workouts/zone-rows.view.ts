import type { DeviceWorkoutGraphSeries } from '../../../lib/device-health/charts/workout-graph-series'
import { formatDeviceWorkoutDurationMs } from '../../../lib/device-health/clock-texts'
import {
  buildDeviceWorkoutHeartRateZones,
  getDeviceWorkoutRawHeartRateZones,
  type HeartRateZone,
} from '../../../lib/device-health/workouts/heart-rate-zones'
import { html, type Markup } from '../../../lib/markup'
import type { DeviceWorkout } from '../../../types/device-health'
import { getLongestBridge, getTimeAxis } from './time-axis'

/** What the watch has counted is shown as it is; without it the workout's own points are counted. */
export function getDeviceWorkoutHeartRateZonesForRender(
  workout: DeviceWorkout,
  series: DeviceWorkoutGraphSeries,
  estimatedMax: number,
): HeartRateZone[] {
  const counted = getDeviceWorkoutRawHeartRateZones(workout)
  const { samples, source } = series
  const axis = getTimeAxis(workout, samples[0]?.sampledAt ?? 0, samples.at(-1)?.sampledAt ?? 0)
  return counted.length > 0 || source !== 'workout' || !axis
    ? counted
    : buildDeviceWorkoutHeartRateZones(series, estimatedMax, getLongestBridge(axis, samples))
}

export function renderDeviceWorkoutZoneRows(
  zones: readonly HeartRateZone[],
  className = 'device-workout-zone-row',
): Markup {
  return html`${zones.map(({ zone, percent, durationMs }) => {
    // A sliver stays visible.
    const width = percent === 0 ? '0' : Math.max(2, percent).toFixed(1)
    return html`<div class="${className} z${zone}">
      <span class="zone-number">${zone}</span>
      <span class="zone-bar"><i style="inline-size: ${width}%"></i> <span>${Math.round(percent)}%</span></span>
      <span class="zone-time">${formatDeviceWorkoutDurationMs(durationMs)}</span>
    </div>`
  })}`
}

/** For a workout of which the watch has sent the times in its zones and no points; else null. */
export function renderDeviceWorkoutRawZoneSummary(workout: DeviceWorkout): Markup | null {
  const zones = renderDeviceWorkoutRawZones(workout)
  if (!zones) return null
  return html`<section class="watch-workout-data-note">
    <strong>Зоны ЧСС из часов</strong>
    <p>Часы отдали summary тренировки без точек графика. Показываю зоны по готовому итогу устройства.</p>
    ${zones}
  </section>`
}

/** The times in the zones as the watch has counted them; null when it has sent none. */
export function renderDeviceWorkoutRawZones(workout: DeviceWorkout): Markup | null {
  const zones = getDeviceWorkoutRawHeartRateZones(workout).filter(({ durationMs }) => durationMs > 0)
  return renderZonePanel(zones, 'is-summary-only')
}

/** Null without any zones. */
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
