import { addDays, formatDate, formatDayRelativeLabel } from '../../../lib/dates'
import { hasDeviceWorkoutGraphSummary } from '../../../lib/device-health/charts/workout-graph-presence'
import { formatWatchDetailPeriodLabel } from '../../../lib/device-health/day/watch-periods'
import {
  formatDeviceWorkoutDuration,
  formatDistanceMeters,
} from '../../../lib/device-health/device-health-values'
import { formatDeviceWorkoutTypeLabel } from '../../../lib/device-health/workouts/device-workout-texts'
import {
  formatCalories,
  formatWatchWorkoutGroupSummary,
  formatWatchWorkoutListTimeLabel,
  getWatchWorkoutChips,
  getWatchWorkoutHistoryGroups,
  summarizeWatchWorkoutHistoryGroups,
  type WatchWorkoutHistoryGroup,
} from '../../../lib/device-health/workouts/workout-history'
import { getDeviceWorkoutProfile } from '../../../lib/device-health/workouts/workout-profiles'
import { html, type Markup } from '../../../lib/markup'
import { formatRussianCount } from '../../../lib/text'
import type { DeviceWorkout } from '../../../types/device-health'
import { renderEmpty } from '../../common/empty.view'
import type { AppState } from '../../common/state'
import { renderDetailHead, renderPeriodTabs } from '../detail-head.view'
import { renderFigureTile } from '../figure-tile.view'

export function renderWatchWorkoutHistoryScreen(
  state: AppState,
  athleteId: string | null,
  date: string,
): Markup {
  const period = state.watchWorkoutHistoryPeriod
  const groups = getWatchWorkoutHistoryGroups(state, athleteId, date, period)
  return html`<section class="watch-detail-screen">
    ${renderDetailHead('Тренировки', html`data-watch-workouts-back`)}
    <p class="watch-detail-date">${formatWatchDetailPeriodLabel(date, period)}</p>
    ${renderPeriodTabs('Период тренировок', html`data-watch-workouts-period`, period)}
    ${renderTotals(groups)}
    ${
      groups.length > 0
        ? groups.map(group => renderWatchWorkoutHistoryGroup(group, date))
        : renderEmpty(
            'Тренировок за период нет',
            'Синхронизируйте часы, и новые тренировки появятся здесь по датам.',
          )
    }
  </section>`
}

function renderTotals(groups: readonly WatchWorkoutHistoryGroup[]): Markup {
  const { activeCalories, distanceMeters, durationMinutes, workoutCount } =
    summarizeWatchWorkoutHistoryGroups(groups)
  const word = formatRussianCount(workoutCount, 'тренировка', 'тренировки', 'тренировок')
  const duration = durationMinutes > 0 ? formatDeviceWorkoutDuration(durationMinutes) : '0 мин'
  const distance = distanceMeters > 0 ? formatDistanceMeters(distanceMeters) : 'без дистанции'
  return html`<div class="card tiles">
    ${renderFigureTile('Всего за период', String(workoutCount), word)}
    ${renderFigureTile('Время', duration, 'суммарно')}
    ${renderFigureTile('Калории', formatCalories(activeCalories), distance)}
  </div>`
}

function renderWatchWorkoutHistoryGroup(group: WatchWorkoutHistoryGroup, currentDate: string): Markup {
  const { date, workouts } = group
  const isRecent = date === currentDate || date === addDays(currentDate, -1)
  const title = isRecent ? `${formatDayRelativeLabel(date)}, ${formatDate(date)}` : formatDate(date)
  return html`<section class="card workout-day">
    <header class="card-head"><h3>${title}</h3><p>${formatWatchWorkoutGroupSummary(group)}</p></header>
    <div class="rows">${workouts.map(workout => renderWatchWorkoutHistoryItem(workout, currentDate))}</div>
  </section>`
}

function renderWatchWorkoutHistoryItem(workout: DeviceWorkout, currentDate: string): Markup {
  const { id: kind } = getDeviceWorkoutProfile(workout.workoutType)
  return html`<button class="workout-item is-${kind}" type="button" data-keep="workout ${workout.id}" data-watch-workout-open="${workout.id}">
    <span class="workout-dot" aria-hidden="true"></span>
    <strong>${formatDeviceWorkoutTypeLabel(workout)}</strong>
    <small>${formatWatchWorkoutListTimeLabel(workout, currentDate)}</small>
    <span class="chip-line">${getWatchWorkoutChips(workout).map(chip => html`<span class="chip">${chip}</span> `)}</span>
    ${hasDeviceWorkoutGraphSummary(workout) && html`<small>Есть графики и подробности</small>`}
    <span class="way-on" aria-hidden="true">›</span>
  </button>`
}
