import type { NutritionWeekWorkspace } from '../../lib/nutrition/week'
import type { NutritionRecipeCatalog } from '../../types/nutrition-recipe'

/** A canteen's recipes as the screens have them; a copy from the phone is for reading alone. */
export interface NutritionRecipeCatalogView {
  catalog: NutritionRecipeCatalog
  savedAt: string
  source: 'cache' | 'network'
}

export interface NutritionRecipeUiState {
  /** By canteen. */
  catalogs: ReadonlyMap<string, NutritionRecipeCatalogView>
  section: 'orders' | 'recipes' | 'week' | 'plan-week'
  selectedCanteenId: string | null
  week: { workspace: NutritionWeekWorkspace | null }
}

export const createInitialNutritionRecipeUiState = (): NutritionRecipeUiState => ({
  catalogs: new Map(),
  section: 'orders',
  selectedCanteenId: null,
  week: { workspace: null },
})
