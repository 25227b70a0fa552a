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
import { renderValueTile, renderValueWithUnit } from '../value-tile.view'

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
        const graph = GRAPH_BY_LABEL[label]
        // Shows a tile only to screen readers if its value is visible elsewhere: the start time above the
        // panel, other values in a chart.
        const isRedundant = label === 'Старт' || (graph && graphs.has(graph))
        if (!isRedundant) shownCount += 1
        const className = isRedundant ? 'for-readers' : shownCount > MAIN_VALUE_COUNT && 'is-row'
        return renderValueTile(label, value ?? missing, detail !== missing && renderDetail(detail), className)
      },
    )}</div>
  </section>`
}

/**
 * Renders the source of a value. "с часов" (from the watch) is only for screen readers, because the panel
 * already names the watch as the source.
 */
function renderDetail(detail: string | null | undefined): Markup | null {
  if (!detail) return null
  return html`<span class="${detail === 'с часов' && 'for-readers'}">${detail}</span>`
}

/** The number of values that are shown as tiles. The others are shown as rows. */
const MAIN_VALUE_COUNT = 3

/** The chart that already shows a value, by the label of this value. */
const GRAPH_BY_LABEL: Readonly<Record<string, DeviceWorkoutGraphSeries['key']>> = {
  Пульс: 'heartRate',
  SpO2: 'spo2',
  Стресс: 'stress',
}

/** Renders the most important values of a workout, for the coach's review. */
export function renderDeviceWorkoutMetrics(workout: DeviceWorkout): Markup {
  return html`<div class="device-workout-metric-grid">${buildDeviceWorkoutCompactCards(workout).map(
    ({ label, value }) =>
      html`<div class="device-workout-metric"><small>${label}</small> <strong>${renderValueWithUnit(value ?? '-')}</strong></div>`,
  )}</div>`
}
