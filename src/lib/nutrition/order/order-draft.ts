import type { NutritionMealKind, NutritionMenuItem, NutritionOrder } from '../../../types/nutrition'
import type { NutritionCoachDraft, NutritionCoachDraftItem } from '../../../types/nutrition-draft'
import { isFiniteNumber } from '../../guards'
import { createNutritionDraftEntityId, getCurrentNutritionOrderVersion } from '../day/day-rules'
import { isNutritionRestrictionList, NUTRITION_MEAL_KIND_LABELS } from '../vocabulary'
import { readNutritionOrderVersion } from './order-version'

/**
 * A draft (`NutritionCoachDraft`) is a menu that a coach is editing. It is stored on the device until it is
 * saved on the server. Saved versions of an order have the status "draft" until they are sent to the canteen.
 */

const DEFAULT_MEALS: [kind: NutritionMealKind, serviceTime: string][] = [
  ['breakfast', '08:00'],
  ['lunch', '13:00'],
  ['dinner', '19:00'],
]

export function createEmptyNutritionCoachItem(
  id = createNutritionDraftEntityId('item'),
): NutritionCoachDraftItem {
  return {
    allergens: '',
    allergensConfirmed: false,
    id,
    name: '',
    note: '',
    portionGrams: '',
    recipeConfirmed: false,
    recipeReference: '',
    recipeVersion: '',
  }
}

/**
 * Returns a menu with an empty breakfast, lunch and dinner. Its IDs depend only on the date, because the menu
 * is created again at every render until the coach has changed it.
 */
export function createDefaultNutritionCoachDraft(
  key: string,
  athleteId: string,
  canteenId: string,
  serviceDate: string,
): NutritionCoachDraft {
  const day = serviceDate.replaceAll('-', '')
  return {
    allergensConfirmed: false,
    athleteId,
    baseVersion: 0,
    canteenId,
    conflictServerVersion: null,
    hasVersionConflict: false,
    key,
    kitchenRestrictionCodes: [],
    meals: DEFAULT_MEALS.map(([kind, serviceTime], index) => ({
      id: `meal-${kind}-${day}`,
      items: [createEmptyNutritionCoachItem(`item-${index + 1}-${day}`)],
      kind,
      label: NUTRITION_MEAL_KIND_LABELS[kind],
      note: '',
      serviceTime,
    })),
    pendingMutationFingerprint: null,
    pendingMutationId: null,
    recipesConfirmed: false,
    restrictionNotes: '',
    restrictionsConfirmed: false,
    serviceDate,
    sourceOrderId: null,
  }
}

/**
 * Creates a draft from the current version of an order. If this version was sent to the canteen or contains
 * an unknown restriction, the coach has to confirm everything again.
 */
export function createNutritionCoachDraftFromOrder(order: NutritionOrder): NutritionCoachDraft {
  const { athleteId, canteenId, id, serviceDate } = order
  const current = getCurrentNutritionOrderVersion(order)
  if (!current) return createDefaultNutritionCoachDraft(id, athleteId, canteenId, serviceDate)

  const { confirmations, kitchenRestrictionCodes, menu, restrictionNotes, status, version } =
    readNutritionOrderVersion(current)
  const keepsConfirmations = status === 'draft' && isNutritionRestrictionList(kitchenRestrictionCodes)
  return {
    allergensConfirmed: keepsConfirmations && confirmations.allergensConfirmed,
    athleteId,
    baseVersion: version,
    canteenId,
    conflictServerVersion: null,
    hasVersionConflict: false,
    key: id,
    kitchenRestrictionCodes,
    meals: menu.meals.map(meal => ({
      id: meal.id,
      items: meal.items.map(item => toNutritionDraftItem(item, keepsConfirmations)),
      kind: meal.kind,
      label: meal.label,
      note: meal.note ?? '',
      serviceTime: meal.serviceTime,
    })),
    pendingMutationFingerprint: null,
    pendingMutationId: null,
    recipesConfirmed: keepsConfirmations && confirmations.recipesConfirmed,
    restrictionNotes: restrictionNotes.join('\n'),
    restrictionsConfirmed: keepsConfirmations && confirmations.restrictionsConfirmed,
    serviceDate,
    sourceOrderId: id,
  }
}

/**
 * Converts a dish of an order to a dish of a draft. Without `keepsConfirmations`, the coach has to confirm it
 * again.
 */
export function toNutritionDraftItem(
  item: NutritionMenuItem,
  keepsConfirmations = false,
): NutritionCoachDraftItem {
  return {
    allergens: item.allergens.join(', '),
    allergensConfirmed: keepsConfirmations && item.allergensConfirmed,
    catalogRecipeSnapshot: null,
    catalogRecipeVersionId: item.catalogRecipeVersionId ?? null,
    id: item.id,
    name: item.name,
    note: item.note ?? '',
    portionGrams: formatNutritionInputNumber(item.portionGrams),
    recipeConfirmed: keepsConfirmations && item.recipeConfirmed,
    recipeReference: item.recipeReference,
    recipeVersion: item.recipeVersion,
  }
}

/**
 * True if the dish is only partly filled in: it has some of the required texts, but not all. False for an
 * empty dish.
 */
export function isNutritionDishIncomplete(item: NutritionCoachDraftItem): boolean {
  const texts = [item.name, item.portionGrams, item.recipeReference, item.recipeVersion]
  return texts.some(Boolean) && !texts.every(Boolean)
}

export function formatNutritionInputNumber(value: unknown): string {
  return isFiniteNumber(value) ? String(value) : ''
}

export function areNutritionCoachDraftsEqual(left: NutritionCoachDraft, right: NutritionCoachDraft): boolean {
  return JSON.stringify(left) === JSON.stringify(right)
}
