import { setMarkup } from '../../../lib/markup'
import { updateConfirmationCheckboxes } from '../../../lib/nutrition/order/draft-confirmations'
import type { NutritionCoachDraft } from '../../../types/nutrition-draft'
import type { MobileApp } from '../../app/mobile-app'
import { captureElementStates, restoreElementStates } from '../../common/element-state'
import { bindCatalogChoiceHooks } from './catalog-choice.hooks'
import { renderNutritionCoachMealFields } from './meal-editor.view'
import { bindOrderHooks } from './orders.hooks'
import { updateDraftForm } from './update-draft-form'

/**
 * Renders only one meal of the form, because a slow phone needs more than a second to render a large menu.
 * Returns false if the meal is not on the screen.
 */
export function renderMealInPlace(
  app: MobileApp,
  form: HTMLElement,
  draft: NutritionCoachDraft,
  mealId: string,
): boolean {
  const { canteenId, kitchenRestrictionCodes: codes, meals } = draft
  const meal = meals.find(({ id }) => id === mealId)
  const places = [...form.querySelectorAll<HTMLElement>('[data-nutrition-draft-meal]')]
  const mealElement = places.find(({ dataset }) => dataset['nutritionMealId'] === mealId)
  if (!meal || !mealElement || !app.root.contains(form)) return false

  const { nutritionUi } = app.nutrition
  const elementStates = captureElementStates(mealElement)
  setMarkup(
    mealElement,
    renderNutritionCoachMealFields(meal, meals.length > 1, canteenId, nutritionUi, codes),
  )
  bindOrderHooks(app, mealElement)
  bindCatalogChoiceHooks(app, mealElement)
  restoreElementStates(mealElement, elementStates)
  updateConfirmationCheckboxes(form, draft)
  updateDraftForm(app, form, draft, form)
  return true
}
