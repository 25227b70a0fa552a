import type { Markup } from '../../lib/markup'
import { renderScreenToCome } from '../common/screen-to-come.view'
import type { AppState } from '../common/state'
import type { NutritionRecipeUiState } from './nutrition-ui'

export const renderNutritionScreen = (_state: AppState, _nutritionUi: NutritionRecipeUiState): Markup =>
  renderScreenToCome()
