import type { Markup } from '../../../lib/markup'
import type { NutritionCoachDay } from '../../../types/nutrition'
import { renderScreenToCome } from '../../common/screen-to-come.view'
import type { AppState } from '../../common/state'
import type { NutritionRecipeUiState } from '../nutrition-ui'

export const renderCoachNutritionDay = (
  _state: AppState,
  _nutrition: NutritionCoachDay,
  _recipeUi: NutritionRecipeUiState,
): Markup => renderScreenToCome()
