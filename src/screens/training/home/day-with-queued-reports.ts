import { getCoachDayCleanSummary } from '../../../lib/training/day/coach-day-data'
import { getAssignedPlansForDate } from '../../../lib/training/plans/plan-selectors'
import {
  getQueuedReportsOfPlan,
  getQueueStatus,
  withQueuedReportsOfPlan,
} from '../../../lib/training/report/queued-reports'
import type { CoachDayData } from '../../../types/training-day'
import type { AppState } from '../../common/state'
import { REPORT_STATUSES } from '../report/session-report-state'

/**
 * Returns the data of an athlete's day, including reports that are still in the queue. The status then says
 * that they are not sent yet.
 */
export function getDayWithQueuedReports(
  state: Pick<AppState, 'data' | 'queue' | 'session'>,
  athleteId: string,
  date: string,
): CoachDayData {
  const plans = getAssignedPlansForDate(state, athleteId, date)
  const queued = plans.flatMap(plan => getQueuedReportsOfPlan(state, plan))
  const day = getCoachDayCleanSummary(plans.reduce(withQueuedReportsOfPlan, state), athleteId, date)
  const queueStatus = getQueueStatus(queued)
  if (!queueStatus) return day

  const { answeredBlockCount, blockCount, statusLabel } = day.summary
  const { text } = REPORT_STATUSES[queueStatus]
  // Adds the status of the queue to that of the day if the reports don't cover all blocks.
  const label = answeredBlockCount === blockCount ? text : `${statusLabel} · ${text.toLowerCase()}`
  return { ...day, summary: { ...day.summary, statusLabel: label } }
}
