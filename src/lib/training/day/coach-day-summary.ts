/*
 * Builds the figures a coach sees for one athlete and date. The plans of the day are turned into
 * block executions and pooled in one list, so the statuses, counts and loads describe the same
 * blocks. A day without plans still gives a full record, with the status `no-plan`.
 */
import type { HasSnapshot } from '../../../types/snapshot'
import type { CoachDaySummary, ExecutionDisplayCompletion } from '../../../types/training-day'
import { readinessLocale } from '../../copy-language'
import { getExecutionPlanGroups } from '../plans/plan-selectors'
import { sessionCancellationCopy } from '../plans/session-cancellation.copy'
import { getCoachDiaryEntriesForAthleteDate } from '../training-records'
import { getBlockExecutions } from './block-executions'
import {
  countExecutionStatuses,
  getCoachTodayDayStatusLabel,
  summarizeExecutionStatuses,
} from './execution-status'
import { getBlockTotals, getPlansOfDay, sumLoads } from './execution-totals'

/**
 * Summarizes one athlete's day over all its plans. Work that was done before a session was cancelled counts
 * in the actual load, but the session adds no planned load and no open blocks.
 */
export function getCoachDaySummary(
  state: HasSnapshot,
  athleteId: string,
  date: string,
  language = readinessLocale(),
): CoachDaySummary {
  // Plans whose sessions are all cancelled stay in this list, so that the day can be labelled as
  // cancelled. `planCount` leaves them out.
  const plans = getPlansOfDay(state, athleteId, date)
  const groups = getExecutionPlanGroups(plans)
  const executions = groups.flatMap(({ plan }) => getBlockExecutions(state, plan))
  const { completion, statuses, ...sums } = getBlockTotals(executions)

  const blocks = countExecutionStatuses(statuses, 'block')
  // `completion` counts in the unit it names. If that is blocks, its numbers must not pass for
  // exercise counts.
  const exercises = completion.unit === 'exercise' ? completion : NO_EXERCISES
  const status = statuses.length > 0 ? summarizeExecutionStatuses(statuses) : 'no-plan'
  // A day with nothing but cancelled sessions keeps the status `no-plan`, and its label names the
  // cancellation. One active block is enough to bring back the usual status and label.
  const isCancelled = statuses.length === 0 && plans.some(({ day }) => day.cancelledSessions?.length)
  return {
    ...sums,
    status,
    statusLabel: isCancelled
      ? sessionCancellationCopy[language].cancelled
      : getCoachTodayDayStatusLabel(status, date),
    planCount: plans.filter(plan => plan.day.sessions.length > 0).length,
    sessionCount: groups.reduce((count, { plan }) => count + plan.day.sessions.length, 0),
    templateNames: [...new Set(plans.map(plan => plan.templateName).filter(Boolean))],
    completion,
    blockCount: blocks.totalCount,
    completedBlockCount: blocks.completedCount,
    partialBlockCount: blocks.partialCount,
    missedBlockCount: blocks.missedCount,
    exerciseCount: exercises.totalCount,
    completedExerciseCount: exercises.completedCount,
    partialExerciseCount: exercises.partialCount,
    missedExerciseCount: exercises.missedCount,
    manualActualLoad: sumLoads(executions, execution => execution.reportedLoad),
    deviceConfirmedLoad: sumLoads(executions, execution => execution.confirmedLoad),
    hasCoachCorrection: sums.loadSource === 'correction',
    latestDiaryEntry: getCoachDiaryEntriesForAthleteDate(state, athleteId, date)[0] ?? null,
  }
}

/**
 * Can stand below the function that uses it, because it is read when that function runs, after the
 * module has loaded.
 */
const NO_EXERCISES: ExecutionDisplayCompletion = countExecutionStatuses([], 'exercise')
