/*
 * Turns the form of the menu editor into a draft object. Identity and version data come from data
 * attributes of the form, and what the coach can edit comes from the current state of the
 * controls. The work goes from the menu to its meals and on to their dishes, and each level
 * searches only inside its own element, so equal field names don't get mixed up. A missing control
 * reads as blank or unchecked, while a meal or dish without an ID is left out. The DOM is only
 * read, not changed.
 */
import type {
  NutritionCoachDraft,
  NutritionCoachDraftItem,
  NutritionCoachDraftMeal,
} from '../../../types/nutrition-draft'
import { splitNutritionDraftList } from '../draft-text'
import { parseNutritionMealKind } from '../vocabulary'

/**
 * Reads the menu from the form of the editor. Returns null if the form doesn't say to which athlete, date and
 * canteen it belongs.
 */
export function captureNutritionCoachDraft(form: HTMLElement): NutritionCoachDraft | null {
  const {
    nutritionDraftForm: key,
    nutritionAthleteId: athleteId,
    nutritionServiceDate: serviceDate,
  } = form.dataset
  const { nutritionCanteenId, nutritionInheritedRestrictions: inherited } = form.dataset
  if (!key || !athleteId || !serviceDate || !nutritionCanteenId) return null
  // The canteen chosen in the select wins over the one in the attribute, which is the fallback. A
  // missing or non-numeric version becomes 0, because `NaN || 0` is 0. The private notes are kept
  // untrimmed, unlike the texts of meals and dishes. `inheritedRestrictionCodes` is left out
  // entirely if the form has no such attribute.
  return {
    allergensConfirmed: readNutritionConfirmation(form, 'allergens'),
    athleteId,
    baseVersion: Number(form.dataset.nutritionExpectedVersion) || 0,
    canteenId: readControlValue(form, '[data-nutrition-canteen-select]') || nutritionCanteenId,
    conflictServerVersion: parseNullableNutritionVersion(form.dataset.nutritionConflictServerVersion),
    hasVersionConflict: form.dataset.nutritionVersionConflict === 'true',
    key,
    kitchenRestrictionCodes: listWithAttribute<HTMLInputElement>(form, 'data-nutrition-kitchen-restriction')
      .filter(checkbox => checkbox.checked)
      .map(checkbox => checkbox.dataset.nutritionKitchenRestriction ?? ''),
    meals: listWithAttribute(form, 'data-nutrition-draft-meal').flatMap(captureMeal),
    pendingMutationFingerprint: form.dataset.nutritionPendingMutationFingerprint || null,
    pendingMutationId: form.dataset.nutritionPendingMutationId || null,
    recipesConfirmed: readNutritionConfirmation(form, 'recipes'),
    restrictionNotes: readControlValue(form, '[data-nutrition-restrictions]'),
    restrictionsConfirmed: readNutritionConfirmation(form, 'restrictions'),
    serviceDate,
    sourceOrderId: form.dataset.nutritionSourceOrderId || null,
    ...(inherited !== undefined && { inheritedRestrictionCodes: splitNutritionDraftList(inherited, ',') }),
  }
}

/**
 * Returns a list of one meal or none, so that `flatMap` drops elements that can't be read.
 */
function captureMeal(element: HTMLElement): NutritionCoachDraftMeal[] {
  const { nutritionMealId: id } = element.dataset
  const kind = parseNutritionMealKind(element.dataset.nutritionMealKind)
  // A meal of an unknown kind is skipped together with its dishes.
  if (!id || !kind) return []
  return [
    {
      id,
      items: listWithAttribute(element, 'data-nutrition-draft-item').flatMap(captureItem),
      kind,
      label: readNutritionMealElementValue(element, 'label'),
      note: readNutritionMealElementValue(element, 'note'),
      serviceTime: readNutritionMealElementValue(element, 'serviceTime'),
    },
  ]
}

/**
 * Returns one dish or none, for `flatMap`. The portion and the allergens stay text as typed;
 * parsing them is left to validation.
 */
function captureItem(element: HTMLElement): NutritionCoachDraftItem[] {
  const { nutritionItemId: id } = element.dataset
  if (!id) return []
  return [
    {
      allergens: readNutritionElementValue(element, 'allergens'),
      allergensConfirmed: readNutritionElementCheckbox(element, 'allergensConfirmed'),
      catalogRecipeVersionId: readControlValue(element, '[data-nutrition-catalog-recipe]') || null,
      id,
      name: readNutritionElementValue(element, 'name'),
      note: readNutritionElementValue(element, 'note'),
      portionGrams: readNutritionElementValue(element, 'portionGrams'),
      recipeConfirmed: readNutritionElementCheckbox(element, 'recipeConfirmed'),
      recipeReference: readNutritionElementValue(element, 'recipeReference'),
      recipeVersion: readNutritionElementValue(element, 'recipeVersion'),
    },
  ]
}

/**
 * These names are used both in the attribute selectors and as properties of the draft, so a
 * renamed field has to change in the markup too.
 */
type ItemText = 'allergens' | 'name' | 'note' | 'portionGrams' | 'recipeReference' | 'recipeVersion'
type ItemCheckbox = 'allergensConfirmed' | 'recipeConfirmed'

/**
 * Trims, so a field with nothing but spaces counts as empty.
 */
function readNutritionElementValue(element: HTMLElement, field: ItemText): string {
  return readControlValue(element, `[data-nutrition-item-field="${field}"]`).trim()
}

function readNutritionElementCheckbox(element: HTMLElement, field: ItemCheckbox): boolean {
  return isChecked(element, `[data-nutrition-item-field="${field}"]`)
}

function readNutritionMealElementValue(
  element: HTMLElement,
  field: 'label' | 'note' | 'serviceTime',
): string {
  return readControlValue(element, `[data-nutrition-meal-field="${field}"]`).trim()
}

function readNutritionConfirmation(
  form: HTMLElement,
  field: 'allergens' | 'recipes' | 'restrictions',
): boolean {
  return isChecked(form, `[data-nutrition-confirmation="${field}"]`)
}

/**
 * Only positive whole numbers count as versions: "3" gives 3, while "0", "1.5" and a missing
 * attribute give null. `Number(undefined)` is NaN, which fails the integer check.
 */
export function parseNullableNutritionVersion(value: string | undefined): number | null {
  const version = Number(value)
  return Number.isInteger(version) && version > 0 ? version : null
}

/**
 * Finds descendants in document order, which becomes the order of the meals and dishes in the
 * draft. `Found` is a promise by the caller and is not checked at runtime.
 */
export function listWithAttribute<Found extends HTMLElement = HTMLElement>(
  scope: HTMLElement,
  attribute: string,
): Found[] {
  return [...scope.querySelectorAll<Found>(`[${attribute}]`)]
}

/**
 * Takes the first match. The input type is only for the compiler; selects and text areas have a
 * `value` as well.
 */
export function readControlValue(scope: HTMLElement, selector: string): string {
  return scope.querySelector<HTMLInputElement>(selector)?.value ?? ''
}

/**
 * A missing checkbox counts as unchecked, so a confirmation is never assumed.
 */
export function isChecked(scope: HTMLElement, selector: string): boolean {
  return scope.querySelector<HTMLInputElement>(selector)?.checked ?? false
}
