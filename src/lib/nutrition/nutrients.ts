import type { NutritionNutrientKey } from '../../types/nutrition'
import type { NutritionRecipeNutrients, NutritionRecipePortion } from '../../types/nutrition-recipe'

/** The nutrients in the order in which the app shows, sends and compares them. */
export const NUTRITION_RECIPE_NUTRIENT_KEYS = [
  'energyKcal',
  'proteinG',
  'carbohydrateG',
  'fatG',
  'fiberG',
  'sodiumMg',
] as const satisfies readonly NutritionNutrientKey[]

export const NUTRITION_RECIPE_REQUIRED_NUTRIENT_KEYS = [
  'energyKcal',
  'proteinG',
  'carbohydrateG',
  'fatG',
] as const satisfies readonly NutritionNutrientKey[]

/** The highest values that are accepted per 100 g of a dish, and in a daily target. */
export const NUTRITION_RECIPE_NUTRIENT_MAXIMUMS: Readonly<Record<NutritionNutrientKey, number>> = {
  energyKcal: 10_000,
  proteinG: 1_000,
  carbohydrateG: 1_000,
  fatG: 1_000,
  fiberG: 1_000,
  sodiumMg: 1_000_000,
}

export function createRecordByNutrient<Result>(
  build: (key: NutritionNutrientKey) => Result,
): Record<NutritionNutrientKey, Result> {
  const entries = NUTRITION_RECIPE_NUTRIENT_KEYS.map(key => [key, build(key)])
  return Object.fromEntries(entries) as Record<NutritionNutrientKey, Result>
}

/**
 * The version of the formula in `calculateNutritionPortion`. Change it together with the formula. Recipes and
 * calculated portions store it, and the app rejects those with another version.
 */
export const NUTRITION_RECIPE_CALCULATION_VERSION = 'portion-v1'

/**
 * Returns the nutrients of a portion. Calculates with integers (thousandths of a nutrient, hundredths of a
 * gram) and rounds only the result, so that the app and the server agree to the last digit.
 */
export function calculateNutritionPortion(
  nutrientsPer100g: NutritionRecipeNutrients,
  portionGrams: number,
): NutritionRecipePortion {
  const hundredths = Math.round(portionGrams * 100)
  const calculate = (per100g: number | null): number | null =>
    per100g === null ? null : Math.round((Math.round(per100g * 1000) * hundredths) / 10_000) / 1000
  const isMissing = (key: NutritionNutrientKey): boolean => nutrientsPer100g[key] === null
  const missingNutrients = NUTRITION_RECIPE_NUTRIENT_KEYS.filter(isMissing)
  return {
    portionGrams,
    calculationVersion: NUTRITION_RECIPE_CALCULATION_VERSION,
    nutrients: createRecordByNutrient(key => calculate(nutrientsPer100g[key])),
    completeness: missingNutrients.length === 0 ? 'complete' : 'incomplete',
    missingNutrients,
    missingRequiredNutrients: NUTRITION_RECIPE_REQUIRED_NUTRIENT_KEYS.filter(isMissing),
  }
}
