/*
 * Builds one recipe in three forms: a verified version, a catalog that holds versions, and the
 * snapshot of a selection. The version and the snapshot share their content, and their ids and
 * version numbers agree, so a test can look up a default selection in a catalog.
 */
import { calculateNutritionPortion } from '../src/lib/nutrition/nutrients'
import type {
  NutritionRecipeCatalog,
  NutritionRecipeContent,
  NutritionRecipeSelectionSnapshot,
  NutritionRecipeVersion,
} from '../src/types/nutrition-recipe'

/**
 * Creates records of a verified recipe, for which the canteen has proof of the ingredients, allergens and
 * nutrients.
 */

const CHECKED_AT = '2026-03-01T08:00:00.000Z'

/**
 * Builds new objects on each call, so that a change to one record can't reach another. The
 * butter's allergen equals the recipe's `молоко` only if case and the trailing space are ignored.
 */
function createContent(): NutritionRecipeContent {
  return {
    name: 'Гречка с грибами',
    yieldGrams: 1000,
    ingredients: [
      { id: 'buckwheat', name: 'Гречка', amountGrams: 400, allergens: [] },
      { id: 'butter', name: 'Масло сливочное', amountGrams: 20.5, allergens: ['Молоко '] },
    ],
    allergens: ['молоко'],
    nutrientsPer100g: {
      energyKcal: 250,
      proteinG: 3.333,
      carbohydrateG: 20,
      fatG: 4,
      fiberG: null,
      sodiumMg: 90,
    },
    provenance: {
      sourceType: 'canteen_recipe',
      sourceName: 'Технологическая карта 12',
      sourceReference: null,
      checkedAt: CHECKED_AT,
      evidenceScope: {
        ingredients: true,
        allergens: true,
        nutrientKeys: ['energyKcal', 'proteinG', 'carbohydrateG', 'fatG', 'sodiumMg'],
      },
    },
  }
}

/**
 * `change` replaces whole top-level fields: a partial `nutrientsPer100g` would drop the other
 * nutrients.
 */
export function createRecipeVersion(change: Partial<NutritionRecipeVersion> = {}): NutritionRecipeVersion {
  return {
    id: 'buckwheat-v2',
    recipeId: 'buckwheat',
    canteenId: 'kitchen',
    version: 2,
    status: 'verified',
    calculationVersion: 'portion-v1',
    ...createContent(),
    allergensConfirmed: true,
    createdByUserId: 'cook',
    createdByRole: 'canteen',
    createdAt: CHECKED_AT,
    verifiedByUserId: 'coach',
    verifiedByActorId: 'coach',
    verifiedByRole: 'coach',
    verifiedAt: CHECKED_AT,
    retiredByUserId: null,
    retiredByActorId: null,
    retiredByRole: null,
    retiredAt: null,
    ...change,
  }
}

/**
 * Puts the versions under the recipe `buckwheat` in the given order, without comparing their
 * `recipeId`. No arguments give a recipe without versions.
 */
export function createRecipeCatalog(...versions: NutritionRecipeVersion[]): NutritionRecipeCatalog {
  return {
    canteenId: 'kitchen',
    recipes: [{ id: 'buckwheat', canteenId: 'kitchen', versions, createdAt: CHECKED_AT }],
    capabilities: { canCreateDraft: true, canVerify: true, canRetire: false },
  }
}

/**
 * The portion is calculated from the same nutrients that the snapshot carries, so the two agree
 * for any `portionGrams`.
 */
export function createRecipeSelection(portionGrams = 150): NutritionRecipeSelectionSnapshot {
  const content = createContent()
  return {
    recipeId: 'buckwheat',
    recipeVersionId: 'buckwheat-v2',
    recipeVersion: 2,
    statusAtSelection: 'verified',
    verifiedAt: CHECKED_AT,
    verifiedByActorId: 'coach',
    verifiedByRole: 'coach',
    calculationVersion: 'portion-v1',
    ...content,
    portion: calculateNutritionPortion(content.nutrientsPer100g, portionGrams),
  }
}
