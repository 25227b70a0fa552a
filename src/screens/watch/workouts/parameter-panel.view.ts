import type { DeviceWorkoutGraphSeries } from '../../../lib/device-health/charts/workout-graph-series'
import { formatDeviceWorkoutTimeLabel } from '../../../lib/device-health/workouts/device-workout-texts'
import {
  buildDeviceWorkoutCompactCards,
  buildWatchWorkoutCards,
} from '../../../lib/device-health/workouts/workout-cards'
import type { WatchWorkoutDetailContext } from '../../../lib/device-health/workouts/workout-metrics'
import { html, type Markup } from '../../../lib/markup'
import type { DeviceWorkout } from '../../../types/device-health'
import { formatWatchProviderLabel } from '../../common/watch-source-texts'
import { renderFigure, renderFigureTile } from '../figure-tile.view'

export function renderWatchWorkoutParameterPanel(
  workout: DeviceWorkout,
  context: WatchWorkoutDetailContext,
  series: readonly DeviceWorkoutGraphSeries[],
): Markup {
  const source =
    workout.provider === 'direct-watch'
      ? 'Данные с часов'
      : workout.sourceDevice || formatWatchProviderLabel(context.summary)
  return html`<section class="watch-workout-parameter-panel">
    <div class="watch-workout-parameter-head"><span>${source}</span> <strong>${formatDeviceWorkoutTimeLabel(workout)}</strong></div>
    <div class="watch-workout-parameter-grid">${buildWatchWorkoutCards(workout, context, series).map(
      ({ detail, label, missing = '-', value }) =>
        renderFigureTile(label, value ?? missing, detail === missing ? null : detail),
    )}</div>
  </section>`
}

/** A few certain figures, for a card that speaks of something else. */
export function renderDeviceWorkoutMetrics(workout: DeviceWorkout): Markup {
  return html`<div class="device-workout-metric-grid">${buildDeviceWorkoutCompactCards(workout).map(
    ({ label, value }) =>
      html`<div class="device-workout-metric"><small>${label}</small> <strong>${renderFigure(value ?? '-')}</strong></div>`,
  )}</div>`
}
