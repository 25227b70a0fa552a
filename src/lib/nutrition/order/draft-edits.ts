/*
 * Adds and removes dishes and meals in a draft without mutating it. The operations check the draft
 * and the size limits first, and refuse with a message for the user or, for some examples, with
 * null. Otherwise the new list passes through `replaceMeals`, for dishes by way of `replaceItems`,
 * which also clears confirmations of the menu. A caller has to tell a draft from a message by its
 * type before it uses the result.
 */
import { MOBILE_NUTRITION_MAX_ITEMS_PER_MEAL, MOBILE_NUTRITION_MAX_MEALS } from '../../../types/nutrition'
import type {
  NutritionCoachDraft,
  NutritionCoachDraftItem,
  NutritionCoachDraftMeal,
} from '../../../types/nutrition-draft'
import { createNutritionDraftEntityId } from '../day/day-rules'
import { isNutritionServiceTime } from '../draft-text'
import { parseNutritionMealKind } from '../vocabulary'
import { invalidateMenuConfirmations } from './draft-confirmations'
import { createEmptyNutritionCoachItem, toNutritionDraftItem } from './order-draft'
import { createZelmorNutritionMenuItem } from './zelmor-catalog'

/** The changed draft, or an error message for the user. */
type EditResult = NutritionCoachDraft | string

const UNREADABLE_DRAFT_ERROR = 'Не удалось прочитать черновик рациона.'

export function addItem(draft: NutritionCoachDraft | null, mealId: string): EditResult {
  if (!draft) return UNREADABLE_DRAFT_ERROR
  const meal = draft.meals.find(({ id }) => id === mealId)
  if (!meal) return 'Приём пищи уже изменён. Повторите действие.'
  if (meal.items.length >= MOBILE_NUTRITION_MAX_ITEMS_PER_MEAL) {
    return `В одном приёме пищи можно добавить не более ${MOBILE_NUTRITION_MAX_ITEMS_PER_MEAL} блюд.`
  }
  return replaceItems(draft, mealId, [...meal.items, createEmptyNutritionCoachItem()])
}

/**
 * Adds an example dish to a meal. If the meal contains only an empty dish, replaces it. Returns null if the
 * meal doesn't exist any more or no example is selected.
 */
export function addExample(
  draft: NutritionCoachDraft | null,
  mealId: string,
  exampleId: string,
): EditResult | null {
  const meal = draft?.meals.find(({ id }) => id === mealId)
  if (!draft || !meal || !exampleId) return null
  if (meal.items.length >= MOBILE_NUTRITION_MAX_ITEMS_PER_MEAL) {
    return `В одном приёме пищи не более ${MOBILE_NUTRITION_MAX_ITEMS_PER_MEAL} блюд.`
  }
  const example = createZelmorNutritionMenuItem(exampleId, createNutritionDraftEntityId('item'))
  // A single empty dish gives way to the example, so the meal still has one dish. Two empty dishes
  // both stay, and the example becomes the third.
  const others = meal.items.length === 1 && meal.items.every(isEmptyItem) ? [] : meal.items
  return replaceItems(draft, mealId, [...others, toNutritionDraftItem(example)])
}

/**
 * Treats a dish as empty if none of these fields has a value. A single space already counts as
 * text, so such a dish isn't replaced by an example.
 */
function isEmptyItem(item: NutritionCoachDraftItem): boolean {
  const { allergens, name, note, portionGrams, recipeReference, recipeVersion } = item
  return ![allergens, name, note, portionGrams, recipeReference, recipeVersion].some(Boolean)
}

/**
 * Keeps at least one dish in the meal. An unknown `itemId` removes nothing, but the menu's
 * confirmations are still cleared.
 */
export function removeItem(draft: NutritionCoachDraft | null, mealId: string, itemId: string): EditResult {
  const meal = draft?.meals.find(({ id }) => id === mealId)
  if (!draft || !meal) return 'Блюдо уже изменено. Повторите действие.'
  if (meal.items.length <= 1) return 'В приёме пищи должно остаться хотя бы одно блюдо.'
  return replaceItems(
    draft,
    mealId,
    meal.items.filter(({ id }) => id !== itemId),
  )
}

/** The texts in the fields for a new meal. */
type NewMeal = Record<'kind' | 'label' | 'serviceTime', string>

export function addMeal(draft: NutritionCoachDraft | null, typed: NewMeal): EditResult {
  if (!draft) return UNREADABLE_DRAFT_ERROR
  if (draft.meals.length >= MOBILE_NUTRITION_MAX_MEALS) {
    return `В одном рационе можно добавить не более ${MOBILE_NUTRITION_MAX_MEALS} приёмов пищи.`
  }
  const kind = parseNutritionMealKind(typed.kind)
  const label = typed.label.trim()
  // The label was trimmed above, so one that consists of spaces is refused. The time is stored
  // exactly as typed and therefore has to be valid already.
  if (!kind || !label || !isNutritionServiceTime(typed.serviceTime)) {
    return 'Для нового приёма пищи выберите тип, название и корректное время.'
  }
  // A meal starts with one empty dish, which `addExample` can replace and `removeItem` refuses to
  // remove.
  const meal: NutritionCoachDraftMeal = {
    id: createNutritionDraftEntityId('meal'),
    items: [createEmptyNutritionCoachItem()],
    kind,
    label,
    note: '',
    serviceTime: typed.serviceTime,
  }
  return replaceMeals(draft, [...draft.meals, meal])
}

export function removeMeal(draft: NutritionCoachDraft | null, mealId: string): EditResult {
  if (!draft) return UNREADABLE_DRAFT_ERROR
  if (draft.meals.length <= 1) return 'В рационе должен остаться хотя бы один приём пищи.'
  return replaceMeals(
    draft,
    draft.meals.filter(({ id }) => id !== mealId),
  )
}

function replaceItems(
  draft: NutritionCoachDraft,
  mealId: string,
  items: NutritionCoachDraftMeal['items'],
): NutritionCoachDraft {
  return replaceMeals(
    draft,
    draft.meals.map(meal => (meal.id === mealId ? { ...meal, items } : meal)),
  )
}

/**
 * The confirmation of the restrictions stays, and so do those of the single dishes, because only
 * the menu's allergens and recipes are named here. `meals` comes after the spread, so that it
 * overrides the old list.
 */
function replaceMeals(draft: NutritionCoachDraft, meals: NutritionCoachDraftMeal[]): NutritionCoachDraft {
  return { ...invalidateMenuConfirmations(draft, ['allergens', 'recipes']), meals }
}
