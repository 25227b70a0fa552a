import { getReadinessDraftScope } from '../../lib/readiness/draft-scope'
import { findLatestFormDraftDay } from '../../storage/form-drafts'
import type { AppState } from '../common/state'

type Choice = Pick<AppState, 'readinessDateChosenOn' | 'readinessSelectedDate'>

/** The day that the questionnaire is about: the chosen one, else the one whose answers still wait to be sent. */
export function getShownReadinessDate(state: Choice & Pick<AppState, 'session'>, today: string): string {
  const chosen = getChosenReadinessDate(state, today)
  const scope = getReadinessDraftScope(state.session, today)
  return chosen ?? (scope && findLatestFormDraftDay(scope)) ?? today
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
