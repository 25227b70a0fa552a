/*
 * Pins the stored form of payload fingerprints and checks when a request keeps its idempotency
 * key.
 */
import { expect, it } from 'vitest'
import { createNutritionDraftPayloadFingerprint, getOrCreateNutritionIntent } from './mutations'

// The number after "v1" is the length of the JSON text: 2 for `{}`, and 5 for "abc" because its
// quotes count.
it.each([
  [{}, 'nutrition-draft-v1-2-5465b825-4c6d42b9'],
  ['abc', 'nutrition-draft-v1-5-b6413aeb-e669909f'],
])('the fingerprint of %j stays the same, because local storage contains it', (value, fingerprint) => {
  expect(createNutritionDraftPayloadFingerprint(value)).toBe(fingerprint)
})

it('a repeated request keeps its idempotency key, and one with another payload gets a new key', () => {
  const first = getOrCreateNutritionIntent(null, { grams: 150 }, 'order')
  expect(first.idempotencyKey).toMatch(/^nutrition-order-/)
  // `toBe` requires the same intent object, not just an equal key.
  expect(getOrCreateNutritionIntent(first, { grams: 150 }, 'order')).toBe(first)
  expect(getOrCreateNutritionIntent(first, { grams: 151 }, 'order').idempotencyKey).not.toBe(
    first.idempotencyKey,
  )
})
