import type { NutritionNutrientKey } from '../../types/nutrition'
import type { NutritionRecipeNutrients, NutritionRecipePortion } from '../../types/nutrition-recipe'

/** The order of nutrients everywhere in the recipe catalog. */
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

/** The most that 100 g of a dish can hold. */
export const NUTRITION_RECIPE_NUTRIENT_MAXIMUMS: Readonly<Record<NutritionNutrientKey, number>> = {
  energyKcal: 10_000,
  proteinG: 1_000,
  carbohydrateG: 1_000,
  fatG: 1_000,
  fiberG: 1_000,
  sodiumMg: 1_000_000,
}

/** A record of all nutrients, in their order. */
export function mapNutritionNutrients<Result>(
  build: (key: NutritionNutrientKey) => Result,
): Record<NutritionNutrientKey, Result> {
  const entries = NUTRITION_RECIPE_NUTRIENT_KEYS.map(key => [key, build(key)])
  return Object.fromEntries(entries) as Record<NutritionNutrientKey, Result>
}

/** Names the arithmetic below: whoever changes it gives it another name. */
export const NUTRITION_RECIPE_CALCULATION_VERSION = 'portion-v1'

/**
 * What a portion holds, worked out on whole numbers: thousandths of a nutrient times hundredths of a gram, with one
 * rounding. The phone and the server then agree to the last digit.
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
    nutrients: mapNutritionNutrients(key => calculate(nutrientsPer100g[key])),
    completeness: missingNutrients.length === 0 ? 'complete' : 'incomplete',
    missingNutrients,
    missingRequiredNutrients: NUTRITION_RECIPE_REQUIRED_NUTRIENT_KEYS.filter(isMissing),
  }
}
