/*
 * Decides whether data of unknown shape counts as a selected recipe version with a portion. The
 * full guard checks the identity, the verification data and the recipe rules, and then
 * recalculates the portion from the nutrients per 100 g. The lighter guard only tests whether a
 * calculated portion agrees with itself and with the ids that the caller expects. Both accept just
 * the current calculation version and share one range of portion sizes.
 */
import type { NutritionRecipeSelectionSnapshot } from '../../../types/nutrition-recipe'
import { isRecord } from '../../guards'
import {
  calculateNutritionPortion,
  NUTRITION_RECIPE_CALCULATION_VERSION,
  NUTRITION_RECIPE_NUTRIENT_KEYS,
} from '../nutrients'
import { containsUnsafeNutritionText } from '../safety/unsafe-text'
import { isLocalAmount, isLocalBoundedText, isStrictIsoTimestamp, sameLocalTextArray } from '../type-guards'
import { getNutritionRecipeVerificationIssues } from './recipe-rules'

/** The portions for which the server calculates nutrients. */
export const CALCULATED_PORTION_GRAMS = { min: 0.01, max: 5000 }

/**
 * True for a complete selection: a verified recipe version with a portion whose nutrients are calculated
 * correctly.
 */
export function isNutritionRecipeSelectionSnapshot(
  value: unknown,
): value is NutritionRecipeSelectionSnapshot {
  // The order matters: the recipe rules run before `isPortionOf`, which receives
  // `nutrientsPer100g` through a cast and calculates with it. `allergensConfirmed` comes after the
  // spread, so the rules see true whatever the value holds.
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
  if (!isRecord(portion) || !isCalculatedPortion(portion.portionGrams)) return false
  const { nutrients, portionGrams } = portion
  // Accepts at most two decimals: 0.29 * 100 is slightly below 29, but rounds to 29 and gives 0.29
  // again, while 33.333 becomes 33.33 and is refused.
  if (!isRecord(nutrients) || Math.round(portionGrams * 100) / 100 !== portionGrams) return false
  const expected = calculateNutritionPortion(nutrientsPer100g, portionGrams)
  // Nutrients are compared exactly, without a tolerance, so the caller must keep the calculated
  // numbers unrounded. A null matches only null: a key that is absent is undefined and fails.
  return (
    portion.calculationVersion === expected.calculationVersion &&
    portion.completeness === expected.completeness &&
    NUTRITION_RECIPE_NUTRIENT_KEYS.every(key => nutrients[key] === expected.nutrients[key]) &&
    sameLocalTextArray(portion.missingNutrients, expected.missingNutrients) &&
    sameLocalTextArray(portion.missingRequiredNutrients, expected.missingRequiredNutrients)
  )
}

/**
 * True if the portion that the server has calculated belongs to this recipe version and can be shown. Unlike
 * `isNutritionRecipeSelectionSnapshot`, doesn't calculate the nutrients again.
 */
export function isValidNutritionRecipePortionPreview(
  selection: unknown,
  recipeId: string,
  versionId: string,
): selection is NutritionRecipeSelectionSnapshot {
  if (!isRecord(selection) || !isRecord(selection.portion) || !isRecord(selection.portion.nutrients))
    return false
  const { completeness, missingNutrients, nutrients, portionGrams } = selection.portion
  // Only null marks a missing nutrient. Zero is a known amount, and an absent key isn't listed
  // here but has to pass the amount check below.
  const missing = NUTRITION_RECIPE_NUTRIENT_KEYS.filter(key => nutrients[key] === null)
  // The summary must follow from the nutrients: with one null among them, `completeness` has to be
  // "incomplete" and `missingNutrients` has to name just that key.
  return (
    selection.recipeId === recipeId &&
    selection.recipeVersionId === versionId &&
    selection.statusAtSelection === 'verified' &&
    selection.calculationVersion === NUTRITION_RECIPE_CALCULATION_VERSION &&
    selection.portion.calculationVersion === NUTRITION_RECIPE_CALCULATION_VERSION &&
    isCalculatedPortion(portionGrams) &&
    NUTRITION_RECIPE_NUTRIENT_KEYS.every(
      key => nutrients[key] === null || isLocalAmount(nutrients[key], 0, Number.MAX_VALUE),
    ) &&
    completeness === (missing.length === 0 ? 'complete' : 'incomplete') &&
    sameLocalTextArray(missingNutrients, missing) &&
    !containsUnsafeNutritionText(selection)
  )
}

function isCalculatedPortion(grams: unknown): grams is number {
  return isLocalAmount(grams, CALCULATED_PORTION_GRAMS.min, CALCULATED_PORTION_GRAMS.max)
}
