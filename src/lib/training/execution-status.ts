/*
 * Derives completed, partial or missed from what an athlete reported for an exercise, a block, a
 * session or a day, then labels and counts the outcomes. Nothing is stored: each call works from
 * the snapshot or the result passed in. A diary in a result outranks its exercise rows and marks,
 * and a session reported as one unit looks for a diary in all its blocks before it combines their
 * statuses.
 */
import type { HasSnapshot } from '../../types/snapshot'
import type {
  ActualFigures,
  AssignedBlock,
  AssignedExercise,
  AssignedPlan,
  AssignedSession,
  ExecutionResult,
  ExerciseResult,
} from '../../types/training'
import type {
  CoachDayStatus,
  ExecutionDayStatus,
  ExecutionDisplayCompletion,
  ExecutionStatus,
} from '../../types/training-day'
import { isGiven } from '../guards'
import { isSessionLevelPlanUnit } from './plan-rows'
import { readReportedDiary } from './session-notes'
import { getExecutionResultForBlock, getExerciseResult } from './training-records'

const STATUS_LABELS: Record<ExecutionStatus, string> = {
  completed: 'Выполнено',
  partial: 'Частично',
  missed: 'Не выполнено',
}

/**
 * A status such as "cancelled" or "no-plan" gets the label of missed, so callers that want other
 * words must handle it first, as getCoachTodayDayStatusLabel does.
 */
export function getExecutionDayStatusLabel(status: ExecutionDayStatus | CoachDayStatus): string {
  return status === 'completed' || status === 'partial' ? STATUS_LABELS[status] : STATUS_LABELS.missed
}

export function getCoachTodayDayStatusLabel(status: CoachDayStatus): string {
  return status === 'no-plan' ? 'Нет плана' : getExecutionDayStatusLabel(status)
}

export function getExecutionExerciseStatus(row: ExerciseResult | null): ExecutionStatus {
  if (!row) return 'missed'
  if (row.completed) return 'completed'
  return hasExerciseResultDetails(row) ? 'partial' : 'missed'
}

/** The athlete's diary decides first, then the exercises, then the mark on the block itself. */
export function getExecutionBlockStatus(
  block: AssignedBlock,
  result: ExecutionResult | null,
): ExecutionStatus {
  if (!result) return 'missed'
  const reported = getReportedStatus(result)
  if (reported) return reported

  const exercises = block.exercises ?? []
  const hasDetails = hasExecutionResultDetails(result)
  if (exercises.length > 0 && result.exerciseResults?.length) {
    // Counts over the plan's exercises, so a row for an exercise that left the plan cannot
    // complete the block. With 1 of 2 done the block is partial whatever its own mark says; with 0
    // done and no details, that mark decides below.
    const doneCount = exercises.filter(exercise => getExerciseResult(result, exercise.id)?.completed).length
    if (doneCount === exercises.length) return 'completed'
    if (doneCount > 0 || hasDetails) return 'partial'
  }
  if (result.completed) return 'completed'
  return hasDetails ? 'partial' : 'missed'
}

/** The status of a session that is reported as one unit. */
export function getUnifiedSessionExecutionStatus(
  state: HasSnapshot,
  assignedPlanId: string,
  session: AssignedSession,
): ExecutionStatus {
  const facts = session.blocks.map(block => ({
    block,
    result: getExecutionResultForBlock(state, assignedPlanId, block.id),
  }))
  // The first diary in block order speaks for the whole session; a later one with another answer
  // has no effect.
  for (const { result } of facts) {
    const reported = result && getReportedStatus(result)
    if (reported) return reported
  }
  return summarizeExecutionStatuses(facts.map(({ block, result }) => getExecutionBlockStatus(block, result)))
}

/**
 * One completed and one missed give partial. An empty list gives missed, which needs the length
 * check because `every` is true for an empty array.
 */
export function summarizeExecutionStatuses(statuses: readonly ExecutionStatus[]): ExecutionStatus {
  if (statuses.length > 0 && statuses.every(status => status === 'completed')) return 'completed'
  return statuses.some(status => status !== 'missed') ? 'partial' : 'missed'
}

/** Counts the units of a plan day as they are reported, or its exercises when those are preferred. */
export function getExecutionDisplayCompletion(
  state: HasSnapshot,
  plan: AssignedPlan,
  preferExerciseItems = false,
): ExecutionDisplayCompletion {
  // Cancelled sessions sit in a separate list of the day and are not counted here.
  const statuses = plan.day.sessions.flatMap(session => {
    if (!preferExerciseItems && isSessionLevelPlanUnit(session)) {
      return [getUnifiedSessionExecutionStatus(state, plan.id, session)]
    }
    return session.blocks.flatMap(block => {
      const result = getExecutionResultForBlock(state, plan.id, block.id)
      // A block without exercises still counts as one item, so the total can mix exercises and
      // blocks.
      return preferExerciseItems && block.exercises?.length
        ? getExerciseItemStatuses(block.exercises, result)
        : [getExecutionBlockStatus(block, result)]
    })
  })
  return countExecutionStatuses(statuses)
}

export function countExecutionStatuses(statuses: readonly ExecutionStatus[]): ExecutionDisplayCompletion {
  const count = (status: ExecutionStatus): number => statuses.filter(item => item === status).length
  return {
    completedCount: count('completed'),
    partialCount: count('partial'),
    missedCount: count('missed'),
    totalCount: statuses.length,
  }
}

/** A figure or a note; the mark "completed" alone is no detail. */
export function hasExerciseResultDetails(row: ExerciseResult): boolean {
  return hasActualFigure(row) || Boolean(row.notes?.trim())
}

export function hasExecutionResultDetails(result: ExecutionResult): boolean {
  // Unlike in hasExerciseResultDetails, a row marked as done is a detail here, because it tells
  // something about the block.
  return (
    hasActualFigure(result) ||
    result.notes.trim() !== '' ||
    (result.exerciseResults ?? []).some(row => row.completed || hasExerciseResultDetails(row))
  )
}

/** Whether a block was marked done as a whole, which then holds for each of its exercises. */
export function isCompletedWithoutExerciseRows(result: ExecutionResult | null): boolean {
  return result?.completed === true && !result.exerciseResults?.length
}

/** 0 for today, 1 for a day ahead, 2 for a day gone by. */
export function getExecutionDateRank(dayDate: string, today: string): 0 | 1 | 2 {
  // Dates are compared as text, which needs both in the same zero-padded, year-first form. Sorting
  // by rank puts today first and past days last.
  if (dayDate === today) return 0
  return dayDate > today ? 1 : 2
}

function getExerciseItemStatuses(
  exercises: readonly AssignedExercise[],
  result: ExecutionResult | null,
): ExecutionStatus[] {
  // Without this branch the exercises of a block marked as a whole would read as missed, since
  // none has a row. Once one row exists, each exercise is judged by its own.
  if (isCompletedWithoutExerciseRows(result)) return exercises.map(() => 'completed')
  return exercises.map(exercise => getExecutionExerciseStatus(getExerciseResult(result, exercise.id)))
}

/** A session done with changes counts as done. */
function getReportedStatus(result: ExecutionResult): ExecutionStatus | null {
  // null means that the diary gives no answer, and lets the caller go on to the next source.
  const completion = readReportedDiary(result)?.completion
  return completion === 'modified' ? 'completed' : (completion ?? null)
}

function hasActualFigure(record: ActualFigures): boolean {
  const { setsCompleted, repsCompleted, weightKg, durationMinutes, rpe } = record
  return [setsCompleted, repsCompleted, weightKg, durationMinutes, rpe].some(isGiven)
}
