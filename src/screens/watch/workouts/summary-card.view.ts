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
import { renderFigureTile } from '../figure-tile.view'

/** What today's workouts come to, and the way to all others. `unread` is said until the server has been asked. */
export function renderWatchWorkoutSummaryCard(
  todayWorkouts: readonly DeviceWorkout[],
  latestWorkout: DeviceWorkout | undefined,
  date: string,
  unread: string | null,
): Markup {
  const { activeCalories, distanceMeters, durationMinutes } = summarizeWatchWorkouts(todayWorkouts)
  const count = todayWorkouts.length
  const figures: [label: string, figure: number, format: (figure: number) => string][] = [
    ['Время', durationMinutes, formatDeviceWorkoutDuration],
    ['Калории', activeCalories, formatCalories],
    ['Дистанция', distanceMeters, formatDistanceMeters],
  ]
  // Three times "нет данных" says no more than the title.
  const hasFigures = count > 0
  return html`<section class="card">
    <header class="card-head">
      <div>
        <p class="kicker for-readers">Тренировки</p>
        <h3>${hasFigures ? formatWorkoutCount(count) : (unread ?? 'Сегодня нет тренировок')}</h3>
      </div>
      <button class="text-action covers-card" type="button" data-keep="watch workouts" data-watch-workouts-open>Открыть</button>
      <p class="${hasFigures && 'for-readers'}">${formatWatchWorkoutSummaryHint(todayWorkouts, latestWorkout, date)}</p>
    </header>
    <div class="tiles ${!hasFigures && 'for-readers'}">${figures.map(([label, figure, format]) =>
      renderFigureTile(label, figure > 0 ? format(figure) : unread ? '-' : 'нет данных'),
    )}</div>
  </section>`
}
