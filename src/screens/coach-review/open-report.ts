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

/** A team has thousands of reports in a season, and each render asks for those of a day. */
const groupByDay = memoize((signals: CoachDiaryInboxSignal[]) =>
  groupBy(signals, ({ trainingDate }) => trainingDate),
)

/** The report that the inbox shows: one of the chosen day. */
export function findOpenReport(state: DayState): CoachDiaryInboxSignal | undefined {
  return getReportsOfDay(state).find(({ id }) => id === state.coachDiaryInboxSignalId)
}
