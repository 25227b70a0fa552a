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

/** Readers of what stands as text in a coach's menu until it is sent. */

const SERVICE_TIME = /^([01]\d|2[0-3]):[0-5]\d$/
/** With an exponent, as some number fields leave it. */
const GRAMS = /^(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i
/** What a portion can weigh. */
export const NUTRITION_PORTION_GRAMS = { min: 1, max: 5000 }

/** A field of the page takes one line: it would make one word of "яйца" and "рыба" below it, which nobody finds. */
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

/** One note a line. */
export function isNutritionNotesText(value: unknown): value is string {
  return isNutritionDraftListText(
    value,
    '\n',
    MOBILE_NUTRITION_MAX_RESTRICTION_NOTES,
    MOBILE_NUTRITION_MAX_TEXT_LENGTH,
    MOBILE_NUTRITION_MAX_RESTRICTION_NOTES_INPUT_LENGTH,
  )
}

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

/** "07:30" */
export function isNutritionServiceTime(value: unknown): value is string {
  return typeof value === 'string' && SERVICE_TIME.test(value)
}

/** The grams of a portion as typed, with a comma or a point; null for what no dish can weigh. */
export function parseNutritionPortion(value: string): number | null {
  const typed = toDecimalText(value)
  return GRAMS.test(typed) && isNutritionPortion(Number(typed)) ? Number(typed) : null
}

export function isNutritionPortion(grams: number): boolean {
  return grams >= NUTRITION_PORTION_GRAMS.min && grams <= NUTRITION_PORTION_GRAMS.max
}
