import type { Markup } from '../../lib/markup'
import { renderScreenToCome } from '../common/screen-to-come.view'
import type { AppState } from '../common/state'

export const renderCoachDiaryInboxScreen = (_state: AppState): Markup => renderScreenToCome()
