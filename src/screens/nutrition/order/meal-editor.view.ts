/*
 * Builds the part of the menu form in which a coach edits one meal. An outer section identifies
 * the meal, and its content holds the meal's own fields, one editor for each dish and a picker for
 * example dishes. Nothing is stored or bound to events here: the data attributes let other code
 * find the fields, read the input back into the draft and attach the actions. Renaming one
 * therefore breaks code outside this file.
 */
import { html, type Markup } from '../../../lib/markup'
import { getNutritionMealKindLabel } from '../../../lib/nutrition/formats'
import { ZELMOR_TREVOSSA_DISH_EXAMPLES } from '../../../lib/nutrition/order/zelmor-catalog'
import { formatCount } from '../../../lib/text'
import {
  MOBILE_NUTRITION_MAX_MEAL_LABEL_LENGTH,
  MOBILE_NUTRITION_MAX_TEXT_LENGTH,
} from '../../../types/nutrition'
import type { NutritionCoachDraftMeal } from '../../../types/nutrition-draft'
import type { NutritionUiState } from '../nutrition-ui'
import { renderNutritionCoachItemEditor } from './dish-editor.view'

/**
 * `canRemoveMeal` is false for the only meal of a menu, which has to stay. The canteen, its
 * catalogs and the restriction codes are just passed on to the dish editors.
 */
export function renderNutritionCoachMealEditor(
  meal: NutritionCoachDraftMeal,
  canRemoveMeal: boolean,
  canteenId: string,
  nutritionUi: Pick<NutritionUiState, 'catalogs'>,
  kitchenRestrictionCodes: readonly string[] = [],
): Markup {
  const content = renderNutritionCoachMealFields(
    meal,
    canRemoveMeal,
    canteenId,
    nutritionUi,
    kitchenRestrictionCodes,
  )
  // No input in the content holds the kind of the meal, so the section carries it next to the id.
  // A redraw finds the section by that id and replaces only its children.
  return html`<section class="meal stack" data-nutrition-draft-meal data-nutrition-meal-id="${meal.id}" data-nutrition-meal-kind="${meal.kind}">${content}</section>`
}

/** Renders the content of a meal. It is rendered separately when a dish is added or removed. */
export function renderNutritionCoachMealFields(
  { id, items, kind, label, note, serviceTime }: NutritionCoachDraftMeal,
  canRemoveMeal: boolean,
  canteenId: string,
  nutritionUi: Pick<NutritionUiState, 'catalogs'>,
  kitchenRestrictionCodes: readonly string[],
): Markup {
  // A dish can be removed only while the meal has more than one, so adding or removing a dish can
  // change the buttons of the others, and the whole content is rendered. The `data-keep` values
  // include the meal's id to stay distinct between the meals of one form.
  return html`<header class="card-head">
      <h4>${getNutritionMealKindLabel(kind)} <small class="muted">${formatCount(items.length, 'блюдо', 'блюда', 'блюд')}</small></h4>
      <button class="text-action" type="button" data-nutrition-remove-meal="${id}" ${!canRemoveMeal && 'disabled'}><small>Удалить приём</small></button>
    </header>
    <div class="fields has-figure">
      <label>Название<input data-nutrition-meal-field="label" value="${label}" maxlength="${MOBILE_NUTRITION_MAX_MEAL_LABEL_LENGTH}" required></label>
      <label>Время выдачи<input type="time" data-nutrition-meal-field="serviceTime" value="${serviceTime}" required></label>
    </div>
    ${items.map(item => renderNutritionCoachItemEditor(item, id, items.length > 1, canteenId, nutritionUi, kitchenRestrictionCodes))}
    <button class="secondary-action" type="button" data-keep="new dish for ${id}" data-nutrition-add-item="${id}">Добавить блюдо</button>
    ${renderExamplePicker(id)}
    <label>Примечание к приёму пищи — столовая не видит<input data-nutrition-meal-field="note" value="${note}" maxlength="${MOBILE_NUTRITION_MAX_TEXT_LENGTH}"></label>`
}

/**
 * Both the picker and its list have a `data-keep` value, so that they can be restored after a
 * render. The list has no empty option, so the browser preselects the first example.
 */
function renderExamplePicker(mealId: string): Markup {
  return html`<details data-nutrition-zelmor-picker data-keep="examples for ${mealId}">
    <summary>Добавить пример Zelmor · требует сверки</summary>
    <div class="stack">
      <p class="muted">Ресторанная порция не является персональной рекомендацией. Состав и аллергены нужно проверить.</p>
      <select aria-label="Предварительное блюдо Zelmor" data-keep="example for ${mealId}">${ZELMOR_TREVOSSA_DISH_EXAMPLES.map(
        ({ id, name, portionGrams }) => html`<option value="${id}">${name} · ${portionGrams} г</option>`,
      )}</select>
      <button class="secondary-action" type="button" data-keep="new example for ${mealId}" data-nutrition-zelmor-add="${mealId}">Добавить как непроверенное</button>
    </div>
  </details>`
}
