import { addDays, isJustPastMidnight } from '../../lib/dates'
import { getReadinessDraftScope } from '../../lib/readiness/draft-scope'
import { getReadinessEntryForDate } from '../../lib/readiness/readiness-day'
import { isDayLoaded } from '../../lib/training/day-coverage'
import { findLatestFormDraftDay, loadFormDraft } from '../../storage/form-drafts'
import { findPendingReadiness } from '../../sync/pending-readiness'
import type { AppState } from '../common/state'

type Choice = Pick<AppState, 'readinessDateChosenOn' | 'readinessSelectedDate'>
type DayState = Pick<AppState, 'data' | 'isOnline' | 'queue' | 'session'>

/** The day that the questionnaire is about; at midnight the answers of the evening do not go from under the fingers. */
export function getShownReadinessDate(state: Choice & Pick<AppState, 'session'>, today: string): string {
  const yesterday = addDays(today, -1)
  const isHeld = isJustPastMidnight() && findUnsentReadinessDay(state, today) === yesterday
  return getChosenReadinessDate(state, today) ?? (isHeld ? yesterday : today)
}

/** The day whose answers were typed last and never sent. */
export function findUnsentReadinessDay({ session }: Pick<AppState, 'session'>, today: string): string | null {
  const scope = getReadinessDraftScope(session, today)
  return scope && findLatestFormDraftDay(scope)
}

/**
 * Whether the phone holds what the server has saved of a day, or that there is nothing: a check-in that looks as if it
 * had never been made would be written over. This morning's questions never wait for the network, nor do yesterday's
 * without one.
 */
export function canAnswerDay(state: DayState, date: string, today: string): boolean {
  const athleteId = state.session.user?.athleteId
  const scope = getReadinessDraftScope(state.session, date)
  return (
    date === today ||
    (!state.isOnline && date === addDays(today, -1)) ||
    getReadinessEntryForDate(state, athleteId, date) !== null ||
    findPendingReadiness(state, date) !== null ||
    (scope !== null && loadFormDraft(scope) !== null) ||
    isDayLoaded(state, athleteId, date, 'readiness')
  )
}

/**
 * What was today when it was chosen is not held on to after midnight, or the next morning would be written over it.
 */
export function getChosenReadinessDate(
  { readinessDateChosenOn, readinessSelectedDate: chosen }: Choice,
  today: string,
): string | null {
  const hasPassed = chosen === readinessDateChosenOn && chosen !== today
  return chosen && !hasPassed ? chosen : null
}
