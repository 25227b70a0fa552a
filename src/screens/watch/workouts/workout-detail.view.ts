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
import { renderDetailHead } from '../detail-head.view'
import {
  renderDeviceWorkoutHeartRateSummary,
  renderDeviceWorkoutSeriesDetailGraph,
} from './heart-rate-detail.view'
import { renderWatchWorkoutParameterPanel } from './parameter-panel.view'
import { renderDeviceWorkoutGraph, renderDeviceWorkoutSeriesGraph } from './workout-graphs.view'
import { renderDeviceWorkoutRawZones } from './zone-rows.view'

/** What differs between an athlete's screen and a coach's. */
export interface WorkoutScreen {
  backHook: Markup
  className?: string
  notFound: string
}

const OWN: WorkoutScreen = {
  backHook: html`data-watch-workout-detail-back`,
  notFound: 'Синхронизируйте часы ещё раз, чтобы обновить список тренировок.',
}

export function renderWatchWorkoutDetailScreen(
  state: AppState,
  athleteId: string | null,
  workoutId: string,
): Markup {
  return renderWorkoutScreen(state, getDeviceWorkoutById(state, athleteId, workoutId), OWN)
}

export function renderWorkoutScreen(
  state: AppState,
  workout: DeviceWorkout | null,
  { backHook, className, notFound }: WorkoutScreen,
): Markup {
  if (!workout) {
    return html`<section class="watch-detail-screen ${className}">
      ${renderDetailHead('Тренировка', backHook)}
      ${renderEmpty('Тренировка не найдена', notFound)}
    </section>`
  }
  const context = getWatchWorkoutDetailContext(state, workout.athleteId, workout)
  // The heart rate comes first wherever there is any.
  const series = buildDeviceWorkoutGraphSeries(workout, context)
  const pulse = series[0]?.key === 'heartRate' ? null : renderDeviceWorkoutHeartRateSummary(workout)
  const main = pulse ? undefined : series[0]
  const others = series.filter(other => other !== main)
  const isWaiting = areDeviceWorkoutSamplesMissing(workout)
  return html`<section class="watch-detail-screen ${className}">
    ${renderDetailHead(formatDeviceWorkoutTypeLabel(workout), backHook)}
    <p class="watch-detail-date muted">${formatDate(workout.entryDate)} · ${formatDeviceWorkoutTimeLabel(workout)}</p>
    ${renderWatchWorkoutParameterPanel(workout, context, series)}
    <div class="watch-detail-card">
      ${isWaiting && renderSamplesNote(state, workout)}
      ${
        main
          ? renderDeviceWorkoutSeriesDetailGraph(main, workout)
          : (pulse ??
            (isWaiting
              ? renderDeviceWorkoutRawZones(workout)
              : renderDeviceWorkoutGraph(workout, context, [])))
      }
    </div>
    ${others.map(other => html`<div class="watch-detail-card">${renderDeviceWorkoutSeriesGraph(other, workout)}</div>`)}
  </section>`
}

/** The points of a workout are on their way, or have not come. */
function renderSamplesNote(
  { unloadedWorkoutIds }: AppState,
  { id = '', sampleCount = 0 }: DeviceWorkout,
): Markup {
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
