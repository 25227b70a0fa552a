import type { Markup } from '../../../lib/markup'
import type { NutritionCanteenDay } from '../../../types/nutrition'
import { renderScreenToCome } from '../../common/screen-to-come.view'
import type { AppState } from '../../common/state'

export const renderCanteenNutritionDay = (_state: AppState, _nutrition: NutritionCanteenDay): Markup =>
  renderScreenToCome()
