import {
  type CoachDiaryInboxSignal,
  getCoachDiaryInboxSignals,
  type InboxState,
} from '../../lib/coach-review/inbox'
import type { AppState } from '../common/state'

type DayState = InboxState & Pick<AppState, 'coachDiaryInboxSignalId' | 'selectedDayDate'>

export function getReportsOfDay(state: DayState): CoachDiaryInboxSignal[] {
  return getCoachDiaryInboxSignals(state).filter(({ trainingDate }) => trainingDate === state.selectedDayDate)
}

/** The report that the inbox shows: one of the chosen day. */
export function findOpenReport(state: DayState): CoachDiaryInboxSignal | undefined {
  return getReportsOfDay(state).find(({ id }) => id === state.coachDiaryInboxSignalId)
}
