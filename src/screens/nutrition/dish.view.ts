import { html, type Markup } from '../../lib/markup'
import type { NutritionPreparationLine } from '../../lib/nutrition/day/preparation'
import {
  formatNutritionPortion,
  getNutritionKitchenRestrictionLabel,
  getNutritionMealTitle,
} from '../../lib/nutrition/formats'
import { IMPORTED_RECIPE } from '../../lib/nutrition/week/menu-table'
import type { NutritionMeal, NutritionMenuItem } from '../../types/nutrition'

/** A dish as a coach and an athlete see it. */
export function renderNutritionMenuItem({ allergens, name, note, portionGrams }: NutritionMenuItem): Markup {
  return renderDish(name, portionGrams, [allergens.length > 0 && `Аллергены: ${allergens.join(', ')}`, note])
}

type DishToCook = Omit<NutritionPreparationLine, 'kitchenRestrictionCodes'> &
  Partial<NutritionPreparationLine>

/** Dishes or batches as the kitchen sees them. What a coach writes to the athlete has no place here. */
export function renderDishesToCook(dishes: readonly DishToCook[]): Markup[] {
  return dishes.map(dish => {
    const isTwice = dishes.some(
      ({ name, recipeVersion }) => name === dish.name && recipeVersion !== dish.recipeVersion,
    )
    return renderDishToCook(dish, isTwice)
  })
}

function renderDishToCook(dish: DishToCook, isTwice: boolean): Markup {
  const { allergens, kitchenRestrictionCodes = [], name, portionGrams, recipeReference, recipeVersion } = dish
  const restrictions = kitchenRestrictionCodes.map(getNutritionKitchenRestrictionLabel).join('; ')
  // A recipe of the catalog is called as its dish, and a table has none to cook from.
  const source = recipeReference.startsWith('catalog:') ? '' : recipeReference
  const names = recipeReference === IMPORTED_RECIPE ? [] : [source, isTwice && recipeVersion]
  const recipe = names.filter(Boolean).join(' · ')
  return renderDish(name, portionGrams, [
    recipe && `Рецептура: ${recipe}`,
    allergens.length > 0 && `Аллергены: ${allergens.join(', ')}`,
    restrictions && html`<span class="chip is-warning">Ограничения: ${restrictions}</span>`,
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

function renderDish(
  name: string,
  portionGrams: number,
  lines: readonly (Markup | string | false | null)[],
): Markup {
  return html`<li class="dish">
    <strong>${name}</strong> <span class="portion">${formatNutritionPortion(portionGrams)}</span>
    ${lines.map(line => line && html`<small>${line}</small>`)}
  </li>`
}
