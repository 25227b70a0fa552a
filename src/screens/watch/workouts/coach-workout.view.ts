/*
 * Shows one workout of an athlete to the coach by passing its own back attribute, class name and
 * text for a missing workout to the shared workout screen. The workout is looked up again on each
 * render.
 */
import { getDeviceWorkoutById } from '../../../lib/device-health/day/device-health-day'
import { html, type Markup } from '../../../lib/markup'
import type { AppState } from '../../common/state'
import { renderWorkoutScreen, type WorkoutScreenOptions } from './workout-detail.view'

const COACH_SCREEN: WorkoutScreenOptions = {
  backAttribute: html`data-coach-device-workout-detail-back`,
  className: 'coach-workout-detail-screen',
  notFound: 'Обновите данные спортсмена и откройте тренировку ещё раз.',
}

export function renderCoachDeviceWorkoutDetailScreen(
  state: AppState,
  athleteId: string | null,
  workoutId: string,
): Markup {
  return renderWorkoutScreen(state, getDeviceWorkoutById(state, athleteId, workoutId), COACH_SCREEN)
}
