import type { NutritionCoachDraft } from '../../../types/nutrition-draft'

/**
 * Returns `destination` with the meals of `source`. Keeps the restrictions and private notes of
 * `destination`. Doesn't copy the notes of meals and dishes, and invalidates all confirmations.
 */
export function copyNutritionDay(
  source: Pick<NutritionCoachDraft, 'canteenId' | 'meals'>,
  destination: NutritionCoachDraft,
  createId: () => string,
): NutritionCoachDraft {
  const isSameKitchen = source.canteenId === destination.canteenId
  return {
    ...destination,
    allergensConfirmed: false,
    kitchenRestrictionCodes: [...destination.kitchenRestrictionCodes],
    meals: source.meals.map(({ items, kind, label, serviceTime }) => ({
      id: createId(),
      items: items.map(item => ({
        allergens: item.allergens,
        allergensConfirmed: false,
        catalogRecipeSnapshot: null,
        catalogRecipeVersionId: (isSameKitchen && item.catalogRecipeVersionId) || null,
        id: createId(),
        name: item.name,
        note: '',
        portionGrams: item.portionGrams,
        recipeConfirmed: false,
        recipeReference: item.recipeReference,
        recipeVersion: item.recipeVersion,
      })),
      kind,
      label,
      note: '',
      serviceTime,
    })),
    pendingMutationFingerprint: null,
    pendingMutationId: null,
    recipesConfirmed: false,
    restrictionsConfirmed: false,
  }
}
