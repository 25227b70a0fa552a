/*
 * Renders dishes and meals as rows with a name, a portion and optional small lines. Coaches and
 * athletes see allergens and the note; the canteen sees the recipe source, allergens and kitchen
 * restrictions instead. Both ways end in renderDish, which skips the lines that have nothing to
 * say.
 */
import { html, type Markup } from '../../lib/markup'
import type { NutritionPreparationLine } from '../../lib/nutrition/day/preparation'
import {
  formatNutritionPortion,
  getNutritionKitchenRestrictionLabel,
  getNutritionMealTitle,
} from '../../lib/nutrition/formats'
import { IMPORTED_RECIPE } from '../../lib/nutrition/week/menu-table'
import type { NutritionMeal, NutritionMenuItem } from '../../types/nutrition'

/** Renders a dish for coaches and athletes. */
export function renderNutritionMenuItem({ allergens, name, note, portionGrams }: NutritionMenuItem): Markup {
  return renderDish(name, portionGrams, [allergens.length > 0 && `Аллергены: ${allergens.join(', ')}`, note])
}

/**
 * Makes only the restriction codes optional, so that dishes without them can be rendered too.
 */
type DishToCook = Omit<NutritionPreparationLine, 'kitchenRestrictionCodes'> &
  Partial<NutritionPreparationLine>

/**
 * Renders dishes for the canteen, without the coach's notes to the athlete. If all dishes have the same recipe
 * source, it is visible only one time, below them.
 */
export function renderDishesToCook(dishes: readonly DishToCook[]): Markup {
  // Each description needs the whole list, because the version is mentioned only if the list has
  // the same dish in another version.
  const sources = dishes.map(dish => describeRecipe(dish, dishes))
  const [source] = sources
  // An empty source counts as not shared, so one dish without a source makes every other dish show
  // its own. A single dish also keeps its source in its row.
  const isShared = dishes.length > 1 && sources.every(other => other && other === source)
  // A shared source stays in each row under the "visually-hidden" class, and the visible copy
  // below is hidden from screen readers, which would otherwise read it once more.
  return html`<ul class="rows">${dishes.map((dish, index) => renderDishToCook(dish, isShared, sources[index]))}</ul>
    ${isShared && html`<p class="muted" aria-hidden="true">${source}</p>`}`
}

function describeRecipe(
  { name, recipeReference, recipeVersion }: DishToCook,
  dishes: readonly DishToCook[],
): string {
  if (recipeReference === IMPORTED_RECIPE) return ''
  const hasOtherVersion = dishes.some(dish => name === dish.name && recipeVersion !== dish.recipeVersion)
  // Shows no source for a recipe of the catalog, because its name is that of the dish.
  const source = recipeReference.startsWith('catalog:') ? '' : recipeReference
  // Empty parts are dropped together with their separator. A reference "A" with version "2" gives
  // "A · 2" if the versions differ, and otherwise "A". A catalog recipe gives "2" or an empty
  // string.
  const recipe = [source, hasOtherVersion && recipeVersion].filter(Boolean).join(' · ')
  // Without any part the result stays empty, so the label never appears alone.
  return recipe && `Рецептура: ${recipe}`
}

function renderDishToCook(dish: DishToCook, isSourceShared: boolean, source = ''): Markup {
  const { allergens, kitchenRestrictionCodes = [], name, portionGrams } = dish
  const restrictions = kitchenRestrictionCodes.map(getNutritionKitchenRestrictionLabel).join('; ')
  return renderDish(name, portionGrams, [
    source && html`<span class="${isSourceShared && 'visually-hidden'}">${source}</span>`,
    allergens.length > 0 && `Аллергены: ${allergens.join(', ')}`,
    restrictions && html`<span class="chip is-warning">Ограничения: ${restrictions}</span>`,
  ])
}

/** Renders a meal without any buttons. */
export function renderNutritionMeal(meal: NutritionMeal, note: string | null = null): Markup {
  return html`<section class="meal stack">
    <header class="card-head has-label"><p class="kicker">${meal.serviceTime}</p><h4>${getNutritionMealTitle(meal)}</h4></header>
    <ul class="rows">${meal.items.map(item => renderNutritionMenuItem(item))}</ul>
    ${note && html`<p class="quote">${note}</p>`}
  </section>`
}

function renderDish(
  name: string,
  portionGrams: number,
  lines: readonly (Markup | string | false | null)[],
): Markup {
  // Callers pass false, null or an empty string for a line that doesn't apply, and no element is
  // created for it.
  return html`<li class="dish">
    <strong>${name}</strong> <span class="portion">${formatNutritionPortion(portionGrams)}</span>
    ${lines.map(line => line && html`<small>${line}</small>`)}
  </li>`
}
