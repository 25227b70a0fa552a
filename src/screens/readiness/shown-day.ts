import { getReadinessDraftScope } from '../../lib/readiness/draft-scope'
import { findLatestFormDraftDay } from '../../storage/form-drafts'
import type { AppState } from '../common/state'

type State = Pick<AppState, 'readinessDateChosenOn' | 'readinessSelectedDate' | 'session'>

/**
 * The day that the questionnaire is about: the chosen one, else the one whose answers still wait to be sent. What
 * was today when it was chosen is not held on to after midnight, or the next morning would be written over it.
 */
export function getShownReadinessDate(state: State, today: string): string {
  const { readinessDateChosenOn, readinessSelectedDate: chosen, session } = state
  const hasPassed = chosen === readinessDateChosenOn && chosen !== today
  if (chosen && !hasPassed) return chosen
  const scope = getReadinessDraftScope(session, today)
  return (scope && findLatestFormDraftDay(scope)) ?? today
}
