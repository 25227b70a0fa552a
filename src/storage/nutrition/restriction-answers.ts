import { readJson, tryToStore, writeJson } from '../json-records'

/** A storage key consists of this prefix and the id of the user. */
const KEY_PREFIX = 'kaldrin.mobile.nutritionRestrictionAnswers.v1.'
/**
 * The number of answers that are kept. The oldest ones are deleted, and the coach is asked about them again.
 */
const MAX_ANSWERS = 1000

/**
 * Returns the restrictions of athletes that a coach has declared to be over, so that the coach is not asked
 * again.
 */
export function loadRestrictionAnswers(owner: string): string[] {
  const answers = readJson(KEY_PREFIX + owner, [])
  return Array.isArray(answers) ? answers.filter(answer => typeof answer === 'string') : []
}

export function addRestrictionAnswers(owner: string, answers: readonly string[]): void {
  const known = loadRestrictionAnswers(owner)
  tryToStore(() => writeJson(KEY_PREFIX + owner, [...new Set([...known, ...answers])].slice(-MAX_ANSWERS)))
}

export function clearRestrictionAnswers(owner: string): void {
  tryToStore(() => localStorage.removeItem(KEY_PREFIX + owner))
}
