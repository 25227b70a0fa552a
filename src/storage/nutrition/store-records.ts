import { isRecord } from '../../lib/guards'
import { isLocalText } from '../../lib/nutrition/shapes'
import type { NutritionMutationIntent } from '../../types/nutrition'
import { readJson, tryToStore, writeJson } from '../json-records'

export const NUTRITION_COACH_DRAFTS_KEY_PREFIX = 'kaldrin.mobile.nutritionCoachDrafts.v1.'
export const NUTRITION_CANTEEN_CREATE_INTENT_KEY_PREFIX = 'kaldrin.mobile.nutritionCanteenCreateIntent.v1.'
export const NUTRITION_RECIPE_CATALOG_CACHE_KEY_PREFIX = 'kaldrin.mobile.nutritionRecipeCatalog.v1.'

/** A stored record of another version reads as no drafts. */
export const NUTRITION_COACH_DRAFTS_VERSION = 1
/** A stored catalog of another version reads as no catalog. */
export const NUTRITION_RECIPE_CATALOG_CACHE_VERSION = 1

/** The newest drafts of an owner that survive a load or a save. */
export const MAX_NUTRITION_COACH_DRAFTS = 40
/** A larger catalog is used but not stored. */
export const MAX_NUTRITION_RECIPE_CATALOG_RECIPES = 1_000
export const MAX_NUTRITION_RECIPE_VERSIONS_PER_RECIPE = 100

const LONGEST_FINGERPRINT = 128
const LONGEST_KEY = 256

export function getNutritionCoachDraftsKey(ownerUserId: string): string {
  return NUTRITION_COACH_DRAFTS_KEY_PREFIX + encodeURIComponent(ownerUserId)
}

export function getNutritionCanteenCreateIntentKey(ownerUserId: string): string {
  return NUTRITION_CANTEEN_CREATE_INTENT_KEY_PREFIX + encodeURIComponent(ownerUserId)
}

/** The part up to the colon finds every catalog of one owner. */
export function getNutritionRecipeCatalogCacheKey(ownerUserId: string, canteenId: string): string {
  const owner = encodeURIComponent(ownerUserId)
  return `${NUTRITION_RECIPE_CATALOG_CACHE_KEY_PREFIX}${owner}:${encodeURIComponent(canteenId)}`
}

export function clearNutritionCoachDrafts(ownerUserId: string | null): void {
  if (ownerUserId) localStorage.removeItem(getNutritionCoachDraftsKey(ownerUserId))
}

/** The creation of a canteen that the server has not confirmed yet. */
export function loadNutritionCanteenCreateIntent(ownerUserId: string | null): NutritionMutationIntent | null {
  const stored = ownerUserId ? readJson(getNutritionCanteenCreateIntentKey(ownerUserId), null) : null
  if (!isRecord(stored)) return null
  const { fingerprint, idempotencyKey } = stored
  return isLocalText(fingerprint, LONGEST_FINGERPRINT, true) && isLocalText(idempotencyKey, LONGEST_KEY, true)
    ? { fingerprint, idempotencyKey }
    : null
}

/** False when nothing was stored: without the intent a repeated creation would make a second canteen. */
export function saveNutritionCanteenCreateIntent(
  intent: NutritionMutationIntent,
  ownerUserId: string | null,
): boolean {
  if (!ownerUserId) return false
  return tryToStore(() => writeJson(getNutritionCanteenCreateIntentKey(ownerUserId), intent))
}

export function clearNutritionCanteenCreateIntent(ownerUserId: string | null): void {
  if (ownerUserId) localStorage.removeItem(getNutritionCanteenCreateIntentKey(ownerUserId))
}
