import { MOBILE_NUTRITION_MAX_ITEMS_PER_MEAL, MOBILE_NUTRITION_MAX_MEALS } from '../../../types/nutrition'
import type {
  NutritionCoachDraft,
  NutritionCoachDraftItem,
  NutritionCoachDraftMeal,
} from '../../../types/nutrition-draft'
import { createNutritionDraftEntityId } from '../day/day-rules'
import { isNutritionServiceTime } from '../draft-text'
import { parseNutritionMealKind } from '../vocabulary'
import { withdrawOfMenu } from './draft-confirmations'
import { createEmptyNutritionCoachItem, toNutritionDraftItem } from './order-draft'
import { createZelmorNutritionMenuItem } from './zelmor-catalog'

/** The changed draft, or the words in which the change is refused. */
type Edit = NutritionCoachDraft | string

const UNREADABLE = 'Не удалось прочитать черновик рациона.'

export function addItem(draft: NutritionCoachDraft | null, mealId: string): Edit {
  if (!draft) return UNREADABLE
  const meal = draft.meals.find(({ id }) => id === mealId)
  if (!meal) return 'Приём пищи уже изменён. Повторите действие.'
  if (meal.items.length >= MOBILE_NUTRITION_MAX_ITEMS_PER_MEAL) {
    return `В одном приёме пищи можно добавить не более ${MOBILE_NUTRITION_MAX_ITEMS_PER_MEAL} блюд.`
  }
  return replaceItems(draft, mealId, [...meal.items, createEmptyNutritionCoachItem()])
}

/** Null: the page was out of date, and there is nothing to say. The only dish gives way when nothing is typed in it. */
export function addExample(
  draft: NutritionCoachDraft | null,
  mealId: string,
  exampleId: string,
): Edit | null {
  const meal = draft?.meals.find(({ id }) => id === mealId)
  if (!draft || !meal || !exampleId) return null
  if (meal.items.length >= MOBILE_NUTRITION_MAX_ITEMS_PER_MEAL) {
    return `В одном приёме пищи не более ${MOBILE_NUTRITION_MAX_ITEMS_PER_MEAL} блюд.`
  }
  const example = createZelmorNutritionMenuItem(exampleId, createNutritionDraftEntityId('item'))
  const others = meal.items.length === 1 && meal.items.every(isUntouched) ? [] : meal.items
  return replaceItems(draft, mealId, [...others, toNutritionDraftItem(example)])
}

function isUntouched(item: NutritionCoachDraftItem): boolean {
  const { allergens, name, note, portionGrams, recipeReference, recipeVersion } = item
  return ![allergens, name, note, portionGrams, recipeReference, recipeVersion].some(Boolean)
}

export function removeItem(draft: NutritionCoachDraft | null, mealId: string, itemId: string): Edit {
  const meal = draft?.meals.find(({ id }) => id === mealId)
  if (!draft || !meal) return 'Блюдо уже изменено. Повторите действие.'
  if (meal.items.length <= 1) return 'В приёме пищи должно остаться хотя бы одно блюдо.'
  return replaceItems(
    draft,
    mealId,
    meal.items.filter(({ id }) => id !== itemId),
  )
}

/** The texts of the controls for a new meal. */
type NewMeal = Record<'kind' | 'label' | 'serviceTime', string>

export function addMeal(draft: NutritionCoachDraft | null, typed: NewMeal): Edit {
  if (!draft) return UNREADABLE
  if (draft.meals.length >= MOBILE_NUTRITION_MAX_MEALS) {
    return `В одном рационе можно добавить не более ${MOBILE_NUTRITION_MAX_MEALS} приёмов пищи.`
  }
  const kind = parseNutritionMealKind(typed.kind)
  const label = typed.label.trim()
  if (!kind || !label || !isNutritionServiceTime(typed.serviceTime)) {
    return 'Для нового приёма пищи выберите тип, название и корректное время.'
  }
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

export function removeMeal(draft: NutritionCoachDraft | null, mealId: string): Edit {
  if (!draft) return UNREADABLE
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

function replaceMeals(draft: NutritionCoachDraft, meals: NutritionCoachDraftMeal[]): NutritionCoachDraft {
  return { ...withdrawOfMenu(draft, ['allergens', 'recipes']), meals }
}
