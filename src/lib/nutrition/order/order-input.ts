import type { NutritionMeal, NutritionMenuItem, NutritionOrderVersion } from '../../../types/nutrition'
import type {
  NutritionCoachDraft,
  NutritionCoachDraftItem,
  NutritionCoachDraftMeal,
} from '../../../types/nutrition-draft'
import { parseNutritionPortion, splitNutritionDraftList } from '../draft-text'

/**
 * The request for saving a menu. Keep the order of the fields: a repeated save gets the same idempotency key
 * only if its JSON text is the same.
 */
export interface NutritionOrderUpsertInput {
  athleteId: string
  canteenId: string
  confirmations: Pick<
    NutritionOrderVersion['confirmations'],
    'allergensConfirmed' | 'recipesConfirmed' | 'restrictionsConfirmed'
  >
  /** Null if the athlete has no published target. Missing if the app doesn't know the target. */
  dailyTargetVersionId?: string | null
  menu: NutritionOrderVersion['menu']
  kitchenRestrictionCodes: string[]
  restrictionNotes: string[]
  serviceDate: string
}

/** Converts a draft without errors to the request for the server. */
export function nutritionCoachDraftToUpsertInput(
  draft: NutritionCoachDraft,
  dailyTargetVersionId?: string | null,
): NutritionOrderUpsertInput {
  const { allergensConfirmed, recipesConfirmed, restrictionsConfirmed } = draft
  return {
    athleteId: draft.athleteId,
    canteenId: draft.canteenId,
    confirmations: { allergensConfirmed, recipesConfirmed, restrictionsConfirmed },
    ...(dailyTargetVersionId !== undefined && { dailyTargetVersionId }),
    menu: { meals: draft.meals.map(toMeal) },
    kitchenRestrictionCodes: [...draft.kitchenRestrictionCodes],
    restrictionNotes: splitNutritionDraftList(draft.restrictionNotes, '\n'),
    serviceDate: draft.serviceDate,
  }
}

/** Returns the request for the next version of an order. Its athlete, canteen and date can't change. */
export function toNutritionRevisionInput(input: NutritionOrderUpsertInput, expectedVersion: number) {
  const { confirmations, dailyTargetVersionId, kitchenRestrictionCodes, menu, restrictionNotes } = input
  return {
    confirmations,
    ...(dailyTargetVersionId !== undefined && { dailyTargetVersionId }),
    expectedVersion,
    kitchenRestrictionCodes,
    menu,
    restrictionNotes,
  }
}

function toMeal({ id, items, kind, label, note, serviceTime }: NutritionCoachDraftMeal): NutritionMeal {
  return { id, items: items.map(toItem), kind, label: label.trim(), note: note.trim() || null, serviceTime }
}

function toItem(item: NutritionCoachDraftItem): NutritionMenuItem {
  const { catalogRecipeVersionId } = item
  return {
    allergens: splitNutritionDraftList(item.allergens, ','),
    allergensConfirmed: item.allergensConfirmed,
    ...(catalogRecipeVersionId && { catalogRecipeVersionId }),
    id: item.id,
    name: item.name.trim(),
    note: item.note.trim() || null,
    portionGrams: parseNutritionPortion(item.portionGrams) ?? Number.NaN,
    recipeConfirmed: item.recipeConfirmed,
    recipeReference: item.recipeReference.trim(),
    recipeVersion: item.recipeVersion.trim(),
  }
}
