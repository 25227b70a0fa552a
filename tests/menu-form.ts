/*
 * Turns a menu draft into a form element that isn't attached to any page. The draft's own fields
 * go into attributes of the form tag, each meal becomes a section, and one helper renders the
 * dishes inside it. Another helper decides the state of the checkboxes. Everything is composed as
 * markup first and becomes DOM nodes in one last step.
 */
import { html, type Markup, toFragment } from '../src/lib/markup'
import type { NutritionCoachDraft, NutritionCoachDraftItem } from '../src/types/nutrition-draft'

/** Renders the controls of a coach's menu draft with their data attributes, but without labels. */
export function drawMenuForm(draft: NutritionCoachDraft): HTMLElement {
  // Only the two listed restriction codes get a checkbox: with `soy_free` and `gluten_free` in the
  // draft, `soy_free` is checked and `gluten_free` has no control. An option without a `value`
  // attribute uses its text as value, so the canteen select starts at the draft's canteen. The
  // inputs for a new meal are fixed and don't depend on the draft; the label has spaces around it.
  const markup = html`<form data-nutrition-draft-form="${draft.key}" data-nutrition-athlete-id="${draft.athleteId}"
    data-nutrition-canteen-id="${draft.canteenId}" data-nutrition-service-date="${draft.serviceDate}"
    data-nutrition-source-order-id="${draft.sourceOrderId}" data-nutrition-expected-version="${draft.baseVersion}"
    data-nutrition-version-conflict="${String(draft.hasVersionConflict)}">
    <select data-nutrition-canteen-select><option>${draft.canteenId}</option><option>another</option></select>
    ${['fish_free', 'soy_free'].map(
      code =>
        html`<input type="checkbox" data-nutrition-kitchen-restriction="${code}" ${renderChecked(draft.kitchenRestrictionCodes.includes(code))}>`,
    )}
    <textarea data-nutrition-restrictions>${draft.restrictionNotes}</textarea>
    ${draft.meals.map(
      ({ id, items, kind, label, note, serviceTime }) =>
        html`<section data-nutrition-draft-meal data-nutrition-meal-id="${id}" data-nutrition-meal-kind="${kind}">
          <input data-nutrition-meal-field="label" value="${label}">
          <input data-nutrition-meal-field="serviceTime" value="${serviceTime}">
          <input data-nutrition-meal-field="note" value="${note}">
          ${items.map(renderDish)}
        </section>`,
    )}
    <input data-nutrition-new-meal-kind value="custom">
    <input data-nutrition-new-meal-label value=" После тренировки ">
    <input data-nutrition-new-meal-time value="07:30">
    <input type="checkbox" data-nutrition-confirmation="restrictions" ${renderChecked(draft.restrictionsConfirmed)}>
    <input type="checkbox" data-nutrition-confirmation="recipes" ${renderChecked(draft.recipesConfirmed)}>
    <input type="checkbox" data-nutrition-confirmation="allergens" ${renderChecked(draft.allergensConfirmed)}>
  </form>`
  // The form must stay the first root element of the markup, because the cast would accept any
  // other element, or `null`, without a type error.
  return toFragment(markup).firstElementChild as HTMLElement
}

/**
 * With a recipe version, the select gets a second, selected option; without one, only the empty
 * option is there.
 */
function renderDish(item: NutritionCoachDraftItem): Markup {
  const { catalogRecipeVersionId } = item
  // Each name is both the attribute value and the key read from the item. `as const` keeps the
  // literal types that `item[field]` needs.
  const fields = ['name', 'portionGrams', 'recipeReference', 'recipeVersion', 'allergens', 'note'] as const
  return html`<div data-nutrition-draft-item data-nutrition-item-id="${item.id}">
    <select data-nutrition-catalog-recipe>
      <option value=""></option>
      ${catalogRecipeVersionId && html`<option selected>${catalogRecipeVersionId}</option>`}
    </select>
    ${fields.map(field => html`<input data-nutrition-item-field="${field}" value="${item[field]}">`)}
    <input type="checkbox" data-nutrition-item-field="recipeConfirmed" ${renderChecked(item.recipeConfirmed)}>
    <input type="checkbox" data-nutrition-item-field="allergensConfirmed" ${renderChecked(item.allergensConfirmed)}>
  </div>`
}

/**
 * The mere presence of `checked` ticks a box, whatever its value, so the unchecked case must not
 * produce that word.
 */
function renderChecked(isChecked: boolean): Markup | false {
  return isChecked && html`checked`
}
