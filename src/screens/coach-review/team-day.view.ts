import type { Markup } from '../../lib/markup'
import { renderScreenToCome } from '../common/screen-to-come.view'
import type { AppState } from '../common/state'

export const renderCoachTeamDashboardScreen = (_state: AppState, _selectedDayDate: string): Markup =>
  renderScreenToCome()
