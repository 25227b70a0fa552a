import type { MobileApp } from '../app/mobile-app'
import { centerInStrip } from '../common/center-in-strip'
import { getShownRecipeCanteenId } from './recipes/shown-canteen'

/** Switches between the sections of the nutrition screen. */
export class SectionActions {
  /** The `data-keep` name of the row of days that was centered last. It contains the selected day. */
  private centeredStrip = ''
  /**
   * Increased by each attempt to open the recipes. Only the latest attempt continues, because two of them
   * would cancel each other's requests forever.
   */
  private recipeOpeningSequence = 0

  constructor(private readonly app: MobileApp) {}

  switchSection(section: string): void {
    const { nutrition, state } = this.app
    const isHeld = state.isBusy || nutrition.nutritionUi.week.saving
    // Saves unsaved input to local storage before the week planner is closed. Doesn't close the week planner
    // if this fails.
    if (isHeld || !nutrition.week.captureActiveNutritionWeek()) return
    if (section === 'plan-week') nutrition.personalWeek.openPersonalNutritionWeek()
    else if (section === 'week') nutrition.week.opening.openNutritionWeek()
    else if (section === 'orders') this.openDay()
    else if (section === 'recipes') this.openRecipes()
  }

  /**
   * Scrolls the selected day into the center of the row of days, but only when another day was selected.
   * Otherwise a row that the user has scrolled would jump back.
   */
  centerSelectedDay(): void {
    // Measures in the next frame, because reading positions now would force an additional layout.
    const findStrip = (): HTMLElement | null => this.app.root.querySelector<HTMLElement>('[data-day-strip]')
    if (!findStrip()) {
      this.centeredStrip = ''
      return
    }
    requestAnimationFrame(() => {
      const strip = findStrip()
      const day = strip?.querySelector('[aria-pressed="true"]')
      if (!strip || !day || strip.dataset['keep'] === this.centeredStrip) return
      this.centeredStrip = strip.dataset['keep'] ?? ''
      centerInStrip(strip, day)
    })
  }

  /** Shows the section for a single day. Responses to running requests for recipes are ignored. */
  private openDay(): void {
    const { nutrition } = this.app
    nutrition.nutritionRecipeCatalogSequence += 1
    nutrition.nutritionRecipePortionSequence += 1
    nutrition.changeUi({ error: null, loadingCanteenId: null, portionPreview: null, section: 'orders' })
    this.app.render()
  }

  private async openRecipes(): Promise<void> {
    const { nutrition, state } = this.app
    this.recipeOpeningSequence += 1
    const opening = this.recipeOpeningSequence
    nutrition.recipeEditor.reopen()
    const canteenId = getShownRecipeCanteenId(state, nutrition.nutritionUi)
    nutrition.changeUi({
      error: null,
      // Ends the loading state of another canteen, because the response to its request will be ignored.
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
    // Loads the day, because its data contains the list of canteens.
    const isFresh = await nutrition.day.refreshNutritionData(true)
    if (nutrition.nutritionUi.section !== 'recipes' || opening !== this.recipeOpeningSequence) return
    // Tries again if the canteens are known now. Also tries again if `isFresh` is null: a newer request for
    // the day has then replaced this one, and may still be running.
    const isNamed = getShownRecipeCanteenId(state, nutrition.nutritionUi) !== null
    if (isNamed || isFresh === null) this.openRecipes()
  }
}
