/*
 * Narrows values of unknown type by checking them, without converting them: the number check fails
 * for "5". The text checks build on one another, from a plain length limit up to lists and cache
 * owners. The date checks form a chain too: the strict form needs the storage form, which needs a
 * valid calendar date. The nullable variants accept null but not undefined. The two functions at
 * the end return a sort number and a text for comparison instead of a verdict.
 */
import type { NutritionMealKind } from '../../types/nutrition'
import { normalizeDateValue } from '../dates'
import { isOneOf, isRecord } from '../guards'
import { isValidNutritionDraftIdentifier } from './draft-text'
import { parseNutritionMealKind } from './vocabulary'

/** Type guards for data from the server, from local storage and from forms. */

const MAX_LIST_TEXT_LENGTH = 100
const MAX_CACHE_OWNER_LENGTH = 160
/**
 * The zone is optional after a time, and can't follow a date alone. Digits aren't checked for
 * range here: "2026-12-30T25:00" matches, and Date.parse has to reject it.
 */
const ISO_TIMESTAMP = /^\d{4}-\d{2}-\d{2}(T\d{2}:\d{2}(:\d{2}(\.\d+)?)?(Z|[+-]\d{2}:\d{2})?)?$/

export { isRecord as isLocalRecord }

/**
 * `required` rejects only the empty string; a single space still passes.
 */
export function isLocalText(value: unknown, maxLength: number, required = false): value is string {
  return typeof value === 'string' && value.length <= maxLength && (!required || value !== '')
}

export function isNullableLocalText(value: unknown, maxLength: number): value is string | null {
  return value === null || isLocalText(value, maxLength, true)
}

/**
 * The upper limit counts the spaces at both ends, the lower one doesn't: " a " fails with a
 * minimum of 2.
 */
export function isLocalBoundedText(value: unknown, minLength: number, maxLength: number): value is string {
  return isLocalText(value, maxLength) && value.trim().length >= minLength
}

export function isLocalAmount(value: unknown, min: number, max: number): value is number {
  return typeof value === 'number' && value >= min && value <= max && Number.isFinite(value)
}

export function hasLocalMaximumDecimals(value: unknown, decimals: number): value is number {
  if (typeof value !== 'number' || !Number.isFinite(value)) return false
  // Multiplication leaves rounding errors, so an exact comparison would reject valid input: 0.29 *
  // 100 gives 28.999999999999996, which is close enough to 29. 200.125 with two decimals gives
  // 20012.5, which is 0.5 away and fails.
  const scaled = value * 10 ** decimals
  return Math.abs(scaled - Math.round(scaled)) < 1e-7
}

/**
 * An empty list passes. Duplicates are compared exactly, so two texts that differ only in case
 * count as different.
 */
export function isLocalRecipeTextList(value: unknown, maxItems: number): value is string[] {
  return (
    Array.isArray(value) &&
    value.length <= maxItems &&
    value.every(item => isLocalBoundedText(item, 1, MAX_LIST_TEXT_LENGTH)) &&
    new Set(value).size === value.length
  )
}

export function sameLocalTextArray(left: unknown, right: readonly string[]): left is string[] {
  return (
    Array.isArray(left) && left.length === right.length && right.every((text, index) => left[index] === text)
  )
}

export function isLocalNutritionIdentifier(value: unknown): value is string {
  return typeof value === 'string' && isValidNutritionDraftIdentifier(value)
}

export function isNullableNutritionIdentifier(value: unknown): value is string | null {
  return value === null || isLocalNutritionIdentifier(value)
}

export function isLocalCacheOwner(value: unknown): value is string {
  return isLocalText(value, MAX_CACHE_OWNER_LENGTH, true) && value === value.trim()
}

/** True for an ISO 8601 date, with or without a time. */
export function isIsoStorageTimestamp(value: unknown): value is string {
  // The pattern comes first, so that the first ten characters are sure to have the shape of a
  // date. They are checked separately because Date.parse may turn 30 February into a day in March.
  return (
    typeof value === 'string' &&
    ISO_TIMESTAMP.test(value) &&
    isValidLocalDate(value.slice(0, 10)) &&
    !Number.isNaN(Date.parse(value))
  )
}

export function isNullableIsoStorageTimestamp(value: unknown): value is string | null {
  return value === null || isIsoStorageTimestamp(value)
}

/** True for a timestamp in exactly the format of `toISOString`. */
export function isStrictIsoTimestamp(value: unknown): value is string {
  // The first check must stay first, because toISOString throws on an invalid date. "2026-12-30"
  // fails here: it becomes "2026-12-30T00:00:00.000Z".
  return isIsoStorageTimestamp(value) && new Date(value).toISOString() === value
}

export function isValidLocalDate(value: unknown): value is string {
  return typeof value === 'string' && normalizeDateValue(value) !== null
}

export function isNutritionMealKindValue(value: unknown): value is NutritionMealKind {
  return parseNutritionMealKind(value) !== null
}

export function isNutritionRecipeCreatorRole(value: unknown): value is 'coach' | 'canteen' | 'admin' {
  return isOneOf(['coach', 'canteen', 'admin'], value)
}

export function isNutritionRecipeVerificationRole(value: unknown): value is 'coach' | 'admin' | null {
  return value === null || isOneOf(['coach', 'admin'], value)
}

export function isNutritionRecipeRetirementRole(
  value: unknown,
): value is 'coach' | 'admin' | 'canteen' | null {
  return value === null || isOneOf(['coach', 'admin', 'canteen'], value)
}

/**
 * Returns the number by which stored drafts are sorted: the time of the last change in milliseconds. If it is
 * invalid, returns `fallback`, which is the position of the draft in the stored record.
 */
export function getNutritionDraftStorageOrder(value: unknown, fallback: number): number {
  return isIsoStorageTimestamp(value) ? Date.parse(value) : fallback
}

/** Returns a text for comparing the names of allergens and dishes, without regard to case. */
export function normalizeLocalComparableText(value: string): string {
  // The fixed locale keeps the result the same on devices with other language settings.
  return value.trim().toLocaleLowerCase('ru')
}
