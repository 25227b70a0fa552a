/*
 * Keeps one portion preview in the UI state, holding the typed weight together with a loading
 * flag, an error or the result. Typing replaces the preview, and a calculation checks the weight,
 * marks the preview as loading and fills in the checked answer of the server. Both raise the same
 * sequence number, so an answer that arrives after newer input or a newer request is dropped.
 */
import { parseNumber } from '../../../lib/forms'
import { toFriendlyError } from '../../../lib/friendly-error'
import {
  CALCULATED_PORTION_GRAMS,
  isValidNutritionRecipePortionPreview,
} from '../../../lib/nutrition/recipes/recipe-selection'
import type { NutritionRecipePortionPreview } from '../../../types/nutrition-recipe'
import type { MobileApp } from '../../app/mobile-app'
import { isOnline } from '../../common/online'
import { getShownRecipeCanteenId } from './shown-canteen'

/** Shows the nutrients of a portion, which the server calculates. */
export class RecipePortionActions {
  constructor(private readonly app: MobileApp) {}

  /**
   * Saves the weight of the portion and removes the result for the previous one. Called at every keystroke.
   */
  setPortion(recipeId: string, recipeVersionId: string, portionGrams: string): void {
    const { nutrition } = this.app
    // Outdates a running calculation. If 100 g was sent under number 5 and the user types 150, the
    // number becomes 6 and the answer for 100 g is ignored.
    nutrition.nutritionRecipePortionSequence += 1
    nutrition.changeUi({ portionPreview: createPreview(recipeId, recipeVersionId, portionGrams) })
  }

  /**
   * Failures of the request end up as text in the preview, so callers needn't catch them.
   */
  async calculateNutritionRecipePortion(
    recipeId: string,
    recipeVersionId: string,
    portionValue: string,
  ): Promise<void> {
    const { app } = this
    const { nutrition, state } = app
    // A function, because the shown canteen has to be read again after the wait.
    const getCanteenId = () => getShownRecipeCanteenId(state, nutrition.nutritionUi)
    const canteenId = getCanteenId()
    const preview = createPreview(recipeId, recipeVersionId, portionValue)
    // Text that isn't a number counts as 0 and gets the same range error as a portion that is too
    // small.
    const grams = parseNumber(portionValue) ?? 0
    const { max, min } = CALCULATED_PORTION_GRAMS
    if (!canteenId || grams < min || grams > max) {
      // Without a canteen the preview is removed without an error. The limits are written out in
      // the text, so a change of `CALCULATED_PORTION_GRAMS` has to be repeated here.
      this.show(canteenId ? { ...preview, error: 'Укажите порцию от 0,01 до 5000 г.' } : null)
      return
    }
    if (!isOnline(state)) {
      this.show({ ...preview, error: 'Расчёт порции доступен только через сервер.' })
      return
    }

    const owner = app.captureSignedInUser()
    nutrition.nutritionRecipePortionSequence += 1
    const sequence = nutrition.nutritionRecipePortionSequence
    // The answer counts only if there was no newer input or request, the same user is signed in
    // and the same canteen is shown.
    const isCurrent = (): boolean =>
      sequence === nutrition.nutritionRecipePortionSequence &&
      owner.isCurrent() &&
      getCanteenId() === canteenId
    // Needs no render of its own, because `show` renders right after it.
    nutrition.changeUi({ selectedRecipeId: recipeId, selectedVersionId: recipeVersionId })
    this.show({ ...preview, isLoading: true })
    // `catch` comes after `then`, so an invalid answer becomes an error in the preview just like a
    // failed request.
    const result = await owner.api
      .calculateNutritionRecipePortion(canteenId, recipeId, recipeVersionId, grams)
      .then(response => readSelection(response, recipeId, recipeVersionId))
      .catch((error: unknown) => ({ error: toFriendlyError(error) }))
    if (!isCurrent()) return
    // `preview` still has `isLoading: false`, so spreading it also ends the loading state.
    nutrition.changeUi({ portionPreview: { ...preview, ...result } })
    app.renderInBackground()
  }

  private show(portionPreview: NutritionRecipePortionPreview | null): void {
    this.app.nutrition.changeUi({ portionPreview })
    this.app.render()
  }
}

function createPreview(
  recipeId: string,
  recipeVersionId: string,
  portionGrams: string,
): NutritionRecipePortionPreview {
  return { error: null, isLoading: false, portionGrams, recipeId, recipeVersionId, selection: null }
}

function readSelection(
  response: { selection: unknown } | null | undefined,
  recipeId: string,
  versionId: string,
): Pick<NutritionRecipePortionPreview, 'selection'> {
  const selection = response?.selection
  // Checks the answer against the requested ids too, so that a result for another version isn't
  // shown under this one.
  if (!isValidNutritionRecipePortionPreview(selection, recipeId, versionId)) {
    throw new Error('Сервер вернул некорректный расчёт порции.')
  }
  return { selection }
}
