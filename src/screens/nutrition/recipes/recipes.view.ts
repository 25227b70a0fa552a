import type { Markup } from '../../../lib/markup'
import type { NutritionDay } from '../../../types/nutrition'
import { renderScreenToCome } from '../../common/screen-to-come.view'
import type { AppState } from '../../common/state'
import type { NutritionRecipeUiState } from '../nutrition-ui'

export const renderNutritionRecipeCatalogScreen = (
  _state: AppState,
  _recipeUi: NutritionRecipeUiState,
  _nutrition: NutritionDay | null,
): Markup => renderScreenToCome()
