import {
  formatDeviceWorkoutDuration,
  formatDistanceMeters,
} from '../../../lib/device-health/device-health-values'
import {
  formatCalories,
  formatWatchWorkoutSummaryHint,
  formatWorkoutCount,
  summarizeWatchWorkouts,
} from '../../../lib/device-health/workouts/workout-history'
import { html, type Markup } from '../../../lib/markup'
import type { DeviceWorkout } from '../../../types/device-health'
import { renderValueTile } from '../value-tile.view'

/**
 * Renders the totals of today's workouts, with a button that opens the history. `notLoadedMessage` is shown
 * until the day is loaded from the server.
 */
export function renderWatchWorkoutSummaryCard(
  todayWorkouts: readonly DeviceWorkout[],
  latestWorkout: DeviceWorkout | undefined,
  date: string,
  notLoadedMessage: string | null,
): Markup {
  const { activeCalories, distanceMeters, durationMinutes } = summarizeWatchWorkouts(todayWorkouts)
  const count = todayWorkouts.length
  const totals: [label: string, total: number, format: (total: number) => string][] = [
    ['Время', durationMinutes, formatDeviceWorkoutDuration],
    ['Калории', activeCalories, formatCalories],
    ['Дистанция', distanceMeters, formatDistanceMeters],
  ]
  // Without workouts, only screen readers get the tiles, which would show "нет данных" (no data) three times.
  const hasWorkouts = count > 0
  return html`<section class="card">
    <header class="card-head">
      <div>
        <p class="kicker visually-hidden">Тренировки</p>
        <h3>${hasWorkouts ? formatWorkoutCount(count) : (notLoadedMessage ?? 'Сегодня нет тренировок')}</h3>
      </div>
      <button class="text-action covers-card" type="button" data-keep="watch workouts" data-watch-workouts-open>Открыть</button>
      <p class="${hasWorkouts && 'visually-hidden'}">${formatWatchWorkoutSummaryHint(todayWorkouts, latestWorkout, date)}</p>
    </header>
    <div class="tiles ${!hasWorkouts && 'visually-hidden'}">${totals.map(([label, total, format]) =>
      renderValueTile(label, total > 0 ? format(total) : notLoadedMessage ? '-' : 'нет данных'),
    )}</div>
  </section>`
}
