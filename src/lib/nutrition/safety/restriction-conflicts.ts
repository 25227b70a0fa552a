/*
 * Decides whether a dish breaks a kitchen restriction by matching word patterns against normalized
 * text. Each text first loses claims such as "gluten-free", so that only the remaining words count
 * as ingredients. Allergens are checked before the name, and one hit under one code is enough.
 */
import { isNutritionKitchenRestrictionCode, NUTRITION_KITCHEN_RESTRICTION_CODES } from '../vocabulary'
import {
  NUTRITION_NON_VEGETARIAN_PATTERN,
  NUTRITION_RESTRICTION_CONFLICT_PATTERNS,
  NUTRITION_RESTRICTION_FREE_CLAIM_PATTERNS,
} from './restriction-words'
import { normalizeNutritionSafetyText } from './safety-text'

/**
 * True if the name or an allergen of the dish contains an ingredient that one of the restrictions forbids.
 * Ignores unknown codes.
 */
export function hasNutritionRestrictionConflict(
  kitchenRestrictionCodes: readonly string[],
  itemName: string,
  allergens: readonly string[] = [],
): boolean {
  const name = normalizeNutritionSafetyText(itemName)
  const declared = allergens.map(normalizeNutritionSafetyText)
  return kitchenRestrictionCodes.filter(isNutritionKitchenRestrictionCode).some(code => {
    const ingredient = NUTRITION_RESTRICTION_CONFLICT_PATTERNS[code]
    const freeClaim = NUTRITION_RESTRICTION_FREE_CLAIM_PATTERNS[code]
    const containsIngredient = (text: string) =>
      nutritionTextContainsRestrictedIngredient(text, ingredient, freeClaim)
    if (declared.some(containsIngredient)) return true
    // The ingredient pattern for "vegetarian" is null, so the name is tested against a separate
    // pattern for meat and fish.
    return code === 'vegetarian'
      ? NUTRITION_NON_VEGETARIAN_PATTERN.test(removeAllNutritionRestrictionFreeClaims(name))
      : containsIngredient(name)
  })
}

/** True if the text contains the ingredient. Ignores claims such as "gluten-free". */
export function nutritionTextContainsRestrictedIngredient(
  normalizedText: string,
  ingredientPattern: RegExp | null,
  freeClaimPattern: RegExp | null,
): boolean {
  if (!ingredientPattern) return false
  // The space keeps the words around a claim apart: "gluten-free bread" is left with "bread"
  // alone.
  const text = freeClaimPattern ? normalizedText.replace(freeClaimPattern, ' ') : normalizedText
  return ingredientPattern.test(text)
}

/**
 * Vegetarian food needs the claims of every restriction removed, because its pattern also lists
 * "pork" and "fish": "pork-free stew" must not match.
 */
export function removeAllNutritionRestrictionFreeClaims(normalizedText: string): string {
  return NUTRITION_KITCHEN_RESTRICTION_CODES.reduce(
    (text, code) => text.replace(NUTRITION_RESTRICTION_FREE_CLAIM_PATTERNS[code], ' '),
    normalizedText,
  )
}
