import type { AthleteDiaryRestriction, AthleteSessionDiary, CoachDiaryResponse } from '../../types/diary'
import { isDiaryRestriction } from './athlete-session-diary'

/**
 * True if the coach who gave this response had read the pain or restriction that the diary now contains.
 * Compares the contents, not the times: a report also gets a new time when it is corrected or when a response
 * is acknowledged. Also true for older responses, which don't contain what their coach had read.
 */
export function isPainReadByCoach(
  answer: Pick<CoachDiaryResponse, 'readRestriction'>,
  diary: Pick<AthleteSessionDiary, 'restriction'>,
): boolean {
  return diary.restriction === null || isRestrictionReadByCoach(answer, diary) !== false
}

/**
 * True if the coach had read the same restriction (or none) as the diary now contains. Null for a response
 * that doesn't say what its coach had read.
 */
export function isRestrictionReadByCoach(
  { readRestriction }: Pick<CoachDiaryResponse, 'readRestriction'>,
  { restriction }: Pick<AthleteSessionDiary, 'restriction'>,
): boolean | null {
  if (readRestriction === undefined) return null
  return serializeRestriction(readRestriction) === serializeRestriction(restriction)
}

/**
 * True if a coach response is a contact stop: it forbids contact training. Such a response is always sent,
 * even if the report has changed or another coach has responded, because it can only reduce the load.
 */
export function isContactStop(answer: { decision: unknown } | null | undefined): boolean {
  return answer?.decision === 'stop_contact_work'
}

const CHOICES: readonly (keyof AthleteDiaryRestriction)[] = ['bodyArea', 'side', 'change', 'impact']

/** Returns the restriction as text for a form field, "" for none. */
export function serializeRestriction(restriction: AthleteDiaryRestriction | null): string {
  return restriction ? CHOICES.map(choice => restriction[choice]).join(' ') : ''
}

export function parseRestriction(text: string): AthleteDiaryRestriction | null {
  const values = text.split(' ')
  const restriction = Object.fromEntries(CHOICES.map((choice, index) => [choice, values[index]]))
  return isDiaryRestriction(restriction) ? restriction : null
}
