import {
  MOBILE_NUTRITION_IDENTIFIER_PATTERN,
  MOBILE_NUTRITION_MAX_ALLERGEN_INPUT_LENGTH,
  MOBILE_NUTRITION_MAX_ALLERGEN_LENGTH,
  MOBILE_NUTRITION_MAX_ALLERGENS_PER_ITEM,
  MOBILE_NUTRITION_MAX_IDENTIFIER_LENGTH,
  MOBILE_NUTRITION_MAX_RESTRICTION_NOTES,
  MOBILE_NUTRITION_MAX_RESTRICTION_NOTES_INPUT_LENGTH,
  MOBILE_NUTRITION_MAX_TEXT_LENGTH,
} from '../../types/nutrition'
import { toDecimalText } from '../forms'

/** Checks and parses the text fields of a menu: times, portions and lists of allergens or notes. */

const SERVICE_TIME = /^([01]\d|2[0-3]):[0-5]\d$/
/** Accepts an exponent, because some number fields return a number such as `1e3`. */
const GRAMS = /^(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i
/** The limits for the weight of a portion. */
export const NUTRITION_PORTION_GRAMS = { min: 1, max: 5000 }

/**
 * Replaces line breaks by `separator`, for a field with a single line. The browser would remove them without
 * a replacement: "яйца" (eggs) and "рыба" (fish) on two lines would become one word, and no check would find
 * the fish.
 */
export function toOneLine(text: string, separator = ' '): string {
  return text.replace(/\s*[\r\n]\s*/g, separator)
}

export function splitNutritionDraftList(value: string, separator: string): string[] {
  return value
    .split(separator)
    .map(part => part.trim())
    .filter(Boolean)
}

export function isNutritionDraftListText(
  value: unknown,
  separator: string,
  maximumItems: number,
  maximumItemLength: number,
  maximumRawLength: number,
): value is string {
  if (typeof value !== 'string' || value.length > maximumRawLength) return false
  const items = splitNutritionDraftList(value, separator)
  return items.length <= maximumItems && items.every(item => item.length <= maximumItemLength)
}

/** True if a text with one note per line has neither too many nor too long notes. */
export function isNutritionNotesText(value: unknown): value is string {
  return isNutritionDraftListText(
    value,
    '\n',
    MOBILE_NUTRITION_MAX_RESTRICTION_NOTES,
    MOBILE_NUTRITION_MAX_TEXT_LENGTH,
    MOBILE_NUTRITION_MAX_RESTRICTION_NOTES_INPUT_LENGTH,
  )
}

/** True if a list of allergens, separated by commas, has neither too many nor too long entries. */
export function isNutritionAllergenText(value: unknown): value is string {
  return isNutritionDraftListText(
    value,
    ',',
    MOBILE_NUTRITION_MAX_ALLERGENS_PER_ITEM,
    MOBILE_NUTRITION_MAX_ALLERGEN_LENGTH,
    MOBILE_NUTRITION_MAX_ALLERGEN_INPUT_LENGTH,
  )
}

export function isValidNutritionDraftIdentifier(value: string): boolean {
  return (
    value.length <= MOBILE_NUTRITION_MAX_IDENTIFIER_LENGTH &&
    value === value.trim() &&
    MOBILE_NUTRITION_IDENTIFIER_PATTERN.test(value)
  )
}

/** True for a time such as "07:30". */
export function isNutritionServiceTime(value: unknown): value is string {
  return typeof value === 'string' && SERVICE_TIME.test(value)
}

/**
 * Parses the weight of a portion, with a decimal comma or point. Returns null if the text is not a number or
 * the weight is outside the limits.
 */
export function parseNutritionPortion(value: string): number | null {
  const text = toDecimalText(value)
  return GRAMS.test(text) && isValidPortionGrams(Number(text)) ? Number(text) : null
}

export function isValidPortionGrams(grams: number): boolean {
  return grams >= NUTRITION_PORTION_GRAMS.min && grams <= NUTRITION_PORTION_GRAMS.max
}
