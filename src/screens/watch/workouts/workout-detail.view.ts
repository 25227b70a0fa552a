/*
 * Renders the detail screen of one workout, or an empty state if it is not found. The workout and
 * its context are turned into a list of graph series, which feeds the parameter panel, one main
 * card and a further card for each remaining series. The main card takes the first content
 * available: a detailed graph, a heart rate summary, zones from the watch or a note. Loading and
 * retrying samples is only offered here as text and a button.
 */
import { formatDate } from '../../../lib/dates'
import { buildDeviceWorkoutGraphSeries } from '../../../lib/device-health/charts/workout-graph-series'
import { getDeviceWorkoutById } from '../../../lib/device-health/day/device-health-day'
import {
  formatDeviceWorkoutTimeLabel,
  formatDeviceWorkoutTypeLabel,
} from '../../../lib/device-health/workouts/device-workout-texts'
import {
  areDeviceWorkoutSamplesMissing,
  getWatchWorkoutDetailContext,
} from '../../../lib/device-health/workouts/workout-context'
import { html, type Markup } from '../../../lib/markup'
import { formatCount } from '../../../lib/text'
import type { DeviceWorkout } from '../../../types/device-health'
import { renderEmpty } from '../../common/empty.view'
import type { AppState } from '../../common/state'
import { renderDetailHeader } from '../detail-head.view'
import {
  renderDeviceWorkoutHeartRateSummary,
  renderDeviceWorkoutSeriesDetailGraph,
} from './heart-rate-detail.view'
import { renderWatchWorkoutParameterPanel } from './parameter-panel.view'
import { renderDeviceWorkoutGraph, renderDeviceWorkoutSeriesGraph } from './workout-graphs.view'
import { renderDeviceWorkoutRawZones } from './zone-rows.view'

/** The differences between the workout views of athletes and coaches. */
export interface WorkoutScreenOptions {
  backAttribute: Markup
  className?: string
  /**
   * The advice under the "not found" title, which differs because the reader may not be able to
   * sync the watch.
   */
  notFound: string
}

const ATHLETE_SCREEN: WorkoutScreenOptions = {
  backAttribute: html`data-watch-workout-detail-back`,
  notFound: 'Синхронизируйте часы ещё раз, чтобы обновить список тренировок.',
}

export function renderWatchWorkoutDetailScreen(
  state: AppState,
  athleteId: string | null,
  workoutId: string,
): Markup {
  // The lookup may return null, which the shared renderer turns into the empty state.
  return renderWorkoutScreen(state, getDeviceWorkoutById(state, athleteId, workoutId), ATHLETE_SCREEN)
}

export function renderWorkoutScreen(
  state: AppState,
  workout: DeviceWorkout | null,
  { backAttribute, className, notFound }: WorkoutScreenOptions,
): Markup {
  if (!workout) {
    return html`<section class="watch-detail-screen ${className}">
      ${renderDetailHeader('Тренировка', backAttribute)}
      ${renderEmpty('Тренировка не найдена', notFound)}
    </section>`
  }
  const context = getWatchWorkoutDetailContext(state, workout.athleteId, workout)
  // Contains the heart rate as the first series, if there is any heart rate.
  const series = buildDeviceWorkoutGraphSeries(workout, context)
  // The summary of minimum, average and maximum is only needed if no heart rate series can be
  // drawn. It can still be null if the workout has no such figures.
  const heartRateSummary =
    series[0]?.key === 'heartRate' ? null : renderDeviceWorkoutHeartRateSummary(workout)
  // A summary takes the main card, so the first series must then move to the cards below. With
  // pace as the only series and a known average heart rate, the summary comes first and pace
  // follows. Without the summary, pace itself is the main graph.
  const mainSeries = heartRateSummary ? undefined : series[0]
  // Compares by identity. If there is no main series, nothing is filtered out and each series gets
  // its own card.
  const otherSeries = series.filter(other => other !== mainSeries)
  // Also selects the fallback of the main card: while samples are missing, only the bare zones are
  // shown, because the note above already explains the absence. Otherwise the empty list passed to
  // the graph renderer makes it choose between zones with an explanation and its own note.
  const areSamplesMissing = areDeviceWorkoutSamplesMissing(workout)
  return html`<section class="watch-detail-screen ${className}">
    ${renderDetailHeader(formatDeviceWorkoutTypeLabel(workout), backAttribute)}
    <p class="watch-detail-date muted">${formatDate(workout.entryDate)} · ${formatDeviceWorkoutTimeLabel(workout)}</p>
    ${renderWatchWorkoutParameterPanel(workout, context, series)}
    <div class="watch-detail-card">
      ${areSamplesMissing && renderMissingSamplesNote(state, workout)}
      ${
        mainSeries
          ? renderDeviceWorkoutSeriesDetailGraph(mainSeries, workout)
          : (heartRateSummary ??
            (areSamplesMissing
              ? renderDeviceWorkoutRawZones(workout)
              : renderDeviceWorkoutGraph(workout, context, [])))
      }
    </div>
    ${otherSeries.map(other => html`<div class="watch-detail-card">${renderDeviceWorkoutSeriesGraph(other, workout)}</div>`)}
  </section>`
}

/** Renders a note that the samples are being loaded, or a button to try again if this has failed. */
function renderMissingSamplesNote(
  { unloadedWorkoutIds }: AppState,
  { id = '', sampleCount = 0 }: DeviceWorkout,
): Markup {
  // An id in this list means that loading has failed. A workout with missing samples that is not
  // listed is treated as still loading.
  if (unloadedWorkoutIds.includes(id)) {
    return html`<section class="watch-workout-data-note stack">
      <strong>Точки тренировки не загрузились.</strong>
      <button class="secondary-action" type="button" data-device-workout-reload="${id}">Повторить</button>
    </section>`
  }
  return html`<section class="watch-workout-data-note">
    <strong>Загружаю точки тренировки</strong>
    <p>Краткие данные уже показаны. График пульса появится после загрузки ${formatCount(sampleCount, 'точки', 'точек', 'точек')} с сервера.</p>
  </section>`
}
