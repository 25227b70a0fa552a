import { MOBILE_NUTRITION_SAFETY_MAX_VISITED_NODES } from '../../../types/nutrition'
import { normalizeNutritionSafetyText } from './safety-text'
import { NUTRITION_UNSAFE_TEXT_PATTERNS } from './unsafe-text-patterns'

/** Looks through every text of a document, names of fields apart. One too large to be looked through is unsafe too. */
export function containsUnsafeNutritionText(value: unknown): boolean {
  const waiting = [value]
  const seen = new Set<object>()
  let taken = 0
  while (waiting.length > 0 && taken < MOBILE_NUTRITION_SAFETY_MAX_VISITED_NODES) {
    const next = waiting.pop()
    taken += 1
    if (typeof next === 'string') {
      const text = normalizeNutritionSafetyText(next)
      if (NUTRITION_UNSAFE_TEXT_PATTERNS.some(pattern => pattern.test(text))) return true
    } else if (typeof next === 'object' && next !== null && !seen.has(next)) {
      seen.add(next)
      for (const part of Object.values(next)) waiting.push(part)
    }
  }
  return taken >= MOBILE_NUTRITION_SAFETY_MAX_VISITED_NODES
}
