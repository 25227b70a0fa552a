import {
  type CoachDiaryInboxSignal,
  getCoachDiaryInboxSignals,
  type InboxState,
} from '../../lib/coach-review/inbox'
import { groupBy } from '../../lib/lists'
import { memoize } from '../../lib/memoize'
import type { AppState } from '../common/state'

type DayState = InboxState & Pick<AppState, 'coachDiaryInboxSignalId' | 'selectedDayDate'>

export function getReportsOfDay(state: DayState): readonly CoachDiaryInboxSignal[] {
  return groupByDay(getCoachDiaryInboxSignals(state)).get(state.selectedDayDate) ?? []
}

/**
 * Groups the reports by training date. The result is cached, because every render needs it, and a team has
 * thousands of reports in a season.
 */
const groupByDay = memoize((signals: CoachDiaryInboxSignal[]) =>
  groupBy(signals, ({ trainingDate }) => trainingDate),
)

/** Returns the report that is open in the inbox. It must belong to the selected day. */
export function findOpenReport(state: DayState): CoachDiaryInboxSignal | undefined {
  return getReportsOfDay(state).find(({ id }) => id === state.coachDiaryInboxSignalId)
}
