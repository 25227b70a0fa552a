/*
 * Decides what the watch screen shows and collects the data for it from the state. Users who
 * aren't athletes, or have no athlete id, get a message instead. After that the open views are
 * checked in a fixed order and the first match returns, so the cards of today are built only if no
 * view is open.
 */
import { todayValue } from '../../lib/dates'
import {
  getDeviceHealthSamplesForDate,
  getDeviceHealthSummaryForDate,
  getRecentDeviceWorkouts,
} from '../../lib/device-health/day/device-health-day'
import { getWatchWorkoutHistoryGroups } from '../../lib/device-health/workouts/workout-history'
import { html, type Markup } from '../../lib/markup'
import { isDayLoaded } from '../../lib/training/day-coverage'
import { renderEmpty } from '../common/empty.view'
import { describeNotLoaded } from '../common/not-loaded.view'
import type { AppState } from '../common/state'
import { renderAppleHealthDisclosure } from '../device-health/apple-health-disclosure.view'
import { renderWatchMetricDetailScreen } from './day/metric-detail.view'
import { renderWatchParametersCard } from './day/parameters-card.view'
import { renderWatchSettingsEntryCard, renderWatchSettingsScreen } from './settings.view'
import { renderWatchWorkoutHistoryScreen } from './workouts/history.view'
import { renderWatchWorkoutSummaryCard } from './workouts/summary-card.view'
import { renderWatchWorkoutDetailScreen } from './workouts/workout-detail.view'

/** Renders the watch screen of an athlete: today's data, or the detail view that is open. */
export function renderWatchesScreen(state: AppState): Markup {
  const { user } = state.session
  if (user?.role !== 'athlete') {
    return renderEmpty(
      'Часы подключает спортсмен',
      'Тренер видит данные часов в карточке спортсмена после синхронизации.',
    )
  }
  const { athleteId } = user
  if (!athleteId) {
    return renderEmpty('Профиль спортсмена не найден', 'Войдите под спортсменом, чтобы подключить часы.')
  }
  const date = todayValue()
  if (state.watchDetailMetric) return renderWatchMetricDetailScreen(state, athleteId, date)
  // Must come before the check of the history, which stays open behind a workout. In the opposite
  // order a workout chosen from the history would never appear.
  if (state.watchWorkoutDetailId) {
    return renderWatchWorkoutDetailScreen(state, athleteId, state.watchWorkoutDetailId)
  }
  if (state.watchWorkoutHistoryOpen) return renderWatchWorkoutHistoryScreen(state, athleteId, date)
  // Looked up only at this point, because the three views above don't take it, while the settings
  // and the cards of today do.
  const summary = getDeviceHealthSummaryForDate(state, athleteId, date)
  if (state.watchSettingsOpen) return renderWatchSettingsScreen(state, summary, date)

  const heartRateSamples = getDeviceHealthSamplesForDate(state, athleteId, date, 'heart_rate')
  // Without a workout today there is no first group, so `today` is undefined and the card gets an
  // empty list.
  const [today] = getWatchWorkoutHistoryGroups(state, athleteId, date, 'day')
  const [latestWorkout] = getRecentDeviceWorkouts(state, athleteId, date, 1)
  // Is null once the day is loaded. Both data cards get the same message, so they can tell a day
  // that isn't loaded from one without data.
  const notLoadedMessage = isDayLoaded(state, athleteId, date, 'devices') ? null : describeNotLoaded(state)
  return html`${renderWatchParametersCard(summary, heartRateSamples, state, date, notLoadedMessage)}
    ${renderAppleHealthDisclosure(summary, 'watch')}
    ${renderWatchWorkoutSummaryCard(today?.workouts ?? [], latestWorkout, date, notLoadedMessage)}
    ${renderWatchSettingsEntryCard(state, summary)}`
}
