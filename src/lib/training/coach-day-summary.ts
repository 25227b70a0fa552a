/*
 * Adds up an athlete's plans, reports and device links for one date into a single summary. The
 * plans become block facts, which feed two sets of figures: statuses, counts and planned load come
 * from active blocks alone, while actual load also includes cancelled ones. Loads are summed first
 * and rounded afterwards.
 */
import type { HasSnapshot } from '../../types/snapshot'
import type { AssignedPlan } from '../../types/training'
import type { CoachDaySummary, ExecutionStatus } from '../../types/training-day'
import { readinessLocale } from '../copy-language'
import {
  type DeviceEvidence,
  getCountedBlockStatus,
  getCountedExerciseStatus,
  getShareDoneByDevice,
  readDeviceEvidence,
} from '../device-health/device-evidence'
import { getDeviceWorkoutLinksForDate } from '../device-health/device-health-day'
import { type BlockFact, isEstimatedFact, readBlockFacts, sumFacts } from './block-facts'
import {
  countExecutionStatuses,
  getCoachTodayDayStatusLabel,
  isCompletedWithoutExerciseRows,
  summarizeExecutionStatuses,
} from './execution-status'
import { getAssignedPlansForDate, getExecutionPlanGroups } from './plan-selectors'
import { sessionCancellationCopy } from './session-cancellation.copy'
import { roundLoad } from './training-load'
import { getCoachDiaryEntriesForAthleteDate } from './training-records'

/**
 * One athlete's whole day. Work reported or recorded by a device before a session was cancelled still
 * counts as done, but leaves nothing to do.
 */
export function getCoachDaySummary(
  state: HasSnapshot,
  athleteId: string,
  date: string,
  language = readinessLocale(),
): CoachDaySummary {
  const plans = getAssignedPlansForDate(state, athleteId, date)
  const groups = getExecutionPlanGroups(plans)
  const facts = groups.flatMap(({ plan }) => readBlockFacts(state, plan))
  // Keep the two lists apart: `facts` is for work done, `active` for work still expected. Counting
  // statuses over `facts` would show cancelled blocks as missed or open.
  const active = facts.filter(fact => fact.isActive)
  const evidence = readDeviceEvidence(getDeviceWorkoutLinksForDate(state, athleteId, date))

  const blockStatuses = active.map(fact => getCountedBlockStatus(evidence, fact))
  const blocks = countExecutionStatuses(blockStatuses)
  const exercises = countExecutionStatuses(active.flatMap(fact => getExerciseStatuses(evidence, fact)))
  // Without active blocks the status is "no-plan", even if everything was cancelled; `isCancelled`
  // then changes only the label.
  const status = active.length > 0 ? summarizeExecutionStatuses(blockStatuses) : 'no-plan'
  // One remaining active block is enough for the day not to count as cancelled.
  const isCancelled = active.length === 0 && plans.some(hasCancelledSession)

  const manualActualLoad = sumFacts(facts, fact => fact.actualLoad)
  const deviceConfirmedLoad = getDeviceConfirmedLoad(evidence, facts)
  // The actual load is the larger of the two sums, not their total, because the same work can be
  // both reported and recorded: 50 reported and 80 confirmed give 80, not 130. A plan whose
  // sessions are all gone from `sessions` isn't counted in `planCount`.
  return {
    status,
    statusLabel: isCancelled
      ? sessionCancellationCopy[language].cancelled
      : getCoachTodayDayStatusLabel(status),
    planCount: plans.filter(plan => plan.day.sessions.length > 0).length,
    sessionCount: groups.reduce((count, { plan }) => count + plan.day.sessions.length, 0),
    templateNames: [...new Set(plans.map(plan => plan.templateName).filter(Boolean))],
    blockCount: blocks.totalCount,
    completedBlockCount: blocks.completedCount,
    partialBlockCount: blocks.partialCount,
    missedBlockCount: blocks.missedCount,
    exerciseCount: exercises.totalCount,
    completedExerciseCount: exercises.completedCount,
    partialExerciseCount: exercises.partialCount,
    missedExerciseCount: exercises.missedCount,
    plannedLoad: roundLoad(sumFacts(active, fact => fact.plannedLoad)),
    manualActualLoad: roundLoad(manualActualLoad),
    deviceConfirmedLoad,
    actualLoad: roundLoad(Math.max(manualActualLoad, deviceConfirmedLoad)),
    actualLoadIsEstimated: facts.some(isEstimatedFact),
    hasCoachCorrection: facts.some(fact => fact.result?.latestCorrection != null),
    latestDiaryEntry: getCoachDiaryEntriesForAthleteDate(state, athleteId, date)[0] ?? null,
  }
}

function getExerciseStatuses(evidence: DeviceEvidence, fact: BlockFact): ExecutionStatus[] {
  // A block reported as done without exercise rows has nothing to look up for each exercise, so
  // all its exercises take the status of the block.
  const isDoneAsWhole = isCompletedWithoutExerciseRows(fact.result)
  return (fact.item.block.exercises ?? []).map(exercise =>
    isDoneAsWhole ? 'completed' : getCountedExerciseStatus(evidence, fact, exercise.id),
  )
}

/** A workout linked to rows that carry no load of their own confirms the day's planned load. */
function getDeviceConfirmedLoad(evidence: DeviceEvidence, facts: readonly BlockFact[]): number {
  // Blocks of cancelled sessions count here too. Planned loads of 60 and 40 with shares of 0.5 and
  // 0 give 30.
  const linkedLoad = sumFacts(
    facts,
    fact => fact.plannedLoad * getShareDoneByDevice(evidence, fact.item.block),
  )
  // Any linked load rules out the fallback below, so the planned load of the whole day is never
  // added on top of it.
  if (linkedLoad > 0) return roundLoad(linkedLoad)
  if (evidence.wholeBlockIds.size === 0) return 0
  // The fallback leaves out cancelled blocks, since no link shows that their work was done.
  return roundLoad(sumFacts(facts, fact => (fact.isActive ? fact.plannedLoad : 0)))
}

function hasCancelledSession(plan: AssignedPlan): boolean {
  return (plan.day.cancelledSessions ?? []).length > 0
}
