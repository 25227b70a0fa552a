/*
 * Adjusts an open form to the draft that was just created from it, touching only the elements that
 * depend on the change. `updateDraftForm` first marks the form as changed, then chooses the dishes
 * to refresh, and `updateDishWarnings` rewrites each of them from its draft item and the recipe
 * catalog. The draft passed in must already contain the change.
 */
import { html, setMarkup } from '../../../lib/markup'
import { isNutritionDishIncomplete } from '../../../lib/nutrition/order/order-draft'
import type { NutritionCoachDraft, NutritionCoachDraftItem } from '../../../types/nutrition-draft'
import type { NutritionRecipeCatalog } from '../../../types/nutrition-recipe'
import type { MobileApp } from '../../app/mobile-app'
import { describeNutritionDishRecipe, renderNutritionDishWarnings } from './dish-editor.view'
import { describeNutritionRestrictions } from './order-editor.view'

/**
 * Updates everything that depends on the changed field without a render: the send button, the list of
 * restrictions, and the warnings of the dishes.
 */
export function updateDraftForm(
  { nutrition, root }: MobileApp,
  form: HTMLElement,
  draft: NutritionCoachDraft,
  changed: Element,
): void {
  for (const button of root.querySelectorAll<HTMLButtonElement>('[data-nutrition-send]')) {
    // For a new menu `sourceOrderId` is null and equals no attribute, so no button is disabled.
    if (button.dataset['nutritionSend'] !== draft.sourceOrderId) continue
    button.disabled = true
    // Keeps the button disabled when a running operation ends, which enables all buttons with this attribute.
    button.removeAttribute('data-locked-while-busy')
  }
  const note = form.querySelector<HTMLElement>('[data-nutrition-dirty-note]')
  if (note) note.hidden = false
  // The forms of a week share the save bar of the week, so the search starts at the week if there
  // is one.
  const saveBars = (form.closest('[data-nutrition-week]') ?? form).querySelectorAll('.save-bar')
  for (const bar of saveBars) bar.classList.remove('is-unchanged')
  const restrictions = form.querySelector('[data-nutrition-chosen-restrictions]')
  if (restrictions) restrictions.textContent = describeNutritionRestrictions(draft.kitchenRestrictionCodes)

  const dish = changed.closest<HTMLElement>('[data-nutrition-draft-item]')
  const isAboutAll = changed.matches('[data-nutrition-kitchen-restriction]')
  // A changed restriction can affect every dish, any other field only its own. When
  // `renderMealInPlace` passes the form itself, `dish` is null and the loop skips it.
  const dishes = isAboutAll ? form.querySelectorAll<HTMLElement>('[data-nutrition-draft-item]') : [dish]
  const catalog = nutrition.nutritionUi.catalogs.get(draft.canteenId)?.catalog
  const items = draft.meals.flatMap(meal => meal.items)
  for (const element of dishes) {
    const item = items.find(({ id }) => id === element?.dataset['nutritionItemId'])
    if (element && item) updateDishWarnings(element, item, draft.kitchenRestrictionCodes, catalog)
  }
}

function updateDishWarnings(
  element: HTMLElement,
  item: NutritionCoachDraftItem,
  codes: readonly string[],
  catalog: NutritionRecipeCatalog | undefined,
): void {
  const warnings = renderNutritionDishWarnings(item, codes, catalog)
  const note = element.querySelector<HTMLElement>('[data-nutrition-item-warnings]')
  // Without warnings, a hidden note is left alone, while a visible one is emptied and hidden.
  if (note && (warnings.length > 0 || !note.hidden)) {
    setMarkup(note, html`${warnings}`)
    note.hidden = warnings.length === 0
  }
  const recipe = element.querySelector('[data-nutrition-item-recipe]')
  if (recipe) recipe.textContent = describeNutritionDishRecipe(item, catalog)
  const details = element.querySelector<HTMLDetailsElement>('[data-nutrition-item-details]')
  // Only opens the section and never closes it, so it doesn't collapse while the coach is typing
  // the last missing value.
  if (details && isNutritionDishIncomplete(item)) details.open = true
}
