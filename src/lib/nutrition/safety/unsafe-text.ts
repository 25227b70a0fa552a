import { MOBILE_NUTRITION_SAFETY_MAX_VISITED_NODES } from '../../../types/nutrition'
import { normalizeNutritionSafetyText } from './safety-text'
import { NUTRITION_UNSAFE_TEXT_PATTERNS } from './unsafe-text-patterns'

/**
 * True if the value contains an unsafe text at any depth. Ignores the names of fields. A value that is too
 * large to be checked completely counts as unsafe.
 */
export function containsUnsafeNutritionText(value: unknown): boolean {
  const remaining = [value]
  const seen = new Set<object>()
  let visitedCount = 0
  while (remaining.length > 0 && visitedCount < MOBILE_NUTRITION_SAFETY_MAX_VISITED_NODES) {
    const next = remaining.pop()
    visitedCount += 1
    if (typeof next === 'string') {
      const text = normalizeNutritionSafetyText(next)
      if (NUTRITION_UNSAFE_TEXT_PATTERNS.some(pattern => pattern.test(text))) return true
    } else if (typeof next === 'object' && next !== null && !seen.has(next)) {
      seen.add(next)
      for (const part of Object.values(next)) remaining.push(part)
    }
  }
  return visitedCount >= MOBILE_NUTRITION_SAFETY_MAX_VISITED_NODES
}
