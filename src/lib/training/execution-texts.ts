/*
 * Puts execution results, loads and day counts into the short Russian texts shown to users. The
 * functions keep no state; most pick a phrase by checking cases in order, so an early return
 * decides which message wins. Load differences are rounded before they are compared, so one too
 * small to show reads as none. In texts joined from parts, a part without a value drops out, and a
 * fallback phrase stands in when nothing is left.
 */
import type {
  ActualFigures,
  ExecutionResult,
  ExerciseResult,
  TrainingLoadEstimate,
} from '../../types/training'
import type {
  CoachDaySummary,
  ExecutionDaySummary,
  ExecutionDisplayCompletion,
} from '../../types/training-day'
import { formatRussianCount, isPositiveNumber } from '../text'
import { hasExecutionResultDetails, hasExerciseResultDetails } from './execution-status'
import { roundLoad } from './training-load'

/** A figure as a form field holds it. */
export function formatInputValue(value: unknown): string {
  // A figure of 0 stays "0"; a truthiness check would blank it.
  return value === null || value === undefined ? '' : String(value)
}

/** The one text of a load or a health figure; anything but a figure above zero reads "0". */
export function formatLoadValue(value: number | null | undefined): string {
  return isPositiveNumber(value) ? String(roundLoad(value)) : '0'
}

/** "+2.5", "0", "-2.5" */
export function formatSignedLoadDelta(value: number): string {
  // The sign is taken from the rounded value, so 0.04 becomes "0" and gets no plus.
  const delta = roundLoad(value)
  return delta > 0 ? `+${delta}` : String(delta)
}

export function formatExecutionResultStatus(result: ExecutionResult | null): string {
  if (!result) return 'выполнение не отправлено'
  // The mark decides at once here; the diary and the plan's exercises are not weighed as they are
  // in getExecutionBlockStatus.
  if (result.completed) return 'выполнено'
  return hasExecutionResultDetails(result) ? 'частично' : 'не выполнено'
}

export function formatExerciseResultStatus(row: ExerciseResult | null): string {
  if (!row) return 'нет отметки'
  if (row.completed) return 'выполнено'
  return hasExerciseResultDetails(row) ? 'частично' : 'не выполнено'
}

export function formatExerciseActualDetails(
  row: (ActualFigures & Pick<ExerciseResult, 'completed'>) | null,
): string {
  if (!row) return 'нет отметки'
  // Absent parts become null or false and are filtered out. A figure of 0 is kept, because the
  // checks are for null and not for truthiness. A row that holds just a note ends in the fallback.
  const parts = [
    row.completed && 'отмечено',
    row.setsCompleted != null && `${row.setsCompleted} подх.`,
    row.repsCompleted != null && `${row.repsCompleted} повт.`,
    row.weightKg != null && `${row.weightKg} кг`,
    row.durationMinutes != null && `${row.durationMinutes} мин.`,
    row.rpe != null && `RPE ${row.rpe}`,
  ]
  return parts.filter(Boolean).join(' · ') || 'есть строка, но факт не заполнен'
}

export function formatExecutionBlockLoadDelta(actual: number, planned: number, estimated = false): string {
  const delta = roundLoad(actual - planned)
  // An estimate from a bare mark takes over the planned load, so a delta of 0 is no proof that the
  // plan was met. The text points to the empty figures instead.
  if (estimated && delta === 0) return 'расчёт по отметке · фактические значения не заполнены'
  if (estimated) return `расчётный факт · ${formatSignedLoadDelta(delta)} к плану блока`
  return delta === 0 ? 'блок по плану' : `${formatSignedLoadDelta(delta)} к плану блока`
}

export function formatExecutionLoadDelta(
  summary: Pick<
    ExecutionDaySummary,
    'actualLoad' | 'plannedLoad' | 'actualLoadIsEstimated' | 'hasExecutionMarks'
  >,
): string {
  const delta = roundLoad(summary.actualLoad - summary.plannedLoad)
  if (summary.actualLoadIsEstimated && delta === 0)
    return 'расчёт по отметке · заполните фактические значения'
  if (summary.actualLoadIsEstimated) return `расчётный факт · ${formatSignedLoadDelta(delta)} к плану`
  // Must come before the delta, or an unreported day with 80 planned would read "-80 к плану".
  if (!summary.hasExecutionMarks) return 'выполнение ещё не отмечено'
  return delta === 0 ? 'по плану' : `${formatSignedLoadDelta(delta)} к плану`
}

export function formatTrainingLoadDataQuality(
  calculation: Pick<TrainingLoadEstimate, 'dataQuality' | 'isEstimated'>,
): string {
  switch (calculation.dataQuality) {
    case 'observed':
      return 'измерено по минутам и RPE'
    case 'partial':
      // Partial quality covers both measured minutes and RPE of some exercises and a load derived
      // from volume; isEstimated tells them apart.
      return calculation.isEstimated ? 'частичный расчёт' : 'частичный факт'
    case 'estimated':
      return 'оценка, фактические значения не заполнены'
    // Taken for "missing", as when nothing was reported.
    default:
      return 'данных недостаточно'
  }
}

export function formatTrainingExternalLoad({ external }: Pick<TrainingLoadEstimate, 'external'>): string {
  const parts = [
    external.durationMinutes != null && `${roundLoad(external.durationMinutes)} мин`,
    external.averageRpe != null && `RPE ${roundLoad(external.averageRpe)}`,
    external.completedSets != null && `${roundLoad(external.completedSets)} подх.`,
    external.completedReps != null && `${roundLoad(external.completedReps)} повт.`,
    external.strengthTonnageKg != null && `${roundLoad(external.strengthTonnageKg)} кг тоннаж`,
  ]
  return parts.filter(Boolean).join(' · ') || 'не заполнен'
}

export function formatExecutionDisplayBreakdown(
  completion: Pick<ExecutionDisplayCompletion, 'completedCount' | 'partialCount' | 'missedCount'>,
): string {
  return formatBreakdown(completion.completedCount, completion.partialCount, completion.missedCount)
}

export function formatAssignedDayCountLabel(count: number): string {
  return formatRussianCount(count, 'назначенный день', 'назначенных дня', 'назначенных дней')
}

export function formatCalendarDayCountLabel(count: number): string {
  // The forms follow Russian number agreement: 1 and 21 take the first, 2 to 4 the second, 5 to 20
  // the third.
  return formatRussianCount(count, 'день', 'дня', 'дней')
}

/* The tiles of one athlete's day in the coach's views. */

export function formatCoachTodayPlanCount({ planCount }: Pick<CoachDaySummary, 'planCount'>): string {
  return planCount === 0 ? 'нет плана' : `${planCount} ${formatAssignedDayCountLabel(planCount)}`
}

export function formatCoachTodayPlanNames(
  summary: Pick<CoachDaySummary, 'planCount' | 'sessionCount' | 'templateNames'>,
): string {
  // At most two names are shown. A plan without names falls back to its number of sessions.
  if (summary.templateNames.length > 0) return summary.templateNames.slice(0, 2).join(' · ')
  return summary.planCount > 0 ? `${summary.sessionCount} сесс.` : 'на сегодня не назначено'
}

export function formatCoachTodayBlockBreakdown(summary: CoachDaySummary): string {
  if (summary.blockCount === 0) return 'нет блоков'
  return formatBreakdown(summary.completedBlockCount, summary.partialBlockCount, summary.missedBlockCount)
}

export function formatCoachTodayExerciseBreakdown(summary: CoachDaySummary): string {
  // Tells a day whose blocks have no exercises from a day with no work at all, where a row of
  // zeros would look the same for both.
  if (summary.exerciseCount === 0) return summary.blockCount > 0 ? 'упражнения не заданы' : 'нет заданий'
  return formatBreakdown(
    summary.completedExerciseCount,
    summary.partialExerciseCount,
    summary.missedExerciseCount,
  )
}

export function formatCoachTodayLoadDelta(summary: CoachDaySummary): string {
  if (summary.planCount === 0) return 'нет плановой нагрузки'
  // Compared after rounding, so that planned 80 and actual 80.04 count as equal.
  const delta = roundLoad(summary.actualLoad - summary.plannedLoad)
  if (summary.actualLoadIsEstimated) {
    return delta === 0
      ? 'выполнение отмечено · фактические значения не заполнены'
      : `расчётный факт · ${formatSignedLoadDelta(delta)} к плану`
  }
  if (delta !== 0) return `${formatSignedLoadDelta(delta)} к плану`
  // The delta is 0 here, so a load above 0 matches the plan, while 0 against 0 means that nothing
  // has been done.
  return summary.actualLoad > 0 ? 'факт совпадает с планом' : 'выполнение ещё не отмечено'
}

/** What the athlete measured counts before the device, and the device before an estimate. */
export function formatCoachTodayLoadSource(summary: CoachDaySummary): string {
  const hasManualLoad = summary.manualActualLoad > 0
  if (summary.hasCoachCorrection) return 'Корректировка тренера'
  if (hasManualLoad && !summary.actualLoadIsEstimated) return 'Факт спортсмена'
  // A manual load that gets this far is an estimate. With a device load both are named; without
  // one, the mark is given as the source.
  if (summary.deviceConfirmedLoad > 0) return hasManualLoad ? 'Факт + устройство' : 'Устройство'
  return hasManualLoad ? 'Расчёт по отметке' : 'Нет факта'
}

/** The share of blocks that carry any mark. */
export function formatCoachTodayLoadCompleteness(summary: CoachDaySummary): string {
  if (summary.blockCount === 0) return '0%'
  const markedCount = summary.completedBlockCount + summary.partialBlockCount
  // A partial block counts as much as a completed one: 2 completed and 1 partial of 4 give 75%.
  return `${Math.round((100 * markedCount) / summary.blockCount)}%`
}

/**
 * Zero counts are printed too, so the three parts keep their places.
 */
function formatBreakdown(completed: number, partial: number, missed: number): string {
  return `${completed} вып. · ${partial} част. · ${missed} нет`
}
