import { isRecord } from '../../lib/guards'
import { isLocalText } from '../../lib/nutrition/type-guards'
import type { NutritionMutationIntent } from '../../types/nutrition'
import { readJson, tryToStore, writeJson } from '../json-records'

export const NUTRITION_COACH_DRAFTS_KEY_PREFIX = 'kaldrin.mobile.nutritionCoachDrafts.v1.'
export const NUTRITION_CANTEEN_CREATE_INTENT_KEY_PREFIX = 'kaldrin.mobile.nutritionCanteenCreateIntent.v1.'
export const NUTRITION_RECIPE_CATALOG_CACHE_KEY_PREFIX = 'kaldrin.mobile.nutritionRecipeCatalog.v1.'

/** Stored drafts with another version are ignored. */
export const NUTRITION_COACH_DRAFTS_VERSION = 1
/** A stored catalog with another version is ignored. */
export const NUTRITION_RECIPE_CATALOG_CACHE_VERSION = 1

/** If a user has more drafts, only the newest are kept. */
export const MAX_NUTRITION_COACH_DRAFTS = 40
/** A larger catalog can be used, but is not stored. */
export const MAX_NUTRITION_RECIPE_CATALOG_RECIPES = 1_000
export const MAX_NUTRITION_RECIPE_VERSIONS_PER_RECIPE = 100

const MAX_FINGERPRINT_LENGTH = 128
const MAX_KEY_LENGTH = 256

export function getNutritionCoachDraftsKey(ownerUserId: string): string {
  return NUTRITION_COACH_DRAFTS_KEY_PREFIX + encodeURIComponent(ownerUserId)
}

export function getNutritionCanteenCreateIntentKey(ownerUserId: string): string {
  return NUTRITION_CANTEEN_CREATE_INTENT_KEY_PREFIX + encodeURIComponent(ownerUserId)
}

/** Keys of one user's canteens differ only after the colon, so that all can be deleted together. */
export function getNutritionRecipeCatalogCacheKey(ownerUserId: string, canteenId: string): string {
  const owner = encodeURIComponent(ownerUserId)
  return `${NUTRITION_RECIPE_CATALOG_CACHE_KEY_PREFIX}${owner}:${encodeURIComponent(canteenId)}`
}

export function clearNutritionCoachDrafts(ownerUserId: string | null): void {
  if (ownerUserId) localStorage.removeItem(getNutritionCoachDraftsKey(ownerUserId))
}

/** Returns the creation of a canteen that the server has not confirmed yet. */
export function loadNutritionCanteenCreateIntent(ownerUserId: string | null): NutritionMutationIntent | null {
  const stored = ownerUserId ? readJson(getNutritionCanteenCreateIntentKey(ownerUserId), null) : null
  if (!isRecord(stored)) return null
  const { fingerprint, idempotencyKey } = stored
  return isLocalText(fingerprint, MAX_FINGERPRINT_LENGTH, true) &&
    isLocalText(idempotencyKey, MAX_KEY_LENGTH, true)
    ? { fingerprint, idempotencyKey }
    : null
}

/**
 * Returns false if the intent was not stored. Without it, a repeated request would create a second canteen.
 */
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
