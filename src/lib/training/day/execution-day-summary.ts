/*
 * Sums up one plan day as figures and ready-made texts. The plan is first turned into block
 * executions; the totals, status and completeness come from all of them, while the two texts about
 * measured data look at the blocks with a report. The status and the completeness are based on the
 * statuses in the totals, which are empty when all sessions were cancelled.
 */
import type { HasSnapshot } from '../../../types/snapshot'
import type { CoachDiaryEntry, TrainingExternalLoad } from '../../../types/training'
import type { ExecutionDaySummary, ExecutionPlanGroup, LoadSource } from '../../../types/training-day'
import { readinessLocale } from '../../copy-language'
import { getReadinessEntryForDate } from '../../readiness/readiness-day'
import { sessionCancellationCopy } from '../plans/session-cancellation.copy'
import { type BlockExecution, getBlockExecutions } from './block-executions'
import { getExecutionDayStatusLabel, summarizeExecutionStatuses } from './execution-status'
import { getBlockTotals, isStatusKnown } from './execution-totals'
import { roundLoad } from './training-load'

/**
 * The order here is the order of the parts in the text, such as `50 мин · 4 подх.`.
 */
const EXTERNAL_LOAD_UNITS: [keyof TrainingExternalLoad, string][] = [
  ['durationMinutes', 'мин'],
  ['completedSets', 'подх.'],
  ['completedReps', 'повт.'],
  ['strengthTonnageKg', 'кг тоннаж'],
]

const SOURCE_LABELS: Record<LoadSource, string> = {
  correction: 'корректировка тренера',
  athlete: 'факт спортсмена',
  device: 'подтверждение устройства',
  mark: 'оценка по отметке',
  none: 'источник отсутствует',
}

/**
 * Summarizes one plan day. Work that was done before a session was cancelled still counts in the actual load.
 */
export function getExecutionDaySummary(
  state: HasSnapshot,
  { plan }: Pick<ExecutionPlanGroup, 'plan'>,
  diaryEntries: readonly CoachDiaryEntry[],
): ExecutionDaySummary {
  const executions = getBlockExecutions(state, plan)
  const { answeredBlockCount, loadSource, statuses, ...sums } = getBlockTotals(executions)
  // A block confirmed just by a device has no result and is left out, so the day can have a load
  // and still be described as having no reported facts.
  const reported = executions.filter(execution => execution.result !== null)

  // One active block is enough for the usual status, even if another session was cancelled.
  const isCancelled = statuses.length === 0 && (plan.day.cancelledSessions ?? []).length > 0
  const status = isCancelled ? 'cancelled' : summarizeExecutionStatuses(statuses)
  return {
    ...sums,
    status,
    statusLabel: isCancelled
      ? sessionCancellationCopy[readinessLocale()].cancelled
      : getExecutionDayStatusLabel(status, plan.day.dayDate),
    hasExecutionMarks: executions.some(isStatusKnown),
    completenessPercent: statuses.length === 0 ? 0 : Math.round((answeredBlockCount / statuses.length) * 100),
    loadSourceLabel: SOURCE_LABELS[loadSource],
    loadDataQualityLabel: describeLoadDataQuality(reported),
    externalLoadLabel: describeExternalLoad(reported),
    latestDiaryEntry: diaryEntries[0] ?? null,
    readinessEntry: getReadinessEntryForDate(state, plan.athleteId, plan.day.dayDate),
  }
}

function describeLoadDataQuality(reported: readonly BlockExecution[]): string {
  // Has to come first, because `every` is true for an empty list and the next check would say that
  // there was no load.
  if (reported.length === 0) return 'нет факта'
  if (reported.every(({ status }) => status === 'missed')) return 'нагрузки не было'
  if (reported.every(({ isMeasured }) => isMeasured)) return 'полный измеренный факт'
  return reported.some(({ isMeasured }) => isMeasured) ? 'частично измерено' : 'расчёт по отметкам'
}

function describeExternalLoad(reported: readonly BlockExecution[]): string {
  const parts = EXTERNAL_LOAD_UNITS.flatMap(([key, unit]) => {
    // Drops missing values but keeps a reported 0. A unit without any value gets no part in the
    // text.
    const values = reported
      .map(execution => execution.calculation.external[key])
      .filter(value => value != null)
    // Rounds after adding, so that the rounding errors of single blocks do not pile up.
    return values.length > 0 ? `${roundLoad(values.reduce((total, value) => total + value, 0))} ${unit}` : []
  })
  return parts.join(' · ') || 'внешний объём не заполнен'
}
