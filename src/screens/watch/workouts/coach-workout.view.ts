import type { Markup } from '../../../lib/markup'
import { renderScreenToCome } from '../../common/screen-to-come.view'
import type { AppState } from '../../common/state'

export const renderCoachDeviceWorkoutDetailScreen = (
  _state: AppState,
  _athleteId: string | null,
  _workoutId: string,
): Markup => renderScreenToCome()
