/*
 * Renders the workout history of the selected period as tabs, totals and one card per group of
 * workouts. The groups are fetched once and given to both the totals and the cards, so the two
 * describe the same workouts. Text that would repeat something visible is mostly hidden visually
 * but kept for screen readers. Each workout is a button that carries its id, from which the click
 * hook opens the detail view.
 */
import { addDays, formatDate, formatDayRelativeLabel } from '../../../lib/dates'
import { hasDeviceWorkoutGraphSummary } from '../../../lib/device-health/charts/workout-graph-presence'
import { formatWatchDetailPeriodLabel } from '../../../lib/device-health/day/watch-periods'
import {
  formatDeviceWorkoutDuration,
  formatDistanceMeters,
} from '../../../lib/device-health/device-health-values'
import {
  formatDeviceWorkoutTimeLabel,
  formatDeviceWorkoutTypeLabel,
} from '../../../lib/device-health/workouts/device-workout-texts'
import {
  formatCalories,
  formatWatchWorkoutGroupSummary,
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
import { renderDetailHeader, renderPeriodTabs } from '../detail-head.view'
import { renderValueWithUnit } from '../value-tile.view'

export function renderWatchWorkoutHistoryScreen(
  state: AppState,
  athleteId: string | null,
  date: string,
): Markup {
  const period = state.watchWorkoutHistoryPeriod
  // An empty result still renders the tabs, so that another period can be chosen. The totals are
  // then hidden visually and a message takes the place of the cards.
  const groups = getWatchWorkoutHistoryGroups(state, athleteId, date, period)
  return html`<section class="watch-detail-screen">
    ${renderDetailHeader('Тренировки', html`data-watch-workouts-back`)}
    <p class="watch-detail-date muted">${formatWatchDetailPeriodLabel(date, period)}</p>
    ${renderPeriodTabs('Период тренировок', html`data-watch-workouts-period`, period)}
    ${renderTotals(groups)}
    ${
      groups.length > 0
        ? groups.map(group =>
            renderWatchWorkoutHistoryGroup(group, date, {
              isDateShown: period === 'day',
              isOnlyGroup: groups.length === 1,
            }),
          )
        : renderEmpty(
            'Тренировок за период нет',
            'Синхронизируйте часы, и новые тренировки появятся здесь по датам.',
          )
    }
  </section>`
}

/**
 * Adds up the groups even if there are none, because the hidden line still tells screen readers
 * the totals.
 */
function renderTotals(groups: readonly WatchWorkoutHistoryGroup[]): Markup {
  const { activeCalories, distanceMeters, durationMinutes, workoutCount } =
    summarizeWatchWorkoutHistoryGroups(groups)
  // The word is kept apart from the number, so that only the number is emphasized.
  const word = formatRussianCount(workoutCount, 'тренировка', 'тренировки', 'тренировок')
  // Zero gets its own text, which still ends in a unit: `renderValueWithUnit` splits "0 мин" into
  // "0", a space and "мин".
  const duration = durationMinutes > 0 ? formatDeviceWorkoutDuration(durationMinutes) : '0 мин'
  // The words for a missing distance reach only screen readers, because the markup below hides
  // them under the same condition, a distance of zero or less.
  const distance = distanceMeters > 0 ? formatDistanceMeters(distanceMeters) : 'без дистанции'
  // The labels are only for screen readers, because the units explain the values.
  return html`<div class="figure-line ${groups.length === 0 && 'visually-hidden'}">
    <p><span class="visually-hidden">Всего за период</span> <strong>${workoutCount}</strong> ${word}</p>
    <p><span class="visually-hidden">Время</span> <strong>${renderValueWithUnit(duration)}</strong> <span class="visually-hidden">суммарно</span></p>
    <p><span class="visually-hidden">Калории</span> <strong>${renderValueWithUnit(formatCalories(activeCalories))}</strong> <span class="${distanceMeters <= 0 && 'visually-hidden'}">${distance}</span></p>
  </div>`
}

/**
 * Renders the workouts of one day. The totals of the day are only for screen readers if they repeat those of
 * the period, or the values of a single workout. `isDateShown` hides the whole header, because the screen
 * already shows the date above.
 */
function renderWatchWorkoutHistoryGroup(
  group: WatchWorkoutHistoryGroup,
  currentDate: string,
  { isDateShown, isOnlyGroup }: { isDateShown: boolean; isOnlyGroup: boolean },
): Markup {
  const { date, workouts } = group
  // A single group has the same totals as the period, and a single workout already shows its own
  // values in its row. With one workout on one day and three on another, only the second day shows
  // its totals.
  const areTotalsRedundant = isOnlyGroup || workouts.length === 1
  // Only the current day and the day before get a relative label in front of the date. `addDays`
  // with -1 also works on the first day of a month.
  const isRecent = date === currentDate || date === addDays(currentDate, -1)
  const title = isRecent ? `${formatDayRelativeLabel(date)}, ${formatDate(date)}` : formatDate(date)
  // The header is hidden by a class and not left out, so the section keeps its heading for screen
  // readers.
  return html`<section class="card workout-day">
    <header class="card-head ${isDateShown && 'visually-hidden'}"><h3>${title}</h3><p class="${areTotalsRedundant && 'visually-hidden'}">${formatWatchWorkoutGroupSummary(group)}</p></header>
    <div class="rows">${workouts.map(workout => renderWatchWorkoutHistoryItem(workout, currentDate))}</div>
  </section>`
}

/**
 * Renders a workout as one button, so the whole row can be pressed.
 */
function renderWatchWorkoutHistoryItem(workout: DeviceWorkout, currentDate: string): Markup {
  // This is the id of the profile for the workout type, used only as a class name. The id of the
  // workout itself goes into the data attributes below.
  const { id: kind } = getDeviceWorkoutProfile(workout.workoutType)
  // The date is only for screen readers, because the title of the day already shows it.
  const date =
    workout.entryDate !== currentDate &&
    html`<span class="visually-hidden">${formatDate(workout.entryDate)} ·</span>`
  // `data-watch-workout-open` must hold the id, because the click hook ignores an empty value. The
  // space after each chip keeps their texts apart when they are read as plain text.
  return html`<button class="workout-item is-${kind}" type="button" data-keep="workout ${workout.id}" data-watch-workout-open="${workout.id}">
    <span class="workout-dot" aria-hidden="true"></span>
    <strong>${formatDeviceWorkoutTypeLabel(workout)}</strong>
    <small class="figure-line"><span>${date} ${formatDeviceWorkoutTimeLabel(workout)}</span> ${getWatchWorkoutChips(workout).map(chip => html`<span>${chip}</span> `)}</small>
    ${hasDeviceWorkoutGraphSummary(workout) && html`<small class="visually-hidden">Есть графики и подробности</small>`}
    <span class="way-on" aria-hidden="true">›</span>
  </button>`
}
