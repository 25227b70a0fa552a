import type { NutritionMutationIntent } from '../../types/nutrition'
import { createId } from '../ids'

/**
 * The beginning of an ID. Most IDs identify a request, so that the server recognizes a repeated one.
 * "ingredient" is for a new ingredient of a recipe.
 */
type NutritionMutationPrefix =
  | 'order'
  | 'revision'
  | 'send'
  | 'accept'
  | 'issue'
  | 'intake'
  | 'daily-target'
  | 'week'
  | 'template'
  | 'canteen'
  | 'invitation'
  | 'recipe'
  | 'ingredient'

export function createNutritionMutationId(prefix: NutritionMutationPrefix): string {
  return createId(`nutrition-${prefix}`)
}

/**
 * Returns the fingerprint and the idempotency key for a request. Keeps the key of the previous attempt if the
 * payload is the same. Otherwise the server would apply the request again if only its response was lost.
 */
export function getOrCreateNutritionIntent(
  intent: NutritionMutationIntent | null | undefined,
  payload: unknown,
  prefix: NutritionMutationPrefix,
): NutritionMutationIntent {
  const fingerprint = createNutritionDraftPayloadFingerprint(payload)
  const isSame = intent?.fingerprint === fingerprint && intent.idempotencyKey !== ''
  return isSame ? intent : { fingerprint, idempotencyKey: createNutritionMutationId(prefix) }
}

/**
 * Returns a hash of the payload's JSON text, which also depends on the order of the fields. Local storage
 * contains such hashes: if the result changed, a repeated request would get a new idempotency key.
 */
export function createNutritionDraftPayloadFingerprint(value: unknown): string {
  const text = JSON.stringify(value) ?? ''
  let first = 0x811c9dc5
  let second = 0x9e3779b9
  for (let index = 0; index < text.length; index += 1) {
    const unit = text.charCodeAt(index)
    first = Math.imul(first ^ unit, 0x01000193) >>> 0
    second = Math.imul(second ^ unit, 0x85ebca6b) >>> 0
  }
  return `nutrition-draft-v1-${text.length}-${first.toString(16)}-${second.toString(16)}`
}
