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

/** The athlete's own day with what waits on this phone: it was reported, although nobody else knows of it yet. */
export function readOwnDay(
  state: Pick<AppState, 'data' | 'queue' | 'session'>,
  athleteId: string,
  date: string,
): CoachDayData {
  const plans = getAssignedPlansForDate(state, athleteId, date)
  const queued = plans.flatMap(plan => getQueuedReportsOfPlan(state, plan))
  const day = getCoachDayCleanSummary(plans.reduce(withQueuedReportsOfPlan, state), athleteId, date)
  const waiting = getQueueStatus(queued)
  if (!waiting) return day

  const { answeredBlockCount, blockCount, statusLabel } = day.summary
  const { text } = REPORT_STATUSES[waiting]
  // Beside a session that was not reported, what waits is only half of the day.
  const label = answeredBlockCount === blockCount ? text : `${statusLabel} · ${text.toLowerCase()}`
  return { ...day, summary: { ...day.summary, statusLabel: label } }
}
