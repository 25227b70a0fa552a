import type { AthleteDiaryRestriction, AthleteSessionDiary, CoachDiaryResponse } from '../../types/diary'
import { isDiaryRestriction } from './athlete-session-diary'

/**
 * Whether the coach who gave this answer had read the pain or restriction that the report tells of now. A report waits
 * for an answer until one of its answers has. Time says nothing of it: a report is newer after each correction, and
 * after each receipt of an answer. An answer that does not say what was read counts for whatever the report says.
 */
export function hasReadPain(
  answer: Pick<CoachDiaryResponse, 'readRestriction'>,
  diary: Pick<AthleteSessionDiary, 'restriction'>,
): boolean {
  return diary.restriction === null || hasReadReport(answer, diary) !== false
}

/** Whether it was given to what the report says now, of a pain or of none; null for an answer that does not say. */
export function hasReadReport(
  { readRestriction }: Pick<CoachDiaryResponse, 'readRestriction'>,
  { restriction }: Pick<AthleteSessionDiary, 'restriction'>,
): boolean | null {
  if (readRestriction === undefined) return null
  return writeRestriction(readRestriction) === writeRestriction(restriction)
}

/** It only takes load off: neither what the report says by then nor a colleague's answer holds it back. */
export function isContactStop(answer: { decision: unknown } | null | undefined): boolean {
  return answer?.decision === 'stop_contact_work'
}

const CHOICES: readonly (keyof AthleteDiaryRestriction)[] = ['bodyArea', 'side', 'change', 'impact']

/** As the form of an answer holds it: empty when the report tells of none. */
export function writeRestriction(restriction: AthleteDiaryRestriction | null): string {
  return restriction ? CHOICES.map(choice => restriction[choice]).join(' ') : ''
}

export function parseRestriction(text: string): AthleteDiaryRestriction | null {
  const values = text.split(' ')
  const restriction = Object.fromEntries(CHOICES.map((choice, index) => [choice, values[index]]))
  return isDiaryRestriction(restriction) ? restriction : null
}
