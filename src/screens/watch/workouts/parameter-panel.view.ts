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
  const graphs = new Set(series.map(({ key }) => key))
  let shownCount = 0
  return html`<section class="watch-workout-parameter-panel">
    <div class="watch-workout-parameter-head muted"><span>${source}</span> <strong class="for-readers">${formatDeviceWorkoutTimeLabel(workout)}</strong></div>
    <div class="watch-workout-parameter-grid">${buildWatchWorkoutCards(workout, context, series).map(
      ({ detail, label, missing = '-', value }) => {
        const graph = GRAPHS[label]
        const isRepeated = label === 'Старт' || (graph && graphs.has(graph))
        if (!isRepeated) shownCount += 1
        const className = isRepeated ? 'for-readers' : shownCount > LEADING_FIGURES && 'is-row'
        return renderFigureTile(
          label,
          value ?? missing,
          detail !== missing && renderDetail(detail),
          className,
        )
      },
    )}</div>
  </section>`
}

/** Renders where a figure comes from. That the watch has measured it is said once, below all figures. */
function renderDetail(detail: string | null | undefined): Markup | null {
  if (!detail) return null
  return html`<span class="${detail === 'с часов' && 'for-readers'}">${detail}</span>`
}

const LEADING_FIGURES = 3

/** The graphs that show the same figures. The line above the panel has the start. */
const GRAPHS: Readonly<Record<string, DeviceWorkoutGraphSeries['key']>> = {
  Пульс: 'heartRate',
  SpO2: 'spo2',
  Стресс: 'stress',
}

/** A few certain figures, for a card that speaks of something else. */
export function renderDeviceWorkoutMetrics(workout: DeviceWorkout): Markup {
  return html`<div class="device-workout-metric-grid">${buildDeviceWorkoutCompactCards(workout).map(
    ({ label, value }) =>
      html`<div class="device-workout-metric"><small>${label}</small> <strong>${renderFigure(value ?? '-')}</strong></div>`,
  )}</div>`
}
