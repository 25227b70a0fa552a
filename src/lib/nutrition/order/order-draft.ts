import type { NutritionMealKind, NutritionMenuItem, NutritionOrder } from '../../../types/nutrition'
import type { NutritionCoachDraft, NutritionCoachDraftItem } from '../../../types/nutrition-draft'
import { isFiniteNumber } from '../../guards'
import { createNutritionDraftEntityId, getCurrentNutritionOrderVersion } from '../day/day-rules'
import { isNutritionRestrictionList, NUTRITION_MEAL_KIND_LABELS } from '../vocabulary'
import { readNutritionOrderVersion } from './order-version'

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

/** Made afresh at every render until the coach types something: its ids have to be the same each time. */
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

/** For the next version of an order. What the kitchen has seen already is confirmed anew. */
export function createNutritionCoachDraftFromOrder(order: NutritionOrder): NutritionCoachDraft {
  const { athleteId, canteenId, id, serviceDate } = order
  const current = getCurrentNutritionOrderVersion(order)
  if (!current) return createDefaultNutritionCoachDraft(id, athleteId, canteenId, serviceDate)

  const { confirmations, kitchenRestrictionCodes, menu, restrictionNotes, status, version } =
    readNutritionOrderVersion(current)
  const isReviewed = status === 'draft' && isNutritionRestrictionList(kitchenRestrictionCodes)
  return {
    allergensConfirmed: isReviewed && confirmations.allergensConfirmed,
    athleteId,
    baseVersion: version,
    canteenId,
    conflictServerVersion: null,
    hasVersionConflict: false,
    key: id,
    kitchenRestrictionCodes,
    meals: menu.meals.map(meal => ({
      id: meal.id,
      items: meal.items.map(item => toNutritionDraftItem(item, isReviewed)),
      kind: meal.kind,
      label: meal.label,
      note: meal.note ?? '',
      serviceTime: meal.serviceTime,
    })),
    pendingMutationFingerprint: null,
    pendingMutationId: null,
    recipesConfirmed: isReviewed && confirmations.recipesConfirmed,
    restrictionNotes: restrictionNotes.join('\n'),
    restrictionsConfirmed: isReviewed && confirmations.restrictionsConfirmed,
    serviceDate,
    sourceOrderId: id,
  }
}

/** A dish as the editor holds it; without a review nothing of it stays confirmed. */
export function toNutritionDraftItem(item: NutritionMenuItem, isReviewed = false): NutritionCoachDraftItem {
  return {
    allergens: item.allergens.join(', '),
    allergensConfirmed: isReviewed && item.allergensConfirmed,
    catalogRecipeSnapshot: null,
    catalogRecipeVersionId: item.catalogRecipeVersionId ?? null,
    id: item.id,
    name: item.name,
    note: item.note ?? '',
    portionGrams: formatNutritionInputNumber(item.portionGrams),
    recipeConfirmed: isReviewed && item.recipeConfirmed,
    recipeReference: item.recipeReference,
    recipeVersion: item.recipeVersion,
  }
}

/** Somebody has begun it, and the kitchen could not cook it yet. */
export function isNutritionDishIncomplete(item: NutritionCoachDraftItem): boolean {
  const texts = [item.name, item.portionGrams, item.recipeReference, item.recipeVersion]
  return texts.some(Boolean) && !texts.every(Boolean)
}

/** The shortest text of a number that a field takes; nothing for what is no number. */
export function formatNutritionInputNumber(value: unknown): string {
  return isFiniteNumber(value) ? String(value) : ''
}

export function areNutritionCoachDraftsEqual(left: NutritionCoachDraft, right: NutritionCoachDraft): boolean {
  return JSON.stringify(left) === JSON.stringify(right)
}
