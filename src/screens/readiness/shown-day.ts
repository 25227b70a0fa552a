import { addDays, isFirstHourOfDay } from '../../lib/dates'
import { getReadinessDraftScope } from '../../lib/readiness/draft-scope'
import { getReadinessEntryForDate } from '../../lib/readiness/readiness-day'
import { isDayLoaded } from '../../lib/training/day-coverage'
import { findLatestFormDraftDay, loadFormDraft } from '../../storage/form-drafts'
import { findPendingReadiness } from '../../sync/pending-readiness'
import type { AppState } from '../common/state'

type DateSelection = Pick<AppState, 'readinessDateChosenOn' | 'readinessSelectedDate'>
type DayState = Pick<AppState, 'data' | 'isOnline' | 'queue' | 'session'>

/**
 * Returns the day of the readiness form: the selected day, otherwise today. In the first hour after midnight,
 * returns yesterday if it has unsent answers, so that the form doesn't change while the athlete is typing.
 */
export function getShownReadinessDate(
  state: DateSelection & Pick<AppState, 'session'>,
  today: string,
): string {
  const yesterday = addDays(today, -1)
  const isYesterdayUnfinished = isFirstHourOfDay() && findUnsentReadinessDay(state, today) === yesterday
  return getSelectedReadinessDate(state, today) ?? (isYesterdayUnfinished ? yesterday : today)
}

/** Returns the day of the newest answers that were typed but never sent. */
export function findUnsentReadinessDay({ session }: Pick<AppState, 'session'>, today: string): string | null {
  const scope = getReadinessDraftScope(session, today)
  return scope && findLatestFormDraftDay(scope)
}

/**
 * True if the form of the day may be shown. The day must be loaded, because the athlete could otherwise
 * replace a saved entry without seeing it. Today's form never waits for the server, nor does yesterday's
 * while the phone is offline.
 */
export function canShowReadinessForm(state: DayState, date: string, today: string): boolean {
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
 * Returns the selected day, or null. If today was selected, the selection ends at midnight: otherwise the
 * next morning's answers would replace those of the day before.
 */
export function getSelectedReadinessDate(
  { readinessDateChosenOn, readinessSelectedDate: selectedDate }: DateSelection,
  today: string,
): string | null {
  const isOutdated = selectedDate === readinessDateChosenOn && selectedDate !== today
  return selectedDate && !isOutdated ? selectedDate : null
}
