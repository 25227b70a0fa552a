/*
 * Decides whether an unknown value is a complete record of a chosen recipe. The guard checks the
 * identity and verification fields, runs the whole record through the recipe rules, and finally
 * recalculates the portion from the nutrients per 100 g to compare it with the stored one. The
 * order matters: the type cast in the last step relies on the rules having accepted the nutrients.
 */
import type { NutritionRecipeSelectionSnapshot } from '../../types/nutrition-recipe'
import { isRecord } from '../guards'
import {
  calculateNutritionPortion,
  NUTRITION_RECIPE_CALCULATION_VERSION,
  NUTRITION_RECIPE_NUTRIENT_KEYS,
} from './nutrients'
import { getNutritionRecipeVerificationIssues } from './recipe-rules'
import { isLocalAmount, isLocalBoundedText, isStrictIsoTimestamp, sameLocalTextArray } from './shapes'

/** Whether a record is what the server writes for a verified recipe at one portion, its arithmetic included. */
export function isNutritionRecipeSelectionSnapshot(
  value: unknown,
): value is NutritionRecipeSelectionSnapshot {
  // The rules report an issue unless `allergensConfirmed` is true, so the spread sets it over
  // whatever the record holds. Undeclared allergens and missing evidence still make the record
  // invalid.
  return (
    isRecord(value) &&
    isLocalBoundedText(value.recipeId, 1, 100) &&
    isLocalBoundedText(value.recipeVersionId, 1, 100) &&
    Number.isInteger(value.recipeVersion) &&
    isLocalAmount(value.recipeVersion, 1, Number.MAX_SAFE_INTEGER) &&
    value.statusAtSelection === 'verified' &&
    isStrictIsoTimestamp(value.verifiedAt) &&
    isLocalBoundedText(value.verifiedByActorId, 1, 160) &&
    (value.verifiedByRole === 'coach' || value.verifiedByRole === 'admin') &&
    value.calculationVersion === NUTRITION_RECIPE_CALCULATION_VERSION &&
    getNutritionRecipeVerificationIssues({ ...value, allergensConfirmed: true }).length === 0 &&
    isPortionOf(value.nutrientsPer100g as NutritionRecipeSelectionSnapshot['nutrientsPer100g'], value.portion)
  )
}

function isPortionOf(
  nutrientsPer100g: NutritionRecipeSelectionSnapshot['nutrientsPer100g'],
  portion: unknown,
): boolean {
  if (!isRecord(portion) || !isLocalAmount(portion.portionGrams, 0.01, 5000)) return false
  const { nutrients, portionGrams } = portion
  // A portion may have at most two decimals: 12.345 rounds to another number and is rejected,
  // while 12.34 stays the same.
  if (!isRecord(nutrients) || Math.round(portionGrams * 100) / 100 !== portionGrams) return false
  const expected = calculateNutritionPortion(nutrientsPer100g, portionGrams)
  // Nutrients are compared exactly, without a tolerance, so any change to the rounding in
  // `calculateNutritionPortion` makes records with the old results invalid.
  return (
    portion.calculationVersion === expected.calculationVersion &&
    portion.completeness === expected.completeness &&
    NUTRITION_RECIPE_NUTRIENT_KEYS.every(key => nutrients[key] === expected.nutrients[key]) &&
    sameLocalTextArray(portion.missingNutrients, expected.missingNutrients) &&
    sameLocalTextArray(portion.missingRequiredNutrients, expected.missingRequiredNutrients)
  )
}
