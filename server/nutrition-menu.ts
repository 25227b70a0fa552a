/*
 * Turns the menu in a request into typed meals and dishes, from the outside in: `readMenu` hands
 * each meal to `readMeal`, which hands each dish to `readDish`. A request without a menu is
 * refused with a 400.
 */
import { NUTRITION_MEAL_KIND_LABELS } from '../src/lib/nutrition/vocabulary'
import type {
  NutritionMeal,
  NutritionMealKind,
  NutritionMenuItem,
  NutritionOrderVersion,
} from '../src/types/nutrition'
import type { Input } from './input'
import { Refusal } from './refusal'

/**
 * The label table also defines which kinds a request may name.
 */
const MEAL_KINDS = Object.keys(NUTRITION_MEAL_KIND_LABELS) as NutritionMealKind[]

/** A menu as someone sent it; whether it may be cooked is another question. */
export function readMenu(input: Input): NutritionOrderVersion['menu'] {
  const menu = input.inputOrNull('menu')
  if (!menu) throw new Refusal(400, 'menu is required')
  return { meals: menu.inputs('meals').map(readMeal) }
}

function readMeal(meal: Input): NutritionMeal {
  return {
    id: meal.text('id'),
    kind: meal.oneOf('kind', MEAL_KINDS),
    label: meal.text('label'),
    serviceTime: meal.text('serviceTime'),
    note: meal.note('note') || null,
    items: meal.inputs('items').map(readDish),
  }
}

function readDish(dish: Input): NutritionMenuItem {
  // If this is empty, the spread below adds nothing, and the dish has no such property at all
  // instead of an empty one.
  const catalogRecipeVersionId = dish.note('catalogRecipeVersionId')
  return {
    id: dish.text('id'),
    name: dish.text('name'),
    portionGrams: dish.number('portionGrams', 1, 5000),
    allergens: dish.texts('allergens'),
    allergensConfirmed: dish.flag('allergensConfirmed'),
    recipeConfirmed: dish.flag('recipeConfirmed'),
    recipeReference: dish.text('recipeReference'),
    recipeVersion: dish.text('recipeVersion'),
    note: dish.note('note') || null,
    ...(catalogRecipeVersionId && { catalogRecipeVersionId }),
  }
}
