import type { Markup } from '../../../lib/markup'
import { renderScreenToCome } from '../../common/screen-to-come.view'
import type { AppState } from '../../common/state'
import type { NutritionRecipeUiState } from '../nutrition-ui'

export const renderNutritionWeek = (_state: AppState, _recipeUi: NutritionRecipeUiState): Markup =>
  renderScreenToCome()
