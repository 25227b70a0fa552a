/**
 * Works out from reports and corrections how far exercises and blocks were done. Device workouts are not
 * included: for the complete status, use `block-executions.ts`.
 */
import type { AthleteSessionDiary } from '../../../types/diary'
import type { ActualValues, AssignedBlock, ExecutionResult, ExerciseResult } from '../../../types/training'
import type {
  CoachDayStatus,
  CoachDaySummary,
  ExecutionDayStatus,
  ExecutionDisplayCompletion,
  ExecutionStatus,
} from '../../../types/training-day'
import { todayValue } from '../../dates'
import { isDefined } from '../../guards'
import { readReportedDiary } from '../report/session-notes'
import { getExerciseResult } from '../training-records'

const STATUS_LABELS: Record<ExecutionStatus, string> = {
  completed: 'Выполнено',
  partial: 'Частично',
  missed: 'Не выполнено',
}

/** Returns "Предстоит" ("upcoming") instead of "not done" if `dayDate` is in the future. */
export function getExecutionDayStatusLabel(
  status: ExecutionDayStatus | CoachDayStatus,
  dayDate?: string,
): string {
  if (status === 'missed' && dayDate !== undefined && dayDate > todayValue()) return 'Предстоит'
  return status === 'completed' || status === 'partial' ? STATUS_LABELS[status] : STATUS_LABELS.missed
}

/**
 * Returns the state classes of a day's status. Until the day is over, `is-unfinished` turns the red of
 * `is-missed` into gray.
 */
export function getDayStatusClass(status: ExecutionDayStatus | CoachDayStatus, dayDate: string): string {
  return status === 'missed' && dayDate >= todayValue() ? 'is-missed is-unfinished' : `is-${status}`
}

/**
 * True if nothing is done today yet, and not everything was reported as missed. "Not done" would then sound
 * like a failure, so coaches only see "0/9" until the day is over.
 */
export function isTodayStillOpen(
  {
    answeredBlockCount,
    blockCount,
    completion,
    status,
  }: Pick<CoachDaySummary, 'answeredBlockCount' | 'blockCount' | 'completion' | 'status'>,
  dayDate: string,
): boolean {
  return (
    status === 'missed' &&
    answeredBlockCount < blockCount &&
    completion.totalCount > 0 &&
    dayDate === todayValue()
  )
}

/**
 * Returns the status that follows from a text like "0/9" alone. The status of the day can differ: exercises can
 * be partly done, or blocks without exercises can be open.
 */
export function getStatusOfCounts({
  completedCount,
  totalCount,
}: Pick<ExecutionDisplayCompletion, 'completedCount' | 'totalCount'>): ExecutionStatus {
  if (completedCount === 0) return 'missed'
  return completedCount < totalCount ? 'partial' : 'completed'
}

export function getCoachTodayDayStatusLabel(status: CoachDayStatus, dayDate?: string): string {
  return status === 'no-plan' ? 'Нет плана' : getExecutionDayStatusLabel(status, dayDate)
}

export function getExecutionExerciseStatus(row: ExerciseResult | null): ExecutionStatus {
  if (!row) return 'missed'
  if (row.completed) return 'completed'
  return hasExerciseResultDetails(row) ? 'partial' : 'missed'
}

/**
 * Returns how far a block was done, or null if nothing was reported. A coach's correction counts first: it is
 * always newer than the report, because a new report removes it. Next comes the diary, which is about the
 * whole session, then the report of the block itself.
 */
export function getExecutionBlockStatus(
  block: AssignedBlock,
  result: ExecutionResult | null,
  diary: AthleteSessionDiary | null = result && readReportedDiary(result),
): ExecutionStatus | null {
  if (result?.latestCorrection) return getCorrectedStatus(block, result)
  if (diary) return getDiaryStatus(diary)
  return result && getStatusWithoutDiary(block, result)
}

/** Returns "completed" for a session that was done with changes. */
export function getDiaryStatus({ completion }: AthleteSessionDiary): ExecutionStatus {
  return completion === 'modified' ? 'completed' : completion
}

export function summarizeExecutionStatuses(statuses: readonly ExecutionStatus[]): ExecutionStatus {
  if (statuses.length > 0 && statuses.every(status => status === 'completed')) return 'completed'
  return statuses.some(status => status !== 'missed') ? 'partial' : 'missed'
}

export function countExecutionStatuses(
  statuses: readonly ExecutionStatus[],
  unit: ExecutionDisplayCompletion['unit'],
  uncountedOpenCount = 0,
): ExecutionDisplayCompletion {
  const count = (status: ExecutionStatus): number => statuses.filter(item => item === status).length
  return {
    unit,
    completedCount: count('completed'),
    partialCount: count('partial'),
    missedCount: count('missed'),
    totalCount: statuses.length,
    uncountedOpenCount,
  }
}

/** True if the whole block was marked as done. Each of its exercises then counts as done. */
export function isCompletedWithoutExerciseRows(result: ExecutionResult | null): boolean {
  return result?.completed === true && !result.exerciseResults?.length
}

/** Returns 0 for today, 1 for a later day, 2 for a past day. */
export function getExecutionDateRank(dayDate: string, today: string): 0 | 1 | 2 {
  if (dayDate === today) return 0
  return dayDate > today ? 1 : 2
}

/**
 * Returns the status of a block that a coach has corrected. If it has exercise results, only these count: the
 * minutes and RPE of the block come from the diary of the whole session.
 */
function getCorrectedStatus({ exercises }: AssignedBlock, result: ExecutionResult): ExecutionStatus {
  if (exercises?.length && result.exerciseResults?.length) {
    return summarizeExecutionStatuses(
      exercises.map(({ id }) => getExecutionExerciseStatus(getExerciseResult(result, id))),
    )
  }
  if (result.completed) return 'completed'
  return hasActualValue(result) ? 'partial' : 'missed'
}

/**
 * Returns the status of a block that was reported without a session diary. The exercises count first, then
 * the mark on the block itself.
 */
function getStatusWithoutDiary({ exercises }: AssignedBlock, result: ExecutionResult): ExecutionStatus {
  const hasDetails = hasExecutionResultDetails(result)
  if (exercises?.length && result.exerciseResults?.length) {
    const doneCount = exercises.filter(({ id }) => getExerciseResult(result, id)?.completed).length
    if (doneCount === exercises.length) return 'completed'
    if (doneCount > 0 || hasDetails) return 'partial'
  }
  if (result.completed) return 'completed'
  return hasDetails ? 'partial' : 'missed'
}

/** True if a value or a note was entered. The mark "completed" doesn't count. */
function hasExerciseResultDetails(row: ExerciseResult): boolean {
  return hasActualValue(row) || Boolean(row.notes?.trim())
}

function hasExecutionResultDetails(result: ExecutionResult): boolean {
  return (
    hasActualValue(result) ||
    result.notes.trim() !== '' ||
    (result.exerciseResults ?? []).some(row => row.completed || hasExerciseResultDetails(row))
  )
}

function hasActualValue(record: ActualValues): boolean {
  const { setsCompleted, repsCompleted, weightKg, durationMinutes, rpe } = record
  return [setsCompleted, repsCompleted, weightKg, durationMinutes, rpe].some(isDefined)
}
