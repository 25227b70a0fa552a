import type { MobileApp } from '../app/mobile-app'
import { centreInStrip } from '../common/center-in-strip'
import { getShownRecipeCanteenId } from './recipes/shown-canteen'

/** The way from one view of the nutrition screen to another. */
export class SectionActions {
  /** The strip of days whose chosen day has been brought into view. */
  private shownStrip = ''
  /** Raised by each try to open the recipes: only the latest one goes on, or two would overtake each other's reads for ever. */
  private recipeOpening = 0

  constructor(private readonly app: MobileApp) {}

  switchSection(section: string): void {
    const { nutrition, state } = this.app
    const isHeld = state.isBusy || nutrition.nutritionUi.week.saving
    // What is typed in the week has to be on the phone before its page goes.
    if (isHeld || !nutrition.week.captureActiveNutritionWeek()) return
    if (section === 'plan-week') nutrition.personalWeek.openPersonalNutritionWeek()
    else if (section === 'week') nutrition.week.opening.openNutritionWeek()
    else if (section === 'orders') this.openDay()
    else if (section === 'recipes') this.openRecipes()
  }

  /**
   * On the next frame, when the page has been laid out anyway. The name of a strip holds its chosen day: scrolled by
   * hand, it stays as it is until another one is chosen.
   */
  showChosenDay(): void {
    const findStrip = (): HTMLElement | null => this.app.root.querySelector<HTMLElement>('[data-day-strip]')
    if (!findStrip()) {
      this.shownStrip = ''
      return
    }
    requestAnimationFrame(() => {
      const strip = findStrip()
      const day = strip?.querySelector('[aria-pressed="true"]')
      if (!strip || !day || strip.dataset['keep'] === this.shownStrip) return
      this.shownStrip = strip.dataset['keep'] ?? ''
      centreInStrip(strip, day)
    })
  }

  /** Shows the stored day; reads of the recipe view that are under way end without effect. */
  private openDay(): void {
    const { nutrition } = this.app
    nutrition.nutritionRecipeCatalogSequence += 1
    nutrition.nutritionRecipePortionSequence += 1
    nutrition.changeUi({ error: null, loadingCanteenId: null, portionPreview: null, section: 'orders' })
    this.app.render()
  }

  private async openRecipes(): Promise<void> {
    const { nutrition, state } = this.app
    this.recipeOpening += 1
    const opening = this.recipeOpening
    nutrition.recipeEditor.reopen()
    const canteenId = getShownRecipeCanteenId(state, nutrition.nutritionUi)
    nutrition.changeUi({
      error: null,
      // A read that no canteen waits for any more ends without a word.
      loadingCanteenId: null,
      message: null,
      section: 'recipes',
      selectedCanteenId: canteenId,
    })
    if (canteenId) {
      nutrition.recipes.refreshNutritionRecipeCatalog(canteenId)
      return
    }
    this.app.render()
    // The day names the canteens, and may not have come yet.
    const isFresh = await nutrition.day.refreshNutritionData(true)
    if (nutrition.nutritionUi.section !== 'recipes' || opening !== this.recipeOpening) return
    // Null: another read has taken its place, and may still be on its way.
    const isNamed = getShownRecipeCanteenId(state, nutrition.nutritionUi) !== null
    if (isNamed || isFresh === null) this.openRecipes()
  }
}
