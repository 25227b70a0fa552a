/*
 * Checks a coach's menu before it is saved and reports the first problem as a message for the
 * user, with the form field to go to where one can be named. Checks of the whole draft run first,
 * and the meals are walked only when those pass. In the walk each meal is checked before its own
 * dishes, and the checks of a single meal or dish return just a field and a text, to which the
 * walk adds the IDs. The sets of IDs already seen live for one walk only, so calls don't affect
 * each other.
 */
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

/** A field of a menu by the name that it has on the page; without a dish that of a meal, or of the menu itself. */
export interface NutritionDraftPlace {
  /**
   * For example `serviceTime` for a meal, `portionGrams` for a dish or `restrictions` for the
   * private notes.
   */
  field: string
  mealId?: string
  itemId?: string
  /** "Обед, «Уха»" */
  name?: string
}

/**
 * `place` is missing when the problem belongs to no single field, as with a version conflict. It
 * is null when unsafe text was found but none of the searched fields holds it. Callers have to
 * handle both.
 */
export interface NutritionDraftFault {
  text: string
  place?: NutritionDraftPlace | null
}

/** What the coach has to put right first before a menu can be saved; null when nothing is wrong with it. */
export function findNutritionDraftFault(draft: NutritionCoachDraft): NutritionDraftFault | null {
  // The order matters: once the meals are reached, their number is known to be within the limits
  // and the restriction codes have been accepted.
  return findFaultOfDraft(draft) ?? findFaultOfMeals(draft)
}

export function validateNutritionCoachDraftForSave(draft: NutritionCoachDraft): string | null {
  return findNutritionDraftFault(draft)?.text ?? null
}

/**
 * When several things are wrong, the order of these checks decides which message the coach sees.
 */
function findFaultOfDraft(draft: NutritionCoachDraft): NutritionDraftFault | null {
  const { athleteId, canteenId, meals, restrictionNotes, serviceDate, sourceOrderId } = draft
  // Comes before the other checks because the coach is told to start again from the fresh version,
  // which makes corrections to this draft pointless.
  if (draft.hasVersionConflict) {
    return {
      text: 'Черновик основан на устаревшей версии. Сравните изменения и явно начните правку со свежей версии.',
    }
  }
  // A null `sourceOrderId` is valid and is left out, so two IDs are checked. Any other value is
  // checked as a third one.
  const ids = [athleteId, canteenId, ...(sourceOrderId === null ? [] : [sourceOrderId])]
  if (!ids.every(isValidNutritionDraftIdentifier) || !normalizeDateValue(serviceDate)) {
    return { text: 'Выберите спортсмена, столовую и корректную дату.' }
  }
  if (!isNutritionRestrictionList(draft.kitchenRestrictionCodes)) {
    return {
      text: 'Выбрано неподдерживаемое или повторяющееся ограничение для кухни. Проверьте список заново.',
    }
  }
  if (!isNutritionNotesText(restrictionNotes)) {
    const text = `Личных заметок может быть не более ${MOBILE_NUTRITION_MAX_RESTRICTION_NOTES}, каждая — до ${MOBILE_NUTRITION_MAX_TEXT_LENGTH} символов.`
    return { text, place: OF_NOTES }
  }
  // This looks at the meals as a whole, while `findUnsafePlace` tries a fixed list of fields. The
  // draft is therefore rejected even if no place can be found.
  if (containsUnsafeNutritionText({ meals, restrictionNotes })) {
    return {
      text: 'Текст содержит небезопасное ограничение воды, автоматическую сгонку веса или медицинское обещание.',
      place: findUnsafePlace(draft),
    }
  }
  // An empty list has to be caught here, because the loop in `findFaultOfMeals` would not run for
  // it and would report nothing.
  if (!isCountBetween(meals, MOBILE_NUTRITION_MAX_MEALS)) {
    return { text: `Добавьте от 1 до ${MOBILE_NUTRITION_MAX_MEALS} приёмов пищи.` }
  }
  return null
}

const OF_NOTES: NutritionDraftPlace = { field: 'restrictions', name: 'Личная заметка тренера' }

/** Null for a text that no field of the page holds. */
export function findUnsafePlace({
  meals,
  restrictionNotes,
}: Pick<NutritionCoachDraft, 'meals' | 'restrictionNotes'>): NutritionDraftPlace | null {
  // The first hit wins: the notes, then meal by meal the label and note of the meal, then its
  // dishes.
  if (containsUnsafeNutritionText(restrictionNotes)) return OF_NOTES
  for (const meal of meals) {
    const field = findUnsafeField(meal, ['label', 'note'])
    if (field) return placeOf(field, meal)
    for (const item of meal.items) {
      const itemField = findUnsafeField(item, [
        'name',
        'note',
        'recipeReference',
        'recipeVersion',
        'allergens',
      ])
      if (itemField) return placeOf(itemField, meal, item)
    }
  }
  return null
}

/**
 * Tests the fields one at a time and in the given order, so the order of the list decides which of
 * several unsafe fields is named. The type parameters let the compiler reject a field that the
 * meal or dish doesn't have.
 */
function findUnsafeField<Part, Field extends keyof Part>(
  part: Part,
  fields: readonly Field[],
): Field | undefined {
  return fields.find(field => containsUnsafeNutritionText(part[field]))
}

function placeOf(
  field: string,
  { id: mealId, label }: NutritionCoachDraftMeal,
  item?: NutritionCoachDraftItem,
): NutritionDraftPlace {
  // A blank label and a missing or unnamed dish are filtered out, so no stray comma or empty
  // quotes appear. A blank label with the dish "Уха" gives just "«Уха»".
  const names = [label.trim(), item?.name.trim() && `«${item.name.trim()}»`].filter(Boolean)
  return { field, mealId, ...(item && { itemId: item.id }), name: names.join(', ') }
}

function findFaultOfMeals({
  kitchenRestrictionCodes,
  meals,
}: NutritionCoachDraft): NutritionDraftFault | null {
  const mealIds = new Set<string>()
  // Shared by all meals, so a dish ID that is repeated in another meal is found too. Meals have
  // their own set, so a meal and a dish may have the same ID.
  const itemIds = new Set<string>()
  for (const meal of meals) {
    if (!isNewIdentifier(meal.id, mealIds)) {
      // No place is given, as a place refers to its meal by the very ID that is invalid or
      // ambiguous here.
      return { text: 'У каждого приёма пищи должен быть уникальный корректный идентификатор.' }
    }
    const fault = findFaultOfMeal(meal, kitchenRestrictionCodes)
    if (fault) return { text: fault[1], place: placeOf(fault[0], meal) }
    for (const item of meal.items) {
      if (!isNewIdentifier(item.id, itemIds)) {
        return { text: 'У каждого блюда должен быть уникальный корректный идентификатор во всём рационе.' }
      }
      const itemFault = findFaultOfItem(item, kitchenRestrictionCodes)
      if (itemFault) return { text: itemFault[1], place: placeOf(itemFault[0], meal, item) }
    }
  }
  return null
}

/**
 * Carries no IDs, because the checks that return it see a single meal or dish. `findFaultOfMeals`
 * adds them through `placeOf`.
 */
type FaultOfField = [field: string, text: string]

function findFaultOfMeal(meal: NutritionCoachDraftMeal, codes: readonly string[]): FaultOfField | null {
  const { items, label, note, serviceTime } = meal
  const isLabelSound = isFilledIn(label, MOBILE_NUTRITION_MAX_MEAL_LABEL_LENGTH)
  const isTimeSound = isNutritionServiceTime(serviceTime)
  const isComplete =
    isLabelSound &&
    isTimeSound &&
    note.length <= MOBILE_NUTRITION_MAX_TEXT_LENGTH &&
    isCountBetween(items, MOBILE_NUTRITION_MAX_ITEMS_PER_MEAL)
  if (!isComplete) {
    const text = 'У каждого приёма пищи должны быть название, время и хотя бы одно блюдо.'
    // The time is named only if the label is sound and the time is not. With both wrong, the label
    // comes first.
    return [isLabelSound && !isTimeSound ? 'serviceTime' : 'label', text]
  }
  if (hasNutritionRestrictionConflict(codes, label)) {
    const text =
      'Название приёма пищи конфликтует с выбранным ограничением для кухни. Исправьте название или ограничение.'
    return ['label', text]
  }
  return null
}

function findFaultOfItem(item: NutritionCoachDraftItem, codes: readonly string[]): FaultOfField | null {
  const { allergens, name, note, portionGrams, recipeReference, recipeVersion } = item
  const isNamed = isFilledIn(name, MOBILE_NUTRITION_MAX_ITEM_NAME_LENGTH)
  // The portion is still the text that was typed, and null from the parser means that it can't be
  // accepted. A missing name is reported before a bad portion.
  if (!isNamed || parseNutritionPortion(portionGrams) === null) {
    const text = 'Для каждого блюда укажите название и порцию от 1 до 5000 граммов.'
    return [isNamed ? 'portionGrams' : 'name', text]
  }
  const hasReference = isFilledIn(recipeReference, MOBILE_NUTRITION_MAX_RECIPE_REFERENCE_LENGTH)
  if (!hasReference || !isFilledIn(recipeVersion, MOBILE_NUTRITION_MAX_RECIPE_VERSION_LENGTH)) {
    const text = 'Для каждого блюда укажите источник и версию рецептуры.'
    return [hasReference ? 'recipeVersion' : 'recipeReference', text]
  }
  if (note.length > MOBILE_NUTRITION_MAX_TEXT_LENGTH) {
    return ['note', `Примечание к блюду должно быть не длиннее ${MOBILE_NUTRITION_MAX_TEXT_LENGTH} символов.`]
  }
  if (!isNutritionAllergenText(allergens)) {
    const text = `Для блюда можно указать не более ${MOBILE_NUTRITION_MAX_ALLERGENS_PER_ITEM} аллергенов, каждый — до ${MOBILE_NUTRITION_MAX_ALLERGEN_LENGTH} символов.`
    return ['allergens', text]
  }
  if (hasNutritionRestrictionConflict(codes, name, splitNutritionDraftList(allergens, ','))) {
    const text = 'Блюдо конфликтует с выбранным ограничением для кухни. Исправьте блюдо или ограничение.'
    // The conflict was found in the name and the allergens together. Asking again with the name
    // alone tells which field to show; if both conflict, it is the name.
    return [hasNutritionRestrictionConflict(codes, name) ? 'name' : 'allergens', text]
  }
  return null
}

/**
 * Also records the ID, so a second call with the same ID and set returns false.
 */
function isNewIdentifier(id: string, known: Set<string>): boolean {
  if (!isValidNutritionDraftIdentifier(id) || known.has(id)) return false
  known.add(id)
  return true
}

/**
 * Spaces don't count as content, but they do count towards the length. With a maximum of 5, "Уха"
 * plus two spaces passes and "Уха" plus three fails.
 */
function isFilledIn(text: string, maximumLength: number): boolean {
  return text.trim() !== '' && text.length <= maximumLength
}

/**
 * Both ends are allowed: with a maximum of 12, lists of 1 and 12 pass, while 0 and 13 fail.
 */
function isCountBetween(list: readonly unknown[], maximum: number): boolean {
  return list.length >= 1 && list.length <= maximum
}
