import { Door } from '../common/door'
import { CanteenActions } from './canteens/canteens.actions'
import { DayReadActions } from './day/day-read.actions'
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
import { TypedFormActions } from './typed-forms.actions'
import { WeekActions } from './week/week.actions'
import { NutritionWriteActions } from './write.actions'

/** The door to everything about food. */
export class NutritionActions extends Door {
  /** Whoever changes it draws the page. */
  nutritionUi = createInitialNutritionUiState()
  /** Raised by every read of the day's meals: an earlier one that ends later is dropped. */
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
  readonly typedForms = new TypedFormActions(this.app)
  readonly canteens = new CanteenActions(this.app)
  readonly recipes = new RecipeActions(this.app)
  readonly menuRecipes = new MenuRecipeActions(this.app)
  readonly recipeWrites = new RecipeWriteActions(this.app)
  readonly recipeEditor = new RecipeEditorActions(this.app)
  readonly recipePortions = new RecipePortionActions(this.app)
  readonly week = new WeekActions(this.app)
  readonly personalWeek = new PersonalWeekActions(this.app)

  changeUi(patch: Partial<NutritionUiState>): void {
    this.nutritionUi = { ...this.nutritionUi, ...patch }
  }

  /** Stores the menus and the open week at once; false when the phone has not taken all of it. */
  storeTypedMenus(): boolean {
    const areMenusStored = this.draftStore.persistNutritionDrafts(true)
    return this.week.persistNutritionWeek() && areMenusStored && this.typedForms.getStorageError() === null
  }

  /** What the phone has not taken: to be said until it has. */
  getStorageError(): string | null {
    return this.draftStore.getStorageError() ?? this.week.storageError ?? this.typedForms.getStorageError()
  }

  /** What somebody has typed and no server has yet. */
  listUnsavedWork(): string[] {
    const menus = Object.keys(this.app.state.nutritionDrafts).length
    const weeks = this.week.countUnsavedWeeks()
    const hasRecipe = this.recipeEditor.hasUnsavedRecipe()
    const typed = this.typedForms.list()
    const targets = typed.filter(name => name.startsWith('daily-target')).length
    return [
      menus > 0 && `меню — ${menus}`,
      weeks > 0 && `недель — ${weeks}`,
      hasRecipe && 'рецептура — 1',
      targets > 0 && `целей — ${targets}`,
      typed.includes('canteen') && 'столовая — 1',
      typed.includes('canteen-invitation') && 'приглашение — 1',
    ].filter(part => part !== false)
  }

  /** Ends every read for the former user and closes what they had open. */
  leaveFormerUser(): void {
    this.nutritionRecipeCatalogSequence += 1
    this.nutritionRecipePortionSequence += 1
    this.restrictions.leaveFormerUser()
    this.draftStore.leaveFormerUser()
    this.typedForms.leaveFormerUser()
    this.nutritionUi = createInitialNutritionUiState()
    this.week.storageError = null
  }
}
