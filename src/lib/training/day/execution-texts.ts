/*
 * Turns the results of a training day into short Russian texts: loads, differences from the plan,
 * statuses, reported values and counts. The functions are pure and keep no state, and they take
 * just the fields they read, so they also work with partial objects. Differences are rounded
 * before they are compared with 0, so that the wording always matches the number shown. Texts with
 * several parts are built as lists in which missing parts are false or null, then filtered and
 * joined with " · ". In functions with several early returns, the order of the checks decides
 * which text wins.
 */
import type { ActualValues, ExerciseResult, TrainingLoadEstimate } from '../../../types/training'
import type {
  CoachDaySummary,
  ExecutionDaySummary,
  ExecutionDisplayCompletion,
  LoadSource,
  PartialCoachDaySummary,
} from '../../../types/training-day'
import { formatCount, formatRussianCount, isPositiveNumber } from '../../text'
import { getExerciseResult } from '../training-records'
import type { BlockExecution } from './block-executions'
import { getExecutionDayStatusLabel } from './execution-status'
import { roundLoad } from './training-load'

/** Returns the text for a form field, "" for null and undefined. */
export function formatInputValue(value: unknown): string {
  // 0 and false become "0" and "false". A check for falsy values would empty a field in which 0
  // was entered.
  return value === null || value === undefined ? '' : String(value)
}

/** Formats a load or a health value with at most one decimal. Returns "0" unless the value is positive. */
export function formatLoadValue(value: number | null | undefined): string {
  return isPositiveNumber(value) ? String(roundLoad(value)) : '0'
}

/** "+2.5", "0", "-2.5" */
export function formatSignedLoadDelta(value: number): string {
  // Rounding comes before the check of the sign. Otherwise 0.04 would become "+0".
  const delta = roundLoad(value)
  return delta > 0 ? `+${delta}` : String(delta)
}

export function formatBlockStatus({ source, status }: Pick<BlockExecution, 'source' | 'status'>): string {
  // Null is handled first, because the label function accepts no null. It also wins over the
  // source `none`.
  if (status === null) return 'не входит в отчёт'
  // No date is passed on, so a missed block reads "не выполнено" even if its day is in the future.
  return source === 'none' ? 'выполнение не отправлено' : getExecutionDayStatusLabel(status).toLowerCase()
}

export function formatExerciseStatus(
  { exercises, source }: Pick<BlockExecution, 'exercises' | 'source'>,
  exerciseId: string,
): string {
  // An exercise that is not in the map counts as missed. This shows only if the block has a
  // source, since `none` overrides the status below.
  const status = exercises.get(exerciseId) ?? 'missed'
  return source === 'none' ? 'нет отметки' : getExecutionDayStatusLabel(status).toLowerCase()
}

export function formatExerciseActualDetails(
  row: (ActualValues & Pick<ExerciseResult, 'completed'>) | null,
): string {
  if (!row) return 'нет отметки'
  // `!= null` skips null and undefined but keeps 0, so a reported weight of 0 appears as "0 кг".
  const parts = [
    row.completed && 'отмечено',
    row.setsCompleted != null && `${row.setsCompleted} подх.`,
    row.repsCompleted != null && `${row.repsCompleted} повт.`,
    row.weightKg != null && `${row.weightKg} кг`,
    row.durationMinutes != null && `${row.durationMinutes} мин.`,
    row.rpe != null && `RPE ${row.rpe}`,
  ]
  // A row that holds nothing but a note also gets the fallback text, because notes are not read
  // here.
  return parts.filter(Boolean).join(' · ') || 'есть строка, но факт не заполнен'
}

/**
 * Describes what is known about one exercise. An exercise without a result can still be completed, by a
 * device workout or by the mark on its whole block.
 */
export function formatExerciseFact(
  { exercises, result, source }: Pick<BlockExecution, 'exercises' | 'result' | 'source'>,
  exerciseId: string,
): string {
  const row = getExerciseResult(result, exerciseId)
  // An existing row always wins, even if the exercise counts as completed for another reason.
  // Without a row, null is passed on and gives "нет отметки".
  if (row || exercises.get(exerciseId) !== 'completed') return formatExerciseActualDetails(row)
  return source === 'device' ? 'по тренировке устройства' : 'отмечено'
}

export function formatExecutionBlockLoadDelta(actual: number, planned: number, estimated = false): string {
  // Differences that round to 0 count as on plan: 10.04 against 10 reads "блок по плану".
  const delta = roundLoad(actual - planned)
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
  // Estimates are handled before the check for marks, so an estimated load is always described as
  // one.
  if (summary.actualLoadIsEstimated && delta === 0)
    return 'расчёт по отметке · заполните фактические значения'
  if (summary.actualLoadIsEstimated) return `расчётный факт · ${formatSignedLoadDelta(delta)} к плану`
  // Must come before the comparison. With 10 planned and nothing marked, the text would otherwise
  // be "-10 к плану".
  if (!summary.hasExecutionMarks) return 'выполнение ещё не отмечено'
  return delta === 0 ? 'по плану' : `${formatSignedLoadDelta(delta)} к плану`
}

export function formatTrainingLoadDataQuality(
  calculation: Pick<TrainingLoadEstimate, 'dataQuality' | 'isEstimated'>,
): string {
  switch (calculation.dataQuality) {
    case 'observed':
      return 'измерено по минутам и RPE'
    // `calculateTrainingActualLoad` returns `partial` in two cases: some exercises have minutes
    // and RPE, which is not an estimate, or the load was derived from the volume or the number of
    // reported exercises, which is.
    case 'partial':
      return calculation.isEstimated ? 'частичный расчёт' : 'частичный факт'
    case 'estimated':
      return 'оценка, фактические значения не заполнены'
    // Includes `missing`, the quality of a load of 0 when nothing usable was reported.
    default:
      return 'данных недостаточно'
  }
}

export function formatTrainingExternalLoad({ external }: Pick<TrainingLoadEstimate, 'external'>): string {
  // The values are totals or averages that can have more decimals, so each is rounded for display.
  const parts = [
    external.durationMinutes != null && `${roundLoad(external.durationMinutes)} мин`,
    external.averageRpe != null && `RPE ${roundLoad(external.averageRpe)}`,
    external.completedSets != null && `${roundLoad(external.completedSets)} подх.`,
    external.completedReps != null && `${roundLoad(external.completedReps)} повт.`,
    external.strengthTonnageKg != null && `${roundLoad(external.strengthTonnageKg)} кг тоннаж`,
  ]
  return parts.filter(Boolean).join(' · ') || 'не заполнен'
}

/** Returns for example "3/5", or "-" if there is nothing to do. */
export function formatCompletion({
  completedCount,
  totalCount,
}: Pick<ExecutionDisplayCompletion, 'completedCount' | 'totalCount'>): string {
  return totalCount > 0 ? `${completedCount}/${totalCount}` : '-'
}

export function formatExecutionDisplayBreakdown(completion: ExecutionDisplayCompletion): string {
  const { completedCount, missedCount, partialCount, totalCount } = completion
  if (totalCount === 0) return 'нет заданий'
  const counts = `${completedCount} вып. · ${partialCount} част. · ${missedCount} нет`
  // The part about open blocks is null unless the counted items are all completed, and is then
  // filtered out.
  return [counts, describeOpenBlockCount(completion)].filter(Boolean).join(' · ')
}

/**
 * Explains why a day with "9/9" exercises isn't completed: returns the number of open blocks without
 * exercises. Returns null if there are none, or if exercises are still open.
 */
export function describeOpenBlockCount({
  completedCount,
  totalCount,
  uncountedOpenCount: count,
}: ExecutionDisplayCompletion): string | null {
  // `!count` covers both 0 and a missing count. With 2 open blocks, "9/9" gets the addition, but
  // "8/9" doesn't, because it already shows that something is open.
  if (!count || completedCount < totalCount) return null
  return `ещё ${formatCount(count, 'блок не выполнен', 'блока не выполнены', 'блоков не выполнены')}`
}

export function formatAssignedDayCountLabel(count: number): string {
  // Returns the words without the number, so callers put the number in front themselves.
  return formatRussianCount(count, 'назначенный день', 'назначенных дня', 'назначенных дней')
}

export function formatCalendarDayCountLabel(count: number): string {
  return formatRussianCount(count, 'день', 'дня', 'дней')
}

/** The functions below return texts about one athlete's day for the coach's screens. */

export function formatCoachTodayPlanCount({ planCount }: Pick<CoachDaySummary, 'planCount'>): string {
  return planCount === 0 ? 'нет плана' : `${planCount} ${formatAssignedDayCountLabel(planCount)}`
}

export function formatCoachTodayPlanNames(
  summary: Pick<CoachDaySummary, 'planCount' | 'sessionCount' | 'templateNames'>,
): string {
  // Shows at most two names. The number of sessions is used only if there are plans but no names.
  if (summary.templateNames.length > 0) return summary.templateNames.slice(0, 2).join(' · ')
  return summary.planCount > 0 ? `${summary.sessionCount} сесс.` : 'на сегодня не назначено'
}

export function formatCoachTodayLoadDelta(summary: CoachDaySummary): string {
  // Comes first, so a day without plans gets this text even if it has an actual load.
  if (summary.planCount === 0) return 'нет плановой нагрузки'
  const delta = roundLoad(summary.actualLoad - summary.plannedLoad)
  if (summary.actualLoadIsEstimated) {
    return delta === 0
      ? 'выполнение отмечено · фактические значения не заполнены'
      : `расчётный факт · ${formatSignedLoadDelta(delta)} к плану`
  }
  if (delta !== 0) return `${formatSignedLoadDelta(delta)} к плану`
  // The difference is 0 here, so the actual load tells the cases apart: 9 of 9 matches the plan,
  // while 0 of 0 means that nothing was marked.
  return summary.actualLoad > 0 ? 'факт совпадает с планом' : 'выполнение ещё не отмечено'
}

/** Describes where the actual load comes from. Without a `loadSource`, infers the source from the loads. */
export function formatCoachTodayLoadSource(day: PartialCoachDaySummary): string {
  const { loadSource, manualActualLoad } = day
  // A given `loadSource` decides alone, and `fits` counts only without one. `none` is a non-empty
  // string, so it matches no source and leads to "Нет факта".
  const isFrom = (source: LoadSource, fits: boolean) => (loadSource ? loadSource === source : fits)
  if (day.hasCoachCorrection) return 'Корректировка тренера'
  // Manual loads that are estimated are passed over here. They end up as a device source if there
  // is a device load, otherwise as a mark. With 5 manual and 7 from a device, the result is "Факт
  // + устройство".
  if (isFrom('athlete', manualActualLoad > 0 && !day.actualLoadIsEstimated)) return 'Факт спортсмена'
  if (isFrom('device', day.deviceConfirmedLoad > 0))
    return manualActualLoad > 0 ? 'Факт + устройство' : 'Устройство'
  return isFrom('mark', manualActualLoad > 0) ? 'Расчёт по отметке' : 'Нет факта'
}

export function formatCoachTodayLoadCompleteness({
  blockCount,
  completedBlockCount,
  partialBlockCount,
  answeredBlockCount = completedBlockCount + partialBlockCount,
}: PartialCoachDaySummary): string {
  // Avoids a division by 0, which would show "NaN%" or "Infinity%".
  return blockCount === 0 ? '0%' : `${Math.round((100 * answeredBlockCount) / blockCount)}%`
}
