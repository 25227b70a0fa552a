import type { MobileApp } from '../app/mobile-app'
import { getShownRecipeCanteenId } from './recipes/shown-canteen'

/** The way from one view of the nutrition screen to another. */
export class SectionActions {
  constructor(private readonly app: MobileApp) {}

  switchSection(section: string): void {
    const { nutrition, state } = this.app
    const isHeld = state.isBusy || nutrition.nutritionRecipeUi.week.saving
    // What is typed in the week has to be on the phone before its page goes.
    if (isHeld || !nutrition.week.captureActiveNutritionWeek()) return
    if (section === 'plan-week') nutrition.personalWeek.openPersonalNutritionWeek()
    else if (section === 'week') nutrition.week.openNutritionWeek()
    else if (section === 'orders') this.openDay()
    else if (section === 'recipes') this.openRecipes()
  }

  /** Shows the stored day; reads of the recipe view that are under way end without effect. */
  private openDay(): void {
    const { nutrition } = this.app
    nutrition.nutritionRecipeCatalogSequence += 1
    nutrition.nutritionRecipePortionSequence += 1
    nutrition.changeUi({ error: null, loadingCanteenId: null, portionPreview: null, section: 'orders' })
    this.app.render()
  }

  private openRecipes(): void {
    const { nutrition, state } = this.app
    const canteenId = getShownRecipeCanteenId(state, nutrition.nutritionRecipeUi)
    nutrition.changeUi({
      error: null,
      // A read that no canteen waits for any more ends without a word.
      loadingCanteenId: null,
      message: null,
      section: 'recipes',
      selectedCanteenId: canteenId,
    })
    if (canteenId) nutrition.recipes.refreshNutritionRecipeCatalog(canteenId)
    else this.app.render()
  }
}
