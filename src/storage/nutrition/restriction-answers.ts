import { readJson, tryToStore, writeJson } from '../json-records'

/** The owner follows as the server writes it. */
const PREFIX = 'kaldrin.mobile.nutritionRestrictionAnswers.v1.'
/** Whoever has said more is asked again about the oldest. */
const MOST = 1000

/** What a coach has said to be over, so that nobody is asked twice. */
export function loadRestrictionAnswers(owner: string): string[] {
  const answers = readJson(PREFIX + owner, [])
  return Array.isArray(answers) ? answers.filter(answer => typeof answer === 'string') : []
}

export function addRestrictionAnswers(owner: string, answers: readonly string[]): void {
  const known = loadRestrictionAnswers(owner)
  tryToStore(() => writeJson(PREFIX + owner, [...new Set([...known, ...answers])].slice(-MOST)))
}

export function clearRestrictionAnswers(owner: string): void {
  tryToStore(() => localStorage.removeItem(PREFIX + owner))
}
