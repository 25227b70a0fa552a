import { html, type Markup } from '../../lib/markup'
import { formatNutritionPortion, getNutritionMealTitle } from '../../lib/nutrition/formats'
import type { NutritionMeal, NutritionMenuItem } from '../../types/nutrition'

/** A dish as a coach and an athlete see it; `details` are further lines below its name. */
export function renderNutritionMenuItem(item: NutritionMenuItem, details: readonly string[] = []): Markup {
  const { allergens, name, note, portionGrams } = item
  return renderDish(name, portionGrams, [
    ...details,
    allergens.length > 0 && `Аллергены: ${allergens.join(', ')}`,
    note,
  ])
}

/** A meal to read, with nothing in it to mark or to choose. */
export function renderNutritionMeal(meal: NutritionMeal, note: string | null = null): Markup {
  return html`<section class="meal stack">
    <header class="card-head"><p class="kicker">${meal.serviceTime}</p><h4>${getNutritionMealTitle(meal)}</h4></header>
    <ul class="rows">${meal.items.map(item => renderNutritionMenuItem(item))}</ul>
    ${note && html`<p class="quote">${note}</p>`}
  </section>`
}

export function renderDish(
  name: string,
  portionGrams: number,
  lines: readonly (string | false | null)[],
): Markup {
  return html`<li class="dish">
    <strong>${name}</strong> <span class="portion">${formatNutritionPortion(portionGrams)}</span>
    ${lines.map(line => line && html`<small>${line}</small>`)}
  </li>`
}
