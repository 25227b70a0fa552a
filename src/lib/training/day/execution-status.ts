/** How far something was done, from what people have said of it. */
import type { AthleteSessionDiary } from '../../../types/diary'
import type { ActualFigures, AssignedBlock, ExecutionResult, ExerciseResult } from '../../../types/training'
import type {
  CoachDayStatus,
  ExecutionDayStatus,
  ExecutionDisplayCompletion,
  ExecutionStatus,
} from '../../../types/training-day'
import { todayValue } from '../../dates'
import { isGiven } from '../../guards'
import { readReportedDiary } from '../report/session-notes'
import { getExerciseResult } from '../training-records'

const STATUS_LABELS: Record<ExecutionStatus, string> = {
  completed: 'Выполнено',
  partial: 'Частично',
  missed: 'Не выполнено',
}

/** Of a day to come nobody can say that it was not done; without a day the status speaks of what is over. */
export function getExecutionDayStatusLabel(
  status: ExecutionDayStatus | CoachDayStatus,
  dayDate?: string,
): string {
  if (status === 'missed' && dayDate !== undefined && dayDate > todayValue()) return 'Предстоит'
  return status === 'completed' || status === 'partial' ? STATUS_LABELS[status] : STATUS_LABELS.missed
}

/** Returns the state classes of a day's status. For a day to come, `is-info` replaces the red of `is-missed`. */
export function getDayStatusClass(status: ExecutionDayStatus | CoachDayStatus, dayDate: string): string {
  return status === 'missed' && dayDate > todayValue() ? 'is-missed is-info' : `is-${status}`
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
 * What was said last of a block. A coach's correction is newer than the diary, and a new report takes the correction
 * away; the diary of the session speaks for all its blocks. Null when nobody has said anything.
 */
export function getExecutionBlockStatus(
  block: AssignedBlock,
  result: ExecutionResult | null,
  diary: AthleteSessionDiary | null = result && readReportedDiary(result),
): ExecutionStatus | null {
  if (result?.latestCorrection) return readCorrectedStatus(block, result)
  if (diary) return getDiaryStatus(diary)
  return result && readPlainReport(block, result)
}

/** A session done with changes counts as done. */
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

/** Whether a block was marked done as a whole, which then holds for each of its exercises. */
export function isCompletedWithoutExerciseRows(result: ExecutionResult | null): boolean {
  return result?.completed === true && !result.exerciseResults?.length
}

/** 0 for today, 1 for a day ahead, 2 for a day gone by. */
export function getExecutionDateRank(dayDate: string, today: string): 0 | 1 | 2 {
  if (dayDate === today) return 0
  return dayDate > today ? 1 : 2
}

/** The minutes and the effort of the session stay in a corrected block, and tell nothing of its exercises. */
function readCorrectedStatus({ exercises }: AssignedBlock, result: ExecutionResult): ExecutionStatus {
  if (exercises?.length && result.exerciseResults?.length) {
    return summarizeExecutionStatuses(
      exercises.map(({ id }) => getExecutionExerciseStatus(getExerciseResult(result, id))),
    )
  }
  if (result.completed) return 'completed'
  return hasActualFigure(result) ? 'partial' : 'missed'
}

/** Reports from before the diary: the exercises decide, then the mark on the block itself. */
function readPlainReport({ exercises }: AssignedBlock, result: ExecutionResult): ExecutionStatus {
  const hasDetails = hasExecutionResultDetails(result)
  if (exercises?.length && result.exerciseResults?.length) {
    const doneCount = exercises.filter(({ id }) => getExerciseResult(result, id)?.completed).length
    if (doneCount === exercises.length) return 'completed'
    if (doneCount > 0 || hasDetails) return 'partial'
  }
  if (result.completed) return 'completed'
  return hasDetails ? 'partial' : 'missed'
}

/** A figure or a note; the mark "completed" alone is no detail. */
function hasExerciseResultDetails(row: ExerciseResult): boolean {
  return hasActualFigure(row) || Boolean(row.notes?.trim())
}

function hasExecutionResultDetails(result: ExecutionResult): boolean {
  return (
    hasActualFigure(result) ||
    result.notes.trim() !== '' ||
    (result.exerciseResults ?? []).some(row => row.completed || hasExerciseResultDetails(row))
  )
}

function hasActualFigure(record: ActualFigures): boolean {
  const { setsCompleted, repsCompleted, weightKg, durationMinutes, rpe } = record
  return [setsCompleted, repsCompleted, weightKg, durationMinutes, rpe].some(isGiven)
}
