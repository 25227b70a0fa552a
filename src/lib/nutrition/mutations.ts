import type { NutritionMutationIntent } from '../../types/nutrition'
import { createId } from '../ids'

/** Names the write, for its idempotency key or in its body. */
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

/** While the payload stays the same, a repeat of a write that got no answer goes out under the same key. */
export function renewNutritionIntent(
  intent: NutritionMutationIntent | null | undefined,
  payload: unknown,
  prefix: NutritionMutationPrefix,
): NutritionMutationIntent {
  const fingerprint = createNutritionDraftPayloadFingerprint(payload)
  const isSame = intent?.fingerprint === fingerprint && intent.idempotencyKey !== ''
  return isSame ? intent : { fingerprint, idempotencyKey: createNutritionMutationId(prefix) }
}

/** Tells two payloads apart by their JSON text, so the order of their fields counts. */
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
