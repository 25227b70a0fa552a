/*
 * Turns unknown values from storage into menus, or returns null if they can't be used. A draft is
 * checked from the outside in: its meals, their dishes, and the link of each dish to a catalog
 * recipe. If a list of meals or dishes comes back as null, the level above returns null as well.
 * The results are new objects with only the known fields, so other stored fields are dropped. The
 * functions for single meals and dishes are exported and also hold when they are called on their
 * own.
 */
import {
  isNutritionServiceTime,
  parseNutritionPortion,
  splitNutritionDraftList,
} from '../../lib/nutrition/draft-text'
import { isNutritionRecipeSelectionSnapshot } from '../../lib/nutrition/recipes/recipe-selection'
import { areDistinct, normalizeAll } from '../../lib/nutrition/recipes/recipe-type-guards'
import {
  isLocalAmount,
  isLocalNutritionIdentifier,
  isLocalRecord,
  isLocalText,
  isNullableLocalText,
  isNullableNutritionIdentifier,
  isNutritionMealKindValue,
  isValidLocalDate,
  sameLocalTextArray,
} from '../../lib/nutrition/type-guards'
import { isNutritionRestrictionList } from '../../lib/nutrition/vocabulary'
import {
  MOBILE_NUTRITION_MAX_ALLERGEN_INPUT_LENGTH,
  MOBILE_NUTRITION_MAX_ITEM_NAME_LENGTH,
  MOBILE_NUTRITION_MAX_ITEMS_PER_MEAL,
  MOBILE_NUTRITION_MAX_MEAL_LABEL_LENGTH,
  MOBILE_NUTRITION_MAX_MEALS,
  MOBILE_NUTRITION_MAX_RECIPE_REFERENCE_LENGTH,
  MOBILE_NUTRITION_MAX_RECIPE_VERSION_LENGTH,
  MOBILE_NUTRITION_MAX_RESTRICTION_NOTES_INPUT_LENGTH,
  MOBILE_NUTRITION_MAX_TEXT_LENGTH,
} from '../../types/nutrition'
import type {
  NutritionCoachDraft,
  NutritionCoachDraftItem,
  NutritionCoachDraftMeal,
} from '../../types/nutrition-draft'
import { areBooleans, isText } from '../valid-fields'

/**
 * Validates menus in local storage. Menus may be unfinished: the number of allergens and notes is checked
 * only when a menu is saved on the server.
 */

const MAX_VERSION = 1_000_000
/**
 * Counts characters, not grams. It applies before the number is read, so "1." followed by 31 zeros
 * is refused although its value is 1.
 */
const MAX_PORTION_LENGTH = 32

/**
 * Keeps the field names of a type but makes every value unknown. A misspelt field fails to
 * compile, and no value can be used as if it had been checked.
 */
type Unchecked<Fields> = Record<keyof Fields, unknown>

export function normalizeNutritionCoachDraft(value: unknown): NutritionCoachDraft | null {
  if (!isLocalRecord(value)) return null
  const meals = normalizeNutritionCoachMeals(value.meals)
  // The cast below relies on both checks. Only inheritedRestrictionCodes is covered by neither, so
  // it is checked separately where it is copied.
  if (!meals || !hasValidDraftFields(value as Unchecked<NutritionCoachDraft>)) return null
  const draft = value as unknown as NutritionCoachDraft
  const { inheritedRestrictionCodes: inherited } = draft
  // Names every field instead of spreading the stored object. A new field has to be added here and
  // to the checks. If it is optional, the compiler doesn't report that it is missing, and its
  // value is lost on loading.
  return {
    allergensConfirmed: draft.allergensConfirmed,
    athleteId: draft.athleteId,
    baseVersion: draft.baseVersion,
    canteenId: draft.canteenId,
    conflictServerVersion: draft.conflictServerVersion,
    hasVersionConflict: draft.hasVersionConflict,
    key: draft.key,
    kitchenRestrictionCodes: [...draft.kitchenRestrictionCodes],
    meals,
    pendingMutationFingerprint: draft.pendingMutationFingerprint,
    pendingMutationId: draft.pendingMutationId,
    recipesConfirmed: draft.recipesConfirmed,
    restrictionNotes: draft.restrictionNotes,
    restrictionsConfirmed: draft.restrictionsConfirmed,
    serviceDate: draft.serviceDate,
    sourceOrderId: draft.sourceOrderId,
    // Leaves out an invalid list. The restrictions of the athlete's other menus are inherited again then.
    ...(isTextList(inherited) && { inheritedRestrictionCodes: [...inherited] }),
  }
}

/**
 * An empty list passes. The codes are not compared with the known restrictions, unlike those in
 * kitchenRestrictionCodes.
 */
const isTextList = (value: unknown): value is string[] => Array.isArray(value) && value.every(isText)

/** Checks all fields except the meals. */
function hasValidDraftFields(draft: Unchecked<NutritionCoachDraft>): boolean {
  const { allergensConfirmed, hasVersionConflict, recipesConfirmed, restrictionsConfirmed } = draft
  // The lower limits of the versions differ: baseVersion may be 0, while conflictServerVersion is
  // either null or at least 1.
  return (
    isNutritionRestrictionList(draft.kitchenRestrictionCodes) &&
    isLocalNutritionIdentifier(draft.athleteId) &&
    isLocalNutritionIdentifier(draft.canteenId) &&
    isVersionNumber(draft.baseVersion, 0) &&
    (draft.conflictServerVersion === null || isVersionNumber(draft.conflictServerVersion, 1)) &&
    areBooleans(hasVersionConflict, allergensConfirmed, recipesConfirmed, restrictionsConfirmed) &&
    isLocalText(draft.key, 320, true) &&
    isLocalText(draft.restrictionNotes, MOBILE_NUTRITION_MAX_RESTRICTION_NOTES_INPUT_LENGTH) &&
    isValidLocalDate(draft.serviceDate) &&
    isNullableNutritionIdentifier(draft.sourceOrderId) &&
    isNullableLocalText(draft.pendingMutationFingerprint, 128) &&
    isNullableLocalText(draft.pendingMutationId, 256)
  )
}

/**
 * Returns null for an empty list, for too many meals and for repeated ids.
 */
export function normalizeNutritionCoachMeals(value: unknown): NutritionCoachDraftMeal[] | null {
  if (!isListUpTo(value, MOBILE_NUTRITION_MAX_MEALS)) return null
  const meals = normalizeAll(value, normalizeNutritionCoachMeal)
  if (!meals || !areDistinct(meals.map(({ id }) => id))) return null
  // Dish ids must differ across the whole menu. If breakfast and lunch both contain a dish "x",
  // each meal passes on its own, and only this check rejects the menu.
  return areDistinct(meals.flatMap(({ items }) => items.map(({ id }) => id))) ? meals : null
}

export function normalizeNutritionCoachMeal(value: unknown): NutritionCoachDraftMeal | null {
  if (!isLocalRecord(value) || !isListUpTo(value.items, MOBILE_NUTRITION_MAX_ITEMS_PER_MEAL)) return null
  const { id, kind, label, note, serviceTime } = value
  const items = normalizeAll(value.items, normalizeNutritionCoachItem)
  // Compares the dishes of this meal only, for callers that check a single meal.
  // normalizeNutritionCoachMeals compares them across meals.
  if (!items || !areDistinct(items.map(item => item.id))) return null
  if (!isLocalNutritionIdentifier(id) || !isNutritionMealKindValue(kind)) return null
  if (!isLocalText(label, MOBILE_NUTRITION_MAX_MEAL_LABEL_LENGTH)) return null
  if (!isLocalText(note, MOBILE_NUTRITION_MAX_TEXT_LENGTH)) return null
  // An empty time is allowed, because the coach may not have chosen one yet. The label and the
  // note may be empty too.
  if (serviceTime !== '' && !isNutritionServiceTime(serviceTime)) return null
  return { id, items, kind, label, note, serviceTime }
}

export function normalizeNutritionCoachItem(value: unknown): NutritionCoachDraftItem | null {
  // Has to come first: the comparison with the catalog reads the name, the portion and the
  // allergens as texts.
  if (!isLocalRecord(value) || !isItem(value)) return null
  const selection = normalizeNutritionCoachCatalogSelection(value)
  // An empty object means a dish without catalog fields, and it passes. Null means that the dish
  // contradicts its recipe, and then the whole dish is rejected instead of losing the link.
  if (!selection) return null
  return {
    allergens: value.allergens,
    allergensConfirmed: value.allergensConfirmed,
    ...selection,
    id: value.id,
    name: value.name,
    note: value.note,
    portionGrams: value.portionGrams,
    recipeConfirmed: value.recipeConfirmed,
    recipeReference: value.recipeReference,
    recipeVersion: value.recipeVersion,
  }
}

type CatalogSelection = Pick<NutritionCoachDraftItem, 'catalogRecipeSnapshot' | 'catalogRecipeVersionId'>

/** Returns the catalog fields of a dish, or null if the dish differs from its catalog recipe. */
export function normalizeNutritionCoachCatalogSelection(
  item: NutritionCoachDraftItem,
): CatalogSelection | null {
  const { catalogRecipeSnapshot: snapshot, catalogRecipeVersionId: versionId } = item
  // Missing fields stay missing and are not turned into null, so a dish that was never linked to
  // the catalog comes back unchanged.
  if (snapshot === undefined && versionId === undefined) return {}
  if (snapshot === undefined || snapshot === null) {
    if (versionId === undefined || versionId === null) {
      // Reached if at least one of the two fields is null and the other is null or missing. Both
      // are then returned as null.
      return { catalogRecipeSnapshot: null, catalogRecipeVersionId: null }
    }
    if (!isLocalNutritionIdentifier(versionId)) return null
    // A version id without a recipe snapshot is accepted. The snapshot stays null or missing, as
    // it was stored.
    return { ...(snapshot === null && { catalogRecipeSnapshot: null }), catalogRecipeVersionId: versionId }
  }
  // The order matters: the type guard must succeed before fields of the snapshot are read. For
  // example, recipe "r1" in version 2 with a portion of 150 g needs the reference "catalog:r1",
  // the version "v2" and a portion text that is read as 150. The allergens are compared as a list,
  // after the text is split at commas. Both confirmations must be set.
  const isValid =
    isLocalNutritionIdentifier(versionId) &&
    isNutritionRecipeSelectionSnapshot(snapshot) &&
    snapshot.recipeVersionId === versionId &&
    snapshot.portion.portionGrams === parseNutritionPortion(item.portionGrams) &&
    snapshot.name === item.name &&
    item.recipeReference === `catalog:${snapshot.recipeId}` &&
    item.recipeVersion === `v${snapshot.recipeVersion}` &&
    item.recipeConfirmed &&
    item.allergensConfirmed &&
    sameLocalTextArray(snapshot.allergens, splitNutritionDraftList(item.allergens, ','))
  if (!isValid) return null
  // Copies the snapshot with its nested lists, so that the menu doesn't share them with the value
  // that was passed in.
  return { catalogRecipeSnapshot: structuredClone(snapshot), catalogRecipeVersionId: versionId }
}

/** True for an empty text and for a valid weight in grams. */
export function isLocalNutritionPortion(value: unknown): value is string {
  // The length is checked first, so a very long text is never parsed. Text that can't be read as a
  // weight, such as "150 г", is refused.
  return isLocalText(value, MAX_PORTION_LENGTH) && (value === '' || parseNutritionPortion(value) !== null)
}

/** Checks all fields except the catalog recipe. */
function isItem(value: object): value is NutritionCoachDraftItem {
  // The argument is only known to be an object. The cast gives access to the field names while the
  // values stay unknown.
  const item = value as Unchecked<NutritionCoachDraftItem>
  return (
    isLocalNutritionIdentifier(item.id) &&
    isLocalNutritionPortion(item.portionGrams) &&
    hasValidDishFields(item)
  )
}

/** Checks the fields that a coach fills in, except the portion. */
export function hasValidDishFields(item: Unchecked<NutritionCoachDraftItem>): boolean {
  // A dish with an unreadable portion can pass here, so a caller can treat the portion separately
  // from the other input. All five texts may be empty, as in an unfinished menu.
  return (
    isLocalText(item.name, MOBILE_NUTRITION_MAX_ITEM_NAME_LENGTH) &&
    isLocalText(item.note, MOBILE_NUTRITION_MAX_TEXT_LENGTH) &&
    isLocalText(item.recipeReference, MOBILE_NUTRITION_MAX_RECIPE_REFERENCE_LENGTH) &&
    isLocalText(item.recipeVersion, MOBILE_NUTRITION_MAX_RECIPE_VERSION_LENGTH) &&
    isLocalText(item.allergens, MOBILE_NUTRITION_MAX_ALLERGEN_INPUT_LENGTH) &&
    areBooleans(item.allergensConfirmed, item.recipeConfirmed)
  )
}

function isVersionNumber(value: unknown, least: number): boolean {
  // The range check alone would let through fractions such as 1.5.
  return isLocalAmount(value, least, MAX_VERSION) && Number.isInteger(value)
}

function isListUpTo(value: unknown, most: number): value is unknown[] {
  // An empty list is refused, so a menu has at least one meal and a meal at least one dish.
  return Array.isArray(value) && value.length >= 1 && value.length <= most
}
