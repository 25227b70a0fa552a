import type { Markup } from '../../../lib/markup'
import type { NutritionAthleteDay } from '../../../types/nutrition'
import { renderScreenToCome } from '../../common/screen-to-come.view'
import type { AppState } from '../../common/state'

export const renderAthleteNutritionDay = (_state: AppState, _nutrition: NutritionAthleteDay): Markup =>
  renderScreenToCome()
