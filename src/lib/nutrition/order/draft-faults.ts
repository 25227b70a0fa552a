import {
  MOBILE_NUTRITION_MAX_ALLERGEN_LENGTH,
  MOBILE_NUTRITION_MAX_ALLERGENS_PER_ITEM,
  MOBILE_NUTRITION_MAX_ITEM_NAME_LENGTH,
  MOBILE_NUTRITION_MAX_ITEMS_PER_MEAL,
  MOBILE_NUTRITION_MAX_MEAL_LABEL_LENGTH,
  MOBILE_NUTRITION_MAX_MEALS,
  MOBILE_NUTRITION_MAX_RECIPE_REFERENCE_LENGTH,
  MOBILE_NUTRITION_MAX_RECIPE_VERSION_LENGTH,
  MOBILE_NUTRITION_MAX_RESTRICTION_NOTES,
  MOBILE_NUTRITION_MAX_TEXT_LENGTH,
} from '../../../types/nutrition'
import type {
  NutritionCoachDraft,
  NutritionCoachDraftItem,
  NutritionCoachDraftMeal,
} from '../../../types/nutrition-draft'
import { normalizeDateValue } from '../../dates'
import {
  isNutritionAllergenText,
  isNutritionNotesText,
  isNutritionServiceTime,
  isValidNutritionDraftIdentifier,
  parseNutritionPortion,
  splitNutritionDraftList,
} from '../draft-text'
import { hasNutritionRestrictionConflict } from '../safety/restriction-conflicts'
import { containsUnsafeNutritionText } from '../safety/unsafe-text'
import { isNutritionRestrictionList } from '../vocabulary'

/** What the coach has to put right first before a menu can be saved; null when nothing is wrong with it. */
export function validateNutritionCoachDraftForSave(draft: NutritionCoachDraft): string | null {
  return findFaultOfDraft(draft) ?? findFaultOfMeals(draft)
}

function findFaultOfDraft(draft: NutritionCoachDraft): string | null {
  const { athleteId, canteenId, meals, restrictionNotes, serviceDate, sourceOrderId } = draft
  if (draft.hasVersionConflict) {
    return 'Черновик основан на устаревшей версии. Сравните изменения и явно начните правку со свежей версии.'
  }
  const ids = [athleteId, canteenId, ...(sourceOrderId === null ? [] : [sourceOrderId])]
  if (!ids.every(isValidNutritionDraftIdentifier) || !normalizeDateValue(serviceDate)) {
    return 'Выберите спортсмена, столовую и корректную дату.'
  }
  if (!isNutritionRestrictionList(draft.kitchenRestrictionCodes)) {
    return 'Выбрано неподдерживаемое или повторяющееся ограничение для кухни. Проверьте список заново.'
  }
  if (!isNutritionNotesText(restrictionNotes)) {
    return `Личных заметок может быть не более ${MOBILE_NUTRITION_MAX_RESTRICTION_NOTES}, каждая — до ${MOBILE_NUTRITION_MAX_TEXT_LENGTH} символов.`
  }
  if (containsUnsafeNutritionText({ meals, restrictionNotes })) {
    return 'Текст содержит небезопасное ограничение воды, автоматическую сгонку веса или медицинское обещание.'
  }
  if (!isCountBetween(meals, MOBILE_NUTRITION_MAX_MEALS)) {
    return `Добавьте от 1 до ${MOBILE_NUTRITION_MAX_MEALS} приёмов пищи.`
  }
  return null
}

function findFaultOfMeals({ kitchenRestrictionCodes, meals }: NutritionCoachDraft): string | null {
  const mealIds = new Set<string>()
  const itemIds = new Set<string>()
  for (const meal of meals) {
    if (!isNewIdentifier(meal.id, mealIds)) {
      return 'У каждого приёма пищи должен быть уникальный корректный идентификатор.'
    }
    const fault = findFaultOfMeal(meal, kitchenRestrictionCodes)
    if (fault) return fault
    for (const item of meal.items) {
      if (!isNewIdentifier(item.id, itemIds)) {
        return 'У каждого блюда должен быть уникальный корректный идентификатор во всём рационе.'
      }
      const itemFault = findFaultOfItem(item, kitchenRestrictionCodes)
      if (itemFault) return itemFault
    }
  }
  return null
}

function findFaultOfMeal(meal: NutritionCoachDraftMeal, codes: readonly string[]): string | null {
  const isComplete =
    isFilledIn(meal.label, MOBILE_NUTRITION_MAX_MEAL_LABEL_LENGTH) &&
    isNutritionServiceTime(meal.serviceTime) &&
    meal.note.length <= MOBILE_NUTRITION_MAX_TEXT_LENGTH &&
    isCountBetween(meal.items, MOBILE_NUTRITION_MAX_ITEMS_PER_MEAL)
  if (!isComplete) return 'У каждого приёма пищи должны быть название, время и хотя бы одно блюдо.'
  if (hasNutritionRestrictionConflict(codes, meal.label)) {
    return 'Название приёма пищи конфликтует с выбранным ограничением для кухни. Исправьте название или ограничение.'
  }
  return null
}

function findFaultOfItem(item: NutritionCoachDraftItem, codes: readonly string[]): string | null {
  const { allergens, name, note, portionGrams, recipeReference, recipeVersion } = item
  if (
    !isFilledIn(name, MOBILE_NUTRITION_MAX_ITEM_NAME_LENGTH) ||
    parseNutritionPortion(portionGrams) === null
  ) {
    return 'Для каждого блюда укажите название и порцию от 1 до 5000 граммов.'
  }
  const hasSource =
    isFilledIn(recipeReference, MOBILE_NUTRITION_MAX_RECIPE_REFERENCE_LENGTH) &&
    isFilledIn(recipeVersion, MOBILE_NUTRITION_MAX_RECIPE_VERSION_LENGTH)
  if (!hasSource) return 'Для каждого блюда укажите источник и версию рецептуры.'
  if (note.length > MOBILE_NUTRITION_MAX_TEXT_LENGTH) {
    return `Примечание к блюду должно быть не длиннее ${MOBILE_NUTRITION_MAX_TEXT_LENGTH} символов.`
  }
  if (!isNutritionAllergenText(allergens)) {
    return `Для блюда можно указать не более ${MOBILE_NUTRITION_MAX_ALLERGENS_PER_ITEM} аллергенов, каждый — до ${MOBILE_NUTRITION_MAX_ALLERGEN_LENGTH} символов.`
  }
  if (hasNutritionRestrictionConflict(codes, name, splitNutritionDraftList(allergens, ','))) {
    return 'Блюдо конфликтует с выбранным ограничением для кухни. Исправьте блюдо или ограничение.'
  }
  return null
}

function isNewIdentifier(id: string, known: Set<string>): boolean {
  if (!isValidNutritionDraftIdentifier(id) || known.has(id)) return false
  known.add(id)
  return true
}

function isFilledIn(text: string, maximumLength: number): boolean {
  return text.trim() !== '' && text.length <= maximumLength
}

function isCountBetween(list: readonly unknown[], maximum: number): boolean {
  return list.length >= 1 && list.length <= maximum
}
