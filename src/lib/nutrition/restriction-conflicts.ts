/*
 * Searches the name and the declared allergens of a dish for words that a restriction forbids.
 * Texts are first brought into one form, then claims such as "gluten-free" are cut out, and only
 * the rest is matched against the patterns.
 */
import {
  NUTRITION_NON_VEGETARIAN_PATTERN,
  NUTRITION_RESTRICTION_CONFLICT_PATTERNS,
  NUTRITION_RESTRICTION_FREE_CLAIM_PATTERNS,
} from './restriction-words'
import { NUTRITION_KITCHEN_RESTRICTION_CODES, type NutritionKitchenRestrictionCode } from './vocabulary'

/** Whether a dish, by its name or its declared allergens, breaks one of the chosen restrictions. */
export function hasNutritionRestrictionConflict(
  kitchenRestrictionCodes: readonly string[],
  itemName: string,
  allergens: readonly string[] = [],
): boolean {
  const name = normalizeNutritionSafetyText(itemName)
  const declared = allergens.map(normalizeNutritionSafetyText)
  // Unknown codes are skipped and can't cause a conflict.
  return kitchenRestrictionCodes.filter(isNutritionKitchenRestrictionCode).some(code => {
    if (declared.some(allergen => namesIngredient(allergen, code))) return true
    return code === 'vegetarian' ? namesMeat(name) : namesIngredient(name, code)
  })
}

export function isNutritionKitchenRestrictionCode(value: string): value is NutritionKitchenRestrictionCode {
  return NUTRITION_KITCHEN_RESTRICTION_CODES.some(code => code === value)
}

/** One form for every text that is searched for words. */
export function normalizeNutritionSafetyText(text: string): string {
  // "  Rye \t BREAD " becomes "rye bread", so the patterns need to handle neither capitals nor
  // repeated spaces.
  return text.normalize('NFKC').toLowerCase().replace(/\s+/g, ' ').trim()
}

function namesIngredient(text: string, code: NutritionKitchenRestrictionCode): boolean {
  // A code without a pattern never conflicts here.
  return NUTRITION_RESTRICTION_CONFLICT_PATTERNS[code]?.test(withoutFreeClaims(text, code)) ?? false
}

/**
 * Removes the claims of every restriction, not just one, because a meat word may be part of any of
 * them.
 */
function namesMeat(text: string): boolean {
  return NUTRITION_NON_VEGETARIAN_PATTERN.test(
    NUTRITION_KITCHEN_RESTRICTION_CODES.reduce(withoutFreeClaims, text),
  )
}

/** "Gluten-free bread" names gluten and holds none. */
function withoutFreeClaims(text: string, code: NutritionKitchenRestrictionCode): string {
  return text.replace(NUTRITION_RESTRICTION_FREE_CLAIM_PATTERNS[code], ' ')
}
