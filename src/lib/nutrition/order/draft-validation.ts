/*
 * Decides whether a coach's menu can be saved and, if not, which single error to show. Control
 * passes from the checks of the whole draft to those of each meal and then of its dishes, and
 * stops at the first error. The checks of one meal or dish know only the field and the message;
 * the loop around them turns these into a location with IDs and a readable name. Unsafe wording is
 * detected for the draft as a whole, and a separate search then looks for the field that holds it.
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

/**
 * The location of a form field. Without `itemId` it is a field of the meal, and without `mealId` a field of
 * the menu.
 */
export interface NutritionFieldLocation {
  field: string
  mealId?: string
  /**
   * Comes together with `mealId`, since the location of a dish is built from its meal as well.
   */
  itemId?: string
  /** The meal and the dish for the user, for example "Обед, «Уха»". */
  name?: string
}

/**
 * An error without `place` concerns the menu as a whole or several fields at once. A null `place`
 * comes from the search for unsafe text when no field matches.
 */
export interface NutritionDraftError {
  text: string
  place?: NutritionFieldLocation | null
}

/** Returns the first error that the coach has to correct before the menu can be saved, or null. */
export function findNutritionDraftError(draft: NutritionCoachDraft): NutritionDraftError | null {
  // `??` runs the second part only if the first returned null, so errors of the menu hide those of
  // its meals.
  return findDraftError(draft) ?? findMealsError(draft)
}

/**
 * Gives the message alone, for callers that don't need to point to a field. Null means that no
 * error was found.
 */
export function validateNutritionCoachDraftForSave(draft: NutritionCoachDraft): string | null {
  return findNutritionDraftError(draft)?.text ?? null
}

function findDraftError(draft: NutritionCoachDraft): NutritionDraftError | null {
  const { athleteId, canteenId, meals, restrictionNotes, serviceDate, sourceOrderId } = draft
  if (draft.hasVersionConflict) {
    return {
      text: 'Черновик основан на устаревшей версии. Сравните изменения и явно начните правку со свежей версии.',
    }
  }
  // A new menu has no source order, so null is allowed there. The athlete and the canteen are
  // required.
  const ids = [athleteId, canteenId, ...(sourceOrderId === null ? [] : [sourceOrderId])]
  if (!ids.every(isValidNutritionDraftIdentifier) || !normalizeDateValue(serviceDate)) {
    return { text: 'Выберите спортсмена, столовую и корректную дату.' }
  }
  if (!isNutritionRestrictionList(draft.kitchenRestrictionCodes)) {
    return {
      text: 'Выбрано неподдерживаемое или повторяющееся ограничение для кухни. Проверьте список заново.',
    }
  }
  // Runs before the search for unsafe text, so notes that are too many or too long are reported as
  // such even if they are also unsafe.
  if (!isNutritionNotesText(restrictionNotes)) {
    const text = `Личных заметок может быть не более ${MOBILE_NUTRITION_MAX_RESTRICTION_NOTES}, каждая — до ${MOBILE_NUTRITION_MAX_TEXT_LENGTH} символов.`
    return { text, place: NOTES_LOCATION }
  }
  if (containsUnsafeNutritionText({ meals, restrictionNotes })) {
    return {
      text: 'Текст содержит небезопасное ограничение воды, автоматическую сгонку веса или медицинское обещание.',
      place: findUnsafeFieldLocation(draft),
    }
  }
  // Needed before `findMealsError`, which returns null for a menu without meals.
  if (!isListLengthValid(meals, MOBILE_NUTRITION_MAX_MEALS)) {
    return { text: `Добавьте от 1 до ${MOBILE_NUTRITION_MAX_MEALS} приёмов пищи.` }
  }
  return null
}

/**
 * The field has the name used on the form, which differs from the draft property
 * `restrictionNotes`. There is no `mealId`, as the notes belong to the menu.
 */
const NOTES_LOCATION: NutritionFieldLocation = { field: 'restrictions', name: 'Личная заметка тренера' }

/** Returns the location of the first unsafe text. Returns null if the unsafe text is not in a form field. */
export function findUnsafeFieldLocation({
  meals,
  restrictionNotes,
}: Pick<NutritionCoachDraft, 'meals' | 'restrictionNotes'>): NutritionFieldLocation | null {
  if (containsUnsafeNutritionText(restrictionNotes)) return NOTES_LOCATION
  for (const meal of meals) {
    const field = findUnsafeField(meal, ['label', 'note'])
    if (field) return createLocation(field, meal)
    for (const item of meal.items) {
      // The order sets the priority: if both the name and the allergens of a dish are unsafe, the
      // name is returned.
      const itemField = findUnsafeField(item, [
        'name',
        'note',
        'recipeReference',
        'recipeVersion',
        'allergens',
      ])
      if (itemField) return createLocation(itemField, meal, item)
    }
  }
  return null
}

/**
 * Works for meals and dishes alike; `Field` is limited to the keys of the object that is passed.
 * Returns undefined if none of the fields is unsafe.
 */
function findUnsafeField<Part, Field extends keyof Part>(
  part: Part,
  fields: readonly Field[],
): Field | undefined {
  return fields.find(field => containsUnsafeNutritionText(part[field]))
}

function createLocation(
  field: string,
  { id: mealId, label }: NutritionCoachDraftMeal,
  item?: NutritionCoachDraftItem,
): NutritionFieldLocation {
  // With the label "Обед" and the dish "Уха" the list holds "Обед" and "«Уха»", joined to "Обед,
  // «Уха»". Without a dish the second entry is undefined and `filter(Boolean)` removes it.
  const names = [label.trim(), item?.name.trim() && `«${item.name.trim()}»`].filter(Boolean)
  // For a meal the key `itemId` is absent rather than undefined, because spreading undefined adds
  // nothing.
  return { field, mealId, ...(item && { itemId: item.id }), name: names.join(', ') }
}

function findMealsError({ kitchenRestrictionCodes, meals }: NutritionCoachDraft): NutritionDraftError | null {
  const mealIds = new Set<string>()
  // Created outside the loop on purpose: dish IDs have to be unique in the whole menu, not just
  // within one meal.
  const itemIds = new Set<string>()
  for (const meal of meals) {
    if (!addUniqueIdentifier(meal.id, mealIds)) {
      // There is no `place` here, since an invalid or repeated ID can't identify one meal.
      return { text: 'У каждого приёма пищи должен быть уникальный корректный идентификатор.' }
    }
    // The meal comes before its dishes, so a meal without dishes is reported here rather than
    // passing through an empty loop.
    const mealError = findMealError(meal, kitchenRestrictionCodes)
    if (mealError) return { text: mealError[1], place: createLocation(mealError[0], meal) }
    for (const item of meal.items) {
      if (!addUniqueIdentifier(item.id, itemIds)) {
        return { text: 'У каждого блюда должен быть уникальный корректный идентификатор во всём рационе.' }
      }
      const itemError = findItemError(item, kitchenRestrictionCodes)
      if (itemError) return { text: itemError[1], place: createLocation(itemError[0], meal, item) }
    }
  }
  return null
}

/**
 * The caller adds the IDs, so these checks need no knowledge of where the meal or dish stands.
 */
type FieldError = [field: string, text: string]

function findMealError(meal: NutritionCoachDraftMeal, codes: readonly string[]): FieldError | null {
  const { items, label, note, serviceTime } = meal
  const isLabelValid = isFilledIn(label, MOBILE_NUTRITION_MAX_MEAL_LABEL_LENGTH)
  const isTimeValid = isNutritionServiceTime(serviceTime)
  const isComplete =
    isLabelValid &&
    isTimeValid &&
    note.length <= MOBILE_NUTRITION_MAX_TEXT_LENGTH &&
    isListLengthValid(items, MOBILE_NUTRITION_MAX_ITEMS_PER_MEAL)
  if (!isComplete) {
    const text = 'У каждого приёма пищи должны быть название, время и хотя бы одно блюдо.'
    // Label, time, note length and number of dishes share one message. Only a wrong time under a
    // valid label points to the time; otherwise the label is shown.
    return [isLabelValid && !isTimeValid ? 'serviceTime' : 'label', text]
  }
  // Looks at the label only. The names and allergens of the dishes are checked one dish at a time
  // in `findItemError`.
  if (hasNutritionRestrictionConflict(codes, label)) {
    const text =
      'Название приёма пищи конфликтует с выбранным ограничением для кухни. Исправьте название или ограничение.'
    return ['label', text]
  }
  return null
}

function findItemError(item: NutritionCoachDraftItem, codes: readonly string[]): FieldError | null {
  const { allergens, name, note, portionGrams, recipeReference, recipeVersion } = item
  const isNamed = isFilledIn(name, MOBILE_NUTRITION_MAX_ITEM_NAME_LENGTH)
  if (!isNamed || parseNutritionPortion(portionGrams) === null) {
    const text = 'Для каждого блюда укажите название и порцию от 1 до 5000 граммов.'
    // If the name is fine, the portion must have failed, so no second check is needed to choose
    // the field.
    return [isNamed ? 'portionGrams' : 'name', text]
  }
  const hasReference = isFilledIn(recipeReference, MOBILE_NUTRITION_MAX_RECIPE_REFERENCE_LENGTH)
  if (!hasReference || !isFilledIn(recipeVersion, MOBILE_NUTRITION_MAX_RECIPE_VERSION_LENGTH)) {
    const text = 'Для каждого блюда укажите источник и версию рецептуры.'
    return [hasReference ? 'recipeVersion' : 'recipeReference', text]
  }
  // A note is optional, so only its upper limit is checked.
  if (note.length > MOBILE_NUTRITION_MAX_TEXT_LENGTH) {
    return ['note', `Примечание к блюду должно быть не длиннее ${MOBILE_NUTRITION_MAX_TEXT_LENGTH} символов.`]
  }
  if (!isNutritionAllergenText(allergens)) {
    const text = `Для блюда можно указать не более ${MOBILE_NUTRITION_MAX_ALLERGENS_PER_ITEM} аллергенов, каждый — до ${MOBILE_NUTRITION_MAX_ALLERGEN_LENGTH} символов.`
    return ['allergens', text]
  }
  // The allergens are split only after `isNutritionAllergenText` has accepted their number and
  // length.
  if (hasNutritionRestrictionConflict(codes, name, splitNutritionDraftList(allergens, ','))) {
    const text = 'Блюдо конфликтует с выбранным ограничением для кухни. Исправьте блюдо или ограничение.'
    // With `fish_free`, the dish "Гречка" and the allergens "мёд, рыба", the name alone has no
    // conflict, so the allergens are shown.
    return [hasNutritionRestrictionConflict(codes, name) ? 'name' : 'allergens', text]
  }
  return null
}

/** Adds the ID to `usedIds`. Returns false if it is invalid or already used. */
function addUniqueIdentifier(id: string, usedIds: Set<string>): boolean {
  // An invalid ID is not added to the set, so the set holds only valid ones.
  if (!isValidNutritionDraftIdentifier(id) || usedIds.has(id)) return false
  usedIds.add(id)
  return true
}

/**
 * The text is trimmed only for the test of emptiness; the limit applies to the text as it is,
 * outer spaces included.
 */
function isFilledIn(text: string, maximumLength: number): boolean {
  return text.trim() !== '' && text.length <= maximumLength
}

function isListLengthValid(list: readonly unknown[], maximum: number): boolean {
  return list.length >= 1 && list.length <= maximum
}
