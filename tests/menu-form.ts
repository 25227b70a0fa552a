import { html, type Markup, toFragment } from '../src/lib/markup'
import type { NutritionCoachDraft, NutritionCoachDraftItem } from '../src/types/nutrition-draft'

/** The bare controls of a coach's menu, as the page holds them. */
export function drawMenuForm(draft: NutritionCoachDraft): HTMLElement {
  const markup = html`<form data-nutrition-draft-form="${draft.key}" data-nutrition-athlete-id="${draft.athleteId}"
    data-nutrition-canteen-id="${draft.canteenId}" data-nutrition-service-date="${draft.serviceDate}"
    data-nutrition-source-order-id="${draft.sourceOrderId}" data-nutrition-expected-version="${draft.baseVersion}"
    data-nutrition-version-conflict="${String(draft.hasVersionConflict)}">
    <select data-nutrition-canteen-select><option>${draft.canteenId}</option><option>another</option></select>
    ${['fish_free', 'soy_free'].map(
      code =>
        html`<input type="checkbox" data-nutrition-kitchen-restriction="${code}" ${ticked(draft.kitchenRestrictionCodes.includes(code))}>`,
    )}
    <textarea data-nutrition-restrictions>${draft.restrictionNotes}</textarea>
    ${draft.meals.map(
      ({ id, items, kind, label, note, serviceTime }) =>
        html`<section data-nutrition-draft-meal data-nutrition-meal-id="${id}" data-nutrition-meal-kind="${kind}">
          <input data-nutrition-meal-field="label" value="${label}">
          <input data-nutrition-meal-field="serviceTime" value="${serviceTime}">
          <input data-nutrition-meal-field="note" value="${note}">
          ${items.map(drawDish)}
        </section>`,
    )}
    <input data-nutrition-new-meal-kind value="custom">
    <input data-nutrition-new-meal-label value=" После тренировки ">
    <input data-nutrition-new-meal-time value="07:30">
    <input type="checkbox" data-nutrition-confirmation="restrictions" ${ticked(draft.restrictionsConfirmed)}>
    <input type="checkbox" data-nutrition-confirmation="recipes" ${ticked(draft.recipesConfirmed)}>
    <input type="checkbox" data-nutrition-confirmation="allergens" ${ticked(draft.allergensConfirmed)}>
  </form>`
  return toFragment(markup).firstElementChild as HTMLElement
}

function drawDish(item: NutritionCoachDraftItem): Markup {
  const { catalogRecipeVersionId } = item
  const fields = ['name', 'portionGrams', 'recipeReference', 'recipeVersion', 'allergens', 'note'] as const
  return html`<div data-nutrition-draft-item data-nutrition-item-id="${item.id}">
    <select data-nutrition-catalog-recipe>
      <option value=""></option>
      ${catalogRecipeVersionId && html`<option selected>${catalogRecipeVersionId}</option>`}
    </select>
    ${fields.map(field => html`<input data-nutrition-item-field="${field}" value="${item[field]}">`)}
    <input type="checkbox" data-nutrition-item-field="recipeConfirmed" ${ticked(item.recipeConfirmed)}>
    <input type="checkbox" data-nutrition-item-field="allergensConfirmed" ${ticked(item.allergensConfirmed)}>
  </div>`
}

function ticked(isTicked: boolean): Markup | false {
  return isTicked && html`checked`
}
