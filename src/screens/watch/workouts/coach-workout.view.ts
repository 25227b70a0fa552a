import { getDeviceWorkoutById } from '../../../lib/device-health/day/device-health-day'
import { html, type Markup } from '../../../lib/markup'
import type { AppState } from '../../common/state'
import { renderWorkoutScreen, type WorkoutScreen } from './workout-detail.view'

const OF_ATHLETE: WorkoutScreen = {
  backHook: html`data-coach-device-workout-detail-back`,
  className: 'coach-workout-detail-screen',
  notFound: 'Обновите данные спортсмена и откройте тренировку ещё раз.',
}

/** A workout of an athlete's, as its coach sees it. */
export function renderCoachDeviceWorkoutDetailScreen(
  state: AppState,
  athleteId: string | null,
  workoutId: string,
): Markup {
  return renderWorkoutScreen(state, getDeviceWorkoutById(state, athleteId, workoutId), OF_ATHLETE)
}
