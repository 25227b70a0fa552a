/*
 * Builds the markup for the key figures of a workout in two forms: a panel for the watch screen
 * and a compact grid for the coach. Both take cards prepared by the library and only decide how to
 * lay them out. The panel also looks at the graph series of the same screen, so that a figure
 * drawn elsewhere is not shown twice.
 */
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
  // An empty device name falls back to the provider label as well, because `||` skips empty
  // strings.
  const source =
    workout.provider === 'direct-watch'
      ? 'Данные с часов'
      : workout.sourceDevice || formatWatchProviderLabel(context.summary)
  const graphs = new Set(series.map(({ key }) => key))
  // Counts the visible cards in display order, so hidden ones take no tile place. With five cards
  // of which the second is redundant, cards 1, 3 and 4 become tiles and card 5, the fourth visible
  // one, becomes a row.
  let shownCount = 0
  return html`<section class="watch-workout-parameter-panel">
    <div class="watch-workout-parameter-head muted"><span>${source}</span> <strong class="visually-hidden">${formatDeviceWorkoutTimeLabel(workout)}</strong></div>
    <div class="watch-workout-parameter-grid">${buildWatchWorkoutCards(workout, context, series).map(
      ({ alsoShownIn, detail, isFromWatch, label, missing = '-', value }) => {
        // Shows a tile only to screen readers if its value is visible elsewhere.
        const isRedundant = alsoShownIn === 'title' || (alsoShownIn && graphs.has(alsoShownIn))
        if (!isRedundant) shownCount += 1
        const className = isRedundant ? 'visually-hidden' : shownCount > MAIN_VALUE_COUNT && 'is-row'
        // "с часов" (from the watch) is only for screen readers, because the panel already names the source.
        const shownDetail =
          detail &&
          detail !== missing &&
          html`<span class="${isFromWatch && 'visually-hidden'}">${detail}</span>`
        return renderValueTile(label, value ?? missing, shownDetail, className)
      },
    )}</div>
  </section>`
}

/** The number of values that are shown as tiles. The others are shown as rows. */
const MAIN_VALUE_COUNT = 3

/** Renders the most important values of a workout, for the coach's review. */
export function renderDeviceWorkoutMetrics(workout: DeviceWorkout): Markup {
  // A card without a value still gets its place in the grid, with a dash.
  return html`<div class="device-workout-metric-grid">${buildDeviceWorkoutCompactCards(workout).map(
    ({ label, value }) =>
      html`<div class="device-workout-metric"><small>${label}</small> <strong>${renderValueWithUnit(value ?? '-')}</strong></div>`,
  )}</div>`
}
