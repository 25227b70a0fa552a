import type { NutritionMeal, NutritionMenuItem, NutritionOrderVersion } from '../../../types/nutrition'
import { isRecord } from '../../guards'
import { parseNutritionMealKind } from '../vocabulary'

/** No known restriction has this name, so it locks a menu like one of a newer application. */
const UNREADABLE_RESTRICTIONS = ['unreadable']

/**
 * A version with every field of its kind, whatever the server or the phone has made of it. What is missing reads as
 * not filled in and not confirmed; no dish is left out, and restrictions that cannot be read stay a restriction.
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

/** For a kitchen, an unreadable list is no empty one. */
export function readNutritionRestrictions(codes: unknown): string[] {
  return Array.isArray(codes) ? codes.map(String) : UNREADABLE_RESTRICTIONS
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

/** A dish whose list cannot be read must not pass for one without allergens. */
function readAllergens(allergens: unknown): string[] {
  return isTextList(allergens) ? readTexts(allergens) : [...readTexts(allergens), 'нет данных']
}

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
