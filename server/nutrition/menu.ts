/*
 * Reads menus from requests in two ways: strictly for an order, and leniently for a template. Both
 * start in `readMeals`, which finds the list of meals and limits its length, and then map each
 * meal and its dishes to new objects. Only the fields named here are copied, so anything else in a
 * request is dropped.
 */
import { NUTRITION_MEAL_KIND_LABELS } from '../../src/lib/nutrition/vocabulary'
import type {
  NutritionMeal,
  NutritionMealKind,
  NutritionMenuItem,
  NutritionOrderVersion,
} from '../../src/types/nutrition'
import {
  MOBILE_NUTRITION_MAX_ITEM_NAME_LENGTH,
  MOBILE_NUTRITION_MAX_ITEMS_PER_MEAL,
  MOBILE_NUTRITION_MAX_MEAL_LABEL_LENGTH,
  MOBILE_NUTRITION_MAX_MEALS,
  MOBILE_NUTRITION_MAX_RECIPE_REFERENCE_LENGTH,
  MOBILE_NUTRITION_MAX_RECIPE_VERSION_LENGTH,
} from '../../src/types/nutrition'
import { Refusal } from '../http-error'
import type { Input } from '../input'

/**
 * The keys of the label table are the kinds that a request may name, so a kind added there is
 * accepted here too.
 */
const MEAL_KINDS = Object.keys(NUTRITION_MEAL_KIND_LABELS) as NutritionMealKind[]

/**
 * Reads the menu of an order and throws a 400 if a field is missing. Doesn't check whether the dishes suit
 * the athlete.
 */
export function readMenu(input: Input): NutritionOrderVersion['menu'] {
  return { meals: readMeals(input).map(readMeal) }
}

/**
 * Reads the menu of a template. Accepts empty fields, and removes notes and confirmations, which belong to a
 * single athlete.
 */
export function readTemplateMenu(input: Input): NutritionOrderVersion['menu'] {
  return { meals: readMeals(input).map(readTemplateMeal) }
}

function readMeals(input: Input): Input[] {
  const menu = input.inputOrNull('menu')
  if (!menu) throw new Refusal(400, 'menu is required')
  return readList(menu, 'meals', MOBILE_NUTRITION_MAX_MEALS)
}

/**
 * Refuses a list that is too long instead of cutting it, so that no entry gets lost unnoticed. A
 * list of exactly `maxLength` entries passes.
 */
function readList(input: Input, name: string, maxLength: number): Input[] {
  const list = input.inputList(name)
  if (list.length > maxLength) throw new Refusal(400, `${name} must be at most ${maxLength} long`)
  return list
}

function readTemplateMeal(meal: Input): NutritionMeal {
  // Even a template needs an ID and a known kind for each meal. The label and the time may be
  // empty but have a maximum length.
  return {
    id: meal.text('id'),
    kind: meal.oneOf('kind', MEAL_KINDS),
    label: meal.optionalText('label', MOBILE_NUTRITION_MAX_MEAL_LABEL_LENGTH),
    serviceTime: meal.optionalText('serviceTime', 5),
    note: null,
    items: readList(meal, 'items', MOBILE_NUTRITION_MAX_ITEMS_PER_MEAL).map(readTemplateDish),
  }
}

function readTemplateDish(dish: Input): NutritionMenuItem {
  const catalogRecipeVersionId = dish.optionalText('catalogRecipeVersionId')
  // A portion of 0 means that none has been chosen yet; `readDish` accepts 1 gram or more. The
  // confirmations are false whatever the request says, because a coach has to give them anew for
  // each athlete.
  return {
    id: dish.text('id'),
    name: dish.optionalText('name', MOBILE_NUTRITION_MAX_ITEM_NAME_LENGTH),
    portionGrams: dish.numberOrNull('portionGrams', 0, 5000) ?? 0,
    allergens: dish.textList('allergens'),
    allergensConfirmed: false,
    recipeConfirmed: false,
    recipeReference: dish.optionalText('recipeReference', MOBILE_NUTRITION_MAX_RECIPE_REFERENCE_LENGTH),
    recipeVersion: dish.optionalText('recipeVersion', MOBILE_NUTRITION_MAX_RECIPE_VERSION_LENGTH),
    note: null,
    ...(catalogRecipeVersionId && { catalogRecipeVersionId }),
  }
}

function readMeal(meal: Input): NutritionMeal {
  return {
    id: meal.text('id'),
    kind: meal.oneOf('kind', MEAL_KINDS),
    label: meal.text('label'),
    serviceTime: meal.text('serviceTime'),
    note: meal.optionalText('note') || null,
    items: meal.inputList('items').map(readDish),
  }
}

function readDish(dish: Input): NutritionMenuItem {
  // An empty ID leaves the property out. `withCatalogRecipes` then treats the dish as one written
  // by hand and keeps its name and allergens.
  const catalogRecipeVersionId = dish.optionalText('catalogRecipeVersionId')
  return {
    id: dish.text('id'),
    name: dish.text('name'),
    portionGrams: dish.number('portionGrams', 1, 5000),
    allergens: dish.textList('allergens'),
    allergensConfirmed: dish.boolean('allergensConfirmed'),
    recipeConfirmed: dish.boolean('recipeConfirmed'),
    recipeReference: dish.text('recipeReference'),
    recipeVersion: dish.text('recipeVersion'),
    note: dish.optionalText('note') || null,
    ...(catalogRecipeVersionId && { catalogRecipeVersionId }),
  }
}
