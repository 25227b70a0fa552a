/*
 * Condenses one plan day of an athlete into the figures and labels of its summary. The day is read
 * once into facts about its blocks, and two subsets feed the rest: active facts give the status,
 * planned load and completeness, while reported facts give the actual load and the wording about
 * its quality and volume. A block that is no longer active can thus add actual load without adding
 * to the plan.
 */
import type { HasSnapshot } from '../../types/snapshot'
import type { CoachDiaryEntry, TrainingExternalLoad } from '../../types/training'
import type { ExecutionDaySummary, ExecutionPlanGroup } from '../../types/training-day'
import { readinessLocale } from '../copy-language'
import { getReadinessEntryForDate } from '../readiness/readiness-day'
import { type BlockFact, isEstimatedFact, readBlockFacts, sumFacts } from './block-facts'
import { getExecutionDayStatusLabel, summarizeExecutionStatuses } from './execution-status'
import { sessionCancellationCopy } from './session-cancellation.copy'
import { roundLoad } from './training-load'

/**
 * The order here is the order in the label. Average RPE is not in the list, as averages cannot be
 * added up like the others.
 */
const EXTERNAL_LOAD_UNITS: [keyof TrainingExternalLoad, string][] = [
  ['durationMinutes', 'мин'],
  ['completedSets', 'подх.'],
  ['completedReps', 'повт.'],
  ['strengthTonnageKg', 'кг тоннаж'],
]

/** One plan day; what was reported before a session was cancelled still counts as done. */
export function getExecutionDaySummary(
  state: HasSnapshot,
  group: ExecutionPlanGroup,
  diaryEntries: readonly CoachDiaryEntry[],
): ExecutionDaySummary {
  const { plan } = group
  const facts = readBlockFacts(state, plan)
  const active = facts.filter(fact => fact.isActive)
  const reported = facts.filter(fact => fact.result !== null)

  // A day with neither blocks nor cancelled sessions is not cancelled; its empty status list reads
  // as missed.
  const isCancelled = active.length === 0 && (plan.day.cancelledSessions ?? []).length > 0
  const status = isCancelled ? 'cancelled' : summarizeExecutionStatuses(active.map(fact => fact.status))
  return {
    status,
    statusLabel: isCancelled
      ? sessionCancellationCopy[readinessLocale()].cancelled
      : getExecutionDayStatusLabel(status),
    plannedLoad: roundLoad(sumFacts(active, fact => fact.plannedLoad)),
    actualLoad: roundLoad(sumFacts(reported, fact => fact.actualLoad)),
    actualLoadIsEstimated: reported.some(isEstimatedFact),
    hasExecutionMarks: reported.length > 0,
    completenessPercent: getReportedPercent(active),
    loadSourceLabel: describeLoadSource(state, facts, reported),
    loadDataQualityLabel: describeLoadDataQuality(reported),
    externalLoadLabel: describeExternalLoad(reported),
    latestDiaryEntry: diaryEntries[0] ?? null,
    readinessEntry: getReadinessEntryForDate(state, plan.athleteId, plan.day.dayDate),
  }
}

function getReportedPercent(active: readonly BlockFact[]): number {
  const reportedCount = active.filter(fact => fact.result !== null).length
  // A report counts whatever its status: 2 reported blocks of 3 give 67. The check for an empty
  // day avoids NaN from 0 / 0.
  return active.length === 0 ? 0 : Math.round((reportedCount / active.length) * 100)
}

function describeLoadSource(
  state: HasSnapshot,
  facts: readonly BlockFact[],
  reported: readonly BlockFact[],
): string {
  // The strongest source wins, so the order of the checks matters, and one corrected block names
  // the source of the whole day. Device links are matched against all facts, so a block without a
  // result can still supply that label.
  if (reported.some(fact => fact.result?.latestCorrection)) return 'корректировка тренера'
  if (reported.some(isObserved)) return 'факт спортсмена'
  const isLinked = state.data.deviceWorkoutLinks.some(link =>
    facts.some(
      ({ item }) =>
        link.athleteId === item.plan.athleteId &&
        link.assignedPlanId === item.plan.id &&
        link.assignedBlockId === item.block.id,
    ),
  )
  if (isLinked) return 'подтверждение устройства'
  return reported.length > 0 ? 'оценка по отметке' : 'источник отсутствует'
}

function describeLoadDataQuality(reported: readonly BlockFact[]): string {
  // Must come first: `every` is true for an empty array, so a day without reports would read as
  // fully measured.
  if (reported.length === 0) return 'нет факта'
  if (reported.every(isObserved)) return 'полный измеренный факт'
  return reported.some(isObserved) ? 'частично измерено' : 'расчёт по отметкам'
}

function describeExternalLoad(reported: readonly BlockFact[]): string {
  const parts = EXTERNAL_LOAD_UNITS.flatMap(([key, unit]) => {
    // Missing values drop out but a reported 0 stays, so a unit appears as soon as one block has a
    // value for it.
    const values = reported.map(fact => fact.calculation.external[key]).filter(value => value != null)
    return values.length > 0 ? `${roundLoad(values.reduce((total, value) => total + value, 0))} ${unit}` : []
  })
  return parts.join(' · ') || 'внешний объём не заполнен'
}

function isObserved({ calculation }: BlockFact): boolean {
  return calculation.dataQuality === 'observed'
}
