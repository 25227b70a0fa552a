import { replaceQuietly } from '../../../lib/forms'
import { setMarkup } from '../../../lib/markup'
import { showNutritionConfirmations } from '../../../lib/nutrition/draft-confirmations'
import type { NutritionCoachDraft } from '../../../types/nutrition-draft'
import type { MobileApp } from '../../app/mobile-app'
import { rememberParts, restoreParts } from '../../common/kept-parts'
import { bindCatalogChoiceHooks } from './catalog-choice.hooks'
import { showNutritionDraftChange } from './draft-form-marks'
import { renderNutritionCoachMealEditor } from './meal-editor.view'
import { bindOrderHooks } from './orders.hooks'

/**
 * Draws one meal of a menu anew and leaves the rest of the page as it is: a slow phone needs more than a second for
 * the whole of a large menu. False when the meal is not on the page.
 */
export function redrawNutritionMeal(
  app: MobileApp,
  form: HTMLElement,
  draft: NutritionCoachDraft,
  mealId: string,
): boolean {
  const { canteenId, kitchenRestrictionCodes: codes, meals } = draft
  const meal = meals.find(({ id }) => id === mealId)
  const shown = [...form.querySelectorAll<HTMLElement>('[data-nutrition-draft-meal]')]
  const former = shown.find(({ dataset }) => dataset['nutritionMealId'] === mealId)
  if (!meal || !former || !app.root.contains(form)) return false

  const { nutritionRecipeUi } = app.nutrition
  const fresh = document.createElement('div')
  const markup = renderNutritionCoachMealEditor(meal, meals.length > 1, canteenId, nutritionRecipeUi, codes)
  setMarkup(fresh, markup)
  bindOrderHooks(app, fresh)
  bindCatalogChoiceHooks(app, fresh)
  const kept = rememberParts(former)
  // Another element in its place would have the browser lay out the whole page again.
  replaceQuietly(form, () => former.replaceChildren(...(fresh.firstElementChild?.childNodes ?? [])))
  restoreParts(form, kept)
  showNutritionConfirmations(form, draft)
  showNutritionDraftChange(app.root, form, draft, form)
  return true
}
