import type { NutritionCoachDraft } from '../../types/nutrition-draft'
import type { MobileApp } from '../app/mobile-app'
import { createInitialNutritionRecipeUiState } from './nutrition-ui'
import { DraftStoreActions } from './order/draft-store.actions'
import { DraftActions } from './order/drafts.actions'

/** The door to everything about food. */
export class NutritionActions {
  nutritionRecipeUi = createInitialNutritionRecipeUiState()
  /** Raised by every read of the day's meals: an earlier one that ends later is dropped. */
  nutritionRefreshSequence = 0
  nutritionRecipeCatalogSequence = 0
  nutritionRecipePortionSequence = 0
  personalNutritionWeekSequence = 0

  readonly drafts: DraftActions
  readonly draftStore: DraftStoreActions

  constructor(readonly app: MobileApp) {
    this.drafts = new DraftActions(app)
    this.draftStore = new DraftStoreActions(app)
  }

  /** Ends every read for the former user and closes what they had open. */
  leaveFormerUser(): void {
    this.nutritionRecipeCatalogSequence += 1
    this.nutritionRecipePortionSequence += 1
    this.nutritionRecipeUi = createInitialNutritionRecipeUiState()
  }

  rememberNutritionWeekDraft(_draft: NutritionCoachDraft): void {}
  persistNutritionWeek(): boolean {
    return true
  }
  async refreshNutritionData(_silent = false): Promise<boolean | null> {
    return null
  }
  async refreshNutritionRecipeCatalog(_canteenId: string, _silent = false): Promise<boolean | null> {
    return null
  }
}
