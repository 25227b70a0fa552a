import { FeatureActions } from '../common/feature-actions'
import { CanteenActions } from './canteens/canteens.actions'
import { DayReadActions } from './day/day-refresh.actions'
import { IntakeActions } from './day/intake.actions'
import { KitchenActions } from './day/kitchen.actions'
import { createInitialNutritionUiState, type NutritionUiState } from './nutrition-ui'
import { DraftConflictActions } from './order/draft-conflicts.actions'
import { DraftStoreActions } from './order/draft-store.actions'
import { DraftActions } from './order/drafts.actions'
import { OrderActions } from './order/orders.actions'
import { PersonalWeekActions } from './plan-week/personal-week.actions'
import { MenuRecipeActions } from './recipes/menu-recipes.actions'
import { RecipeEditorActions } from './recipes/recipe-editor.actions'
import { RecipePortionActions } from './recipes/recipe-portions.actions'
import { RecipeWriteActions } from './recipes/recipe-writes.actions'
import { RecipeActions } from './recipes/recipes.actions'
import { RestrictionActions } from './restrictions.actions'
import { SectionActions } from './sections.actions'
import { TargetActions } from './targets/targets.actions'
import { UnsavedFormActions } from './unsaved-forms.actions'
import { WeekActions } from './week/week.actions'
import { NutritionWriteActions } from './write.actions'

/** The entry point for all actions of the nutrition feature. */
export class NutritionActions extends FeatureActions {
  /** Change it with `changeUi`, and render afterwards. */
  nutritionUi = createInitialNutritionUiState()
  /**
   * Increased by every request for the day's meals, so that an older response is ignored if it arrives later.
   */
  nutritionRefreshSequence = 0
  nutritionRecipeCatalogSequence = 0
  nutritionRecipePortionSequence = 0
  nutritionWeekSequence = 0
  personalNutritionWeekSequence = 0

  readonly sections = new SectionActions(this.app)
  readonly restrictions = new RestrictionActions(this.app)
  readonly day = new DayReadActions(this.app)
  readonly writes = new NutritionWriteActions(this.app)
  readonly orders = new OrderActions(this.app)
  readonly drafts = new DraftActions(this.app)
  readonly draftStore = new DraftStoreActions(this.app)
  readonly conflicts = new DraftConflictActions(this.app)
  readonly kitchen = new KitchenActions(this.app)
  readonly intake = new IntakeActions(this.app)
  readonly targets = new TargetActions(this.app)
  readonly unsavedForms = new UnsavedFormActions(this.app)
  readonly canteens = new CanteenActions(this.app)
  readonly recipes = new RecipeActions(this.app)
  readonly menuRecipes = new MenuRecipeActions(this.app)
  readonly recipeWrites = new RecipeWriteActions(this.app)
  readonly recipeEditor = new RecipeEditorActions(this.app)
  readonly recipePortions = new RecipePortionActions(this.app)
  readonly week = new WeekActions(this.app)
  readonly personalWeek = new PersonalWeekActions(this.app)

  /**
   * Changes the state without rendering. Another section also removes the error of the previous one, except
   * the error about input that is not in local storage.
   */
  changeUi(patch: Partial<NutritionUiState>): void {
    const { section } = this.nutritionUi
    if ((patch.section ?? section) !== section) this.app.setQuietly({ error: this.getStorageError() })
    this.nutritionUi = { ...this.nutritionUi, ...patch }
  }

  /**
   * Saves the unsaved menus and the open week to local storage without delay. Returns false if any unsaved
   * input of the nutrition feature could not be stored.
   */
  storeTypedMenus(): boolean {
    const areMenusStored = this.draftStore.persistNutritionDrafts(true)
    return this.week.persistNutritionWeek() && areMenusStored && this.unsavedForms.getStorageError() === null
  }

  /** Returns the error message to show while some unsaved input is not in local storage. */
  getStorageError(): string | null {
    return this.draftStore.getStorageError() ?? this.week.storageError ?? this.unsavedForms.getStorageError()
  }

  /**
   * Returns a description of each kind of input that has not been sent to the server, such as "меню — 2"
   * (menus: 2).
   */
  listUnsavedWork(): string[] {
    const menus = Object.keys(this.app.state.nutritionDrafts).length
    const weeks = this.week.countUnsavedWeeks()
    const hasRecipe = this.recipeEditor.hasUnsavedRecipe()
    const formNames = this.unsavedForms.listNames()
    const targets = formNames.filter(name => name.startsWith('daily-target')).length
    return [
      menus > 0 && `меню — ${menus}`,
      weeks > 0 && `недель — ${weeks}`,
      hasRecipe && 'рецептура — 1',
      targets > 0 && `целей — ${targets}`,
      formNames.includes('canteen') && 'столовая — 1',
      formNames.includes('canteen-invitation') && 'приглашение — 1',
    ].filter(part => part !== false)
  }

  /** Clears the state when the user signs out. Responses to requests that are still running are ignored. */
  leaveFormerUser(): void {
    this.nutritionRecipeCatalogSequence += 1
    this.nutritionRecipePortionSequence += 1
    this.restrictions.clearUserState()
    this.draftStore.clearUserState()
    this.unsavedForms.clearUserState()
    this.nutritionUi = createInitialNutritionUiState()
    this.week.storageError = null
  }
}
