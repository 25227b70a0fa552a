import type { NutritionWeekWorkspace } from '../../lib/nutrition/week'

export interface NutritionRecipeUiState {
  section: 'orders' | 'recipes' | 'week' | 'plan-week'
  selectedCanteenId: string | null
  week: { workspace: NutritionWeekWorkspace | null }
}

export const createInitialNutritionRecipeUiState = (): NutritionRecipeUiState => ({
  section: 'orders',
  selectedCanteenId: null,
  week: { workspace: null },
})
