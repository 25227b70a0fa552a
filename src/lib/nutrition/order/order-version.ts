import type { NutritionMeal, NutritionMenuItem, NutritionOrderVersion } from '../../../types/nutrition'
import { isRecord } from '../../guards'
import { parseNutritionMealKind } from '../vocabulary'

/**
 * Stands for an invalid list of restrictions. No restriction has this code, so the menu can't be sent,
 * accepted or issued.
 */
const UNKNOWN_RESTRICTIONS = ['unreadable']

/**
 * Returns a version with all fields of its type, whatever the server has sent or the device has stored.
 * Missing values become empty or not confirmed. Keeps every dish, and replaces invalid restrictions by an
 * unknown one.
 */
export function readNutritionOrderVersion(source: NutritionOrderVersion): NutritionOrderVersion {
  const { id, version, status, menu, kitchenRestrictionCodes: codes } = source
  const confirmations: Record<string, unknown> = isRecord(source.confirmations) ? source.confirmations : {}
  return {
    id: readText(id),
    version,
    status: readText(status),
    confirmations: {
      restrictionsConfirmed: confirmations.restrictionsConfirmed === true,
      recipesConfirmed: confirmations.recipesConfirmed === true,
      allergensConfirmed: confirmations.allergensConfirmed === true,
      confirmedByCoachUserId: readText(confirmations.confirmedByCoachUserId) || null,
      confirmedAt: readText(confirmations.confirmedAt) || null,
    },
    menu: { meals: isRecord(menu) ? readRecords(menu.meals).map(readNutritionMeal) : [] },
    kitchenRestrictionCodes: readNutritionRestrictions(codes),
    restrictionNotes: readTexts(source.restrictionNotes),
  }
}

/**
 * Returns the restriction codes of an order, or the code of an unknown restriction if the list is invalid. An
 * empty list would mean that the athlete may eat everything.
 */
export function readNutritionRestrictions(codes: unknown): string[] {
  return Array.isArray(codes) ? codes.map(String) : UNKNOWN_RESTRICTIONS
}

export function readNutritionMeal(meal: Record<string, unknown>): NutritionMeal {
  return {
    id: readText(meal.id),
    kind: parseNutritionMealKind(meal.kind) ?? 'custom',
    label: readText(meal.label),
    serviceTime: readText(meal.serviceTime),
    note: readText(meal.note) || null,
    items: readRecords(meal.items).map(readItem),
  }
}

function readItem(item: Record<string, unknown>): NutritionMenuItem {
  const catalogRecipeVersionId = readText(item.catalogRecipeVersionId)
  return {
    id: readText(item.id),
    name: readText(item.name),
    portionGrams: typeof item.portionGrams === 'number' ? item.portionGrams : Number.NaN,
    allergens: readAllergens(item.allergens),
    allergensConfirmed: item.allergensConfirmed === true && isTextList(item.allergens),
    recipeConfirmed: item.recipeConfirmed === true,
    recipeReference: readText(item.recipeReference),
    recipeVersion: readText(item.recipeVersion),
    note: readText(item.note) || null,
    ...(catalogRecipeVersionId && { catalogRecipeVersionId }),
  }
}

/**
 * Adds "нет данных" (no data) if the list is invalid, so that the dish doesn't seem to be free of allergens.
 */
function readAllergens(allergens: unknown): string[] {
  return isTextList(allergens) ? readTexts(allergens) : [...readTexts(allergens), 'нет данных']
}

/** Returns the entries of a list. Invalid entries become empty records, so that no meal or dish is lost. */
export function readRecords(value: unknown): Record<string, unknown>[] {
  return Array.isArray(value) ? value.map(entry => (isRecord(entry) ? entry : {})) : []
}

function readTexts(value: unknown): string[] {
  return Array.isArray(value) ? value.map(readText).filter(Boolean) : []
}

function isTextList(value: unknown): boolean {
  return Array.isArray(value) && value.every(entry => typeof entry === 'string')
}

export function readText(value: unknown): string {
  return typeof value === 'string' ? value : ''
}
