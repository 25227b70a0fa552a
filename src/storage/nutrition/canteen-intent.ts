import { isRecord } from '../../lib/guards'
import { isLocalText } from '../../lib/nutrition/type-guards'
import type { NutritionMutationIntent } from '../../types/nutrition'
import { readJson, tryToStore, writeJson } from '../json-records'

export const NUTRITION_CANTEEN_CREATE_INTENT_KEY_PREFIX = 'kaldrin.mobile.nutritionCanteenCreateIntent.v1.'

const MAX_FINGERPRINT_LENGTH = 128
const MAX_KEY_LENGTH = 256

export function getNutritionCanteenCreateIntentKey(ownerUserId: string): string {
  return NUTRITION_CANTEEN_CREATE_INTENT_KEY_PREFIX + encodeURIComponent(ownerUserId)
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
