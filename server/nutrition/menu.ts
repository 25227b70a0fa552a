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
import type { Input } from '../input'
import { Refusal } from '../refusal'

const MEAL_KINDS = Object.keys(NUTRITION_MEAL_KIND_LABELS) as NutritionMealKind[]

/** A menu as someone sent it; whether it may be cooked is another question. */
export function readMenu(input: Input): NutritionOrderVersion['menu'] {
  return { meals: readMeals(input).map(readMeal) }
}

/** A menu to start from: what is not filled in yet stays empty, and nothing in it is confirmed or personal. */
export function readTemplateMenu(input: Input): NutritionOrderVersion['menu'] {
  return { meals: readMeals(input).map(readTemplateMeal) }
}

function readMeals(input: Input): Input[] {
  const menu = input.inputOrNull('menu')
  if (!menu) throw new Refusal(400, 'menu is required')
  return readList(menu, 'meals', MOBILE_NUTRITION_MAX_MEALS)
}

function readList(input: Input, name: string, longest: number): Input[] {
  const list = input.inputs(name)
  if (list.length > longest) throw new Refusal(400, `${name} must be at most ${longest} long`)
  return list
}

function readTemplateMeal(meal: Input): NutritionMeal {
  return {
    id: meal.text('id'),
    kind: meal.oneOf('kind', MEAL_KINDS),
    label: meal.note('label', MOBILE_NUTRITION_MAX_MEAL_LABEL_LENGTH),
    serviceTime: meal.note('serviceTime', 5),
    note: null,
    items: readList(meal, 'items', MOBILE_NUTRITION_MAX_ITEMS_PER_MEAL).map(readTemplateDish),
  }
}

function readTemplateDish(dish: Input): NutritionMenuItem {
  const catalogRecipeVersionId = dish.note('catalogRecipeVersionId')
  return {
    id: dish.text('id'),
    name: dish.note('name', MOBILE_NUTRITION_MAX_ITEM_NAME_LENGTH),
    portionGrams: dish.numberOrNull('portionGrams', 0, 5000) ?? 0,
    allergens: dish.texts('allergens'),
    allergensConfirmed: false,
    recipeConfirmed: false,
    recipeReference: dish.note('recipeReference', MOBILE_NUTRITION_MAX_RECIPE_REFERENCE_LENGTH),
    recipeVersion: dish.note('recipeVersion', MOBILE_NUTRITION_MAX_RECIPE_VERSION_LENGTH),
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
    note: meal.note('note') || null,
    items: meal.inputs('items').map(readDish),
  }
}

function readDish(dish: Input): NutritionMenuItem {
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
