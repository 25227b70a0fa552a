import type { NutritionCoachDraft } from '../../../types/nutrition-draft'

/**
 * The day `destination` with the menu of another: for a copied day, a template and a table. Whose day it is and what
 * the athlete may not have stays, private notes stay where they were written, and everything is confirmed anew.
 */
export function copyNutritionDay(
  source: Pick<NutritionCoachDraft, 'canteenId' | 'meals'>,
  destination: NutritionCoachDraft,
  id: () => string,
): NutritionCoachDraft {
  const isSameKitchen = source.canteenId === destination.canteenId
  return {
    ...destination,
    allergensConfirmed: false,
    kitchenRestrictionCodes: [...destination.kitchenRestrictionCodes],
    meals: source.meals.map(({ items, kind, label, serviceTime }) => ({
      id: id(),
      items: items.map(item => ({
        allergens: item.allergens,
        allergensConfirmed: false,
        catalogRecipeSnapshot: null,
        catalogRecipeVersionId: (isSameKitchen && item.catalogRecipeVersionId) || null,
        id: id(),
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
