import type {
  NutritionCoachDraft,
  NutritionCoachDraftItem,
  NutritionCoachDraftMeal,
} from '../../../types/nutrition-draft'
import { splitNutritionDraftList } from '../draft-text'
import { parseNutritionMealKind } from '../vocabulary'

/** Reads a coach's menu back from the editor on the page; null for a form that does not say what it is about. */
export function captureNutritionCoachDraft(form: HTMLElement): NutritionCoachDraft | null {
  const {
    nutritionDraftForm: key,
    nutritionAthleteId: athleteId,
    nutritionServiceDate: serviceDate,
  } = form.dataset
  const { nutritionCanteenId, nutritionInheritedRestrictions: inherited } = form.dataset
  if (!key || !athleteId || !serviceDate || !nutritionCanteenId) return null
  return {
    allergensConfirmed: readNutritionConfirmation(form, 'allergens'),
    athleteId,
    baseVersion: Number(form.dataset.nutritionExpectedVersion) || 0,
    canteenId: readValue(form, '[data-nutrition-canteen-select]') || nutritionCanteenId,
    conflictServerVersion: parseNullableNutritionVersion(form.dataset.nutritionConflictServerVersion),
    hasVersionConflict: form.dataset.nutritionVersionConflict === 'true',
    key,
    kitchenRestrictionCodes: findAll<HTMLInputElement>(form, 'data-nutrition-kitchen-restriction')
      .filter(box => box.checked)
      .map(box => box.dataset.nutritionKitchenRestriction ?? ''),
    meals: findAll(form, 'data-nutrition-draft-meal').flatMap(captureMeal),
    pendingMutationFingerprint: form.dataset.nutritionPendingMutationFingerprint || null,
    pendingMutationId: form.dataset.nutritionPendingMutationId || null,
    recipesConfirmed: readNutritionConfirmation(form, 'recipes'),
    restrictionNotes: readValue(form, '[data-nutrition-restrictions]'),
    restrictionsConfirmed: readNutritionConfirmation(form, 'restrictions'),
    serviceDate,
    sourceOrderId: form.dataset.nutritionSourceOrderId || null,
    ...(inherited !== undefined && { inheritedRestrictionCodes: splitNutritionDraftList(inherited, ',') }),
  }
}

function captureMeal(element: HTMLElement): NutritionCoachDraftMeal[] {
  const { nutritionMealId: id } = element.dataset
  const kind = parseNutritionMealKind(element.dataset.nutritionMealKind)
  if (!id || !kind) return []
  return [
    {
      id,
      items: findAll(element, 'data-nutrition-draft-item').flatMap(captureItem),
      kind,
      label: readNutritionMealElementValue(element, 'label'),
      note: readNutritionMealElementValue(element, 'note'),
      serviceTime: readNutritionMealElementValue(element, 'serviceTime'),
    },
  ]
}

function captureItem(element: HTMLElement): NutritionCoachDraftItem[] {
  const { nutritionItemId: id } = element.dataset
  if (!id) return []
  return [
    {
      allergens: readNutritionElementValue(element, 'allergens'),
      allergensConfirmed: readNutritionElementCheckbox(element, 'allergensConfirmed'),
      catalogRecipeVersionId: readValue(element, '[data-nutrition-catalog-recipe]') || null,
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

type ItemText = 'allergens' | 'name' | 'note' | 'portionGrams' | 'recipeReference' | 'recipeVersion'
type ItemBox = 'allergensConfirmed' | 'recipeConfirmed'

function readNutritionElementValue(element: HTMLElement, field: ItemText): string {
  return readValue(element, `[data-nutrition-item-field="${field}"]`).trim()
}

function readNutritionElementCheckbox(element: HTMLElement, field: ItemBox): boolean {
  return isTicked(element, `[data-nutrition-item-field="${field}"]`)
}

function readNutritionMealElementValue(
  element: HTMLElement,
  field: 'label' | 'note' | 'serviceTime',
): string {
  return readValue(element, `[data-nutrition-meal-field="${field}"]`).trim()
}

function readNutritionConfirmation(
  form: HTMLElement,
  field: 'allergens' | 'recipes' | 'restrictions',
): boolean {
  return isTicked(form, `[data-nutrition-confirmation="${field}"]`)
}

export function parseNullableNutritionVersion(value: string | undefined): number | null {
  const version = Number(value)
  return Number.isInteger(version) && version > 0 ? version : null
}

export function findAll<Found extends HTMLElement = HTMLElement>(scope: HTMLElement, hook: string): Found[] {
  return [...scope.querySelectorAll<Found>(`[${hook}]`)]
}

export function readValue(scope: HTMLElement, selector: string): string {
  return scope.querySelector<HTMLInputElement>(selector)?.value ?? ''
}

export function isTicked(scope: HTMLElement, selector: string): boolean {
  return scope.querySelector<HTMLInputElement>(selector)?.checked ?? false
}
