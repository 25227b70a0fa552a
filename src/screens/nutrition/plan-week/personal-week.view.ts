import type { Markup } from '../../../lib/markup'
import { renderScreenToCome } from '../../common/screen-to-come.view'
import type { AppState } from '../../common/state'
import type { PersonalNutritionWeekUi } from '../nutrition-ui'

export const renderPersonalNutritionWeek = (_state: AppState, _week: PersonalNutritionWeekUi): Markup =>
  renderScreenToCome()
