import type { DeviceWorkoutLink } from '../../types/device-health'
import type { HasSnapshot, MobileDataSnapshot } from '../../types/snapshot'
import type { AssignedPlan, CoachDiaryEntry, ExecutionResult, ExerciseResult } from '../../types/training'
import { compareText } from '../compare-text'
import { groupBy } from '../lists'
import { memoize } from '../memoize'

export interface HasExecutionResults {
  data: Pick<MobileDataSnapshot, 'executionResults'>
}

export function getAssignedPlanById(state: HasSnapshot, planId: string): AssignedPlan | null {
  const { assignedPlans, assignedPlanHistory } = state.data
  return plansById(assignedPlans).get(planId) ?? plansById(assignedPlanHistory).get(planId) ?? null
}

export function getExecutionResultForBlock(
  state: HasExecutionResults,
  assignedPlanId: string,
  assignedBlockId: string,
): ExecutionResult | null {
  return resultsByBlock(state.data.executionResults).get(assignedPlanId)?.get(assignedBlockId) ?? null
}

export function getExerciseResult(
  result: ExecutionResult | null,
  assignedExerciseId: string,
): ExerciseResult | null {
  return result?.exerciseResults?.find(row => row.assignedExerciseId === assignedExerciseId) ?? null
}

/** Returns the newest entries first. */
export function getCoachDiaryEntriesForPlan(state: HasSnapshot, assignedPlanId: string): CoachDiaryEntry[] {
  return state.data.coachDiaryEntries
    .filter(entry => entry.assignedPlanId === assignedPlanId)
    .sort(compareNewestFirst)
}

/** Returns the entries in stored order. If `athleteId` is missing, returns those of all athletes. */
export function getCoachDiaryEntriesForAthlete(
  state: HasSnapshot,
  athleteId: string | null | undefined,
): CoachDiaryEntry[] {
  return state.data.coachDiaryEntries.filter(entry => !athleteId || entry.athleteId === athleteId)
}

/** Returns the newest entries first. If `athleteId` is missing, returns those of all athletes. */
export function getCoachDiaryEntriesForAthleteDate(
  state: HasSnapshot,
  athleteId: string | null | undefined,
  entryDate: string,
): CoachDiaryEntry[] {
  const entries = diaryEntriesByDate(state.data.coachDiaryEntries).get(entryDate) ?? []
  return entries.filter(entry => !athleteId || entry.athleteId === athleteId).sort(compareNewestFirst)
}

/** Adds a result to the list. It replaces the result of the same block, even if that has another id. */
export function upsertExecutionResult(
  items: readonly ExecutionResult[],
  result: ExecutionResult,
): ExecutionResult[] {
  const isReplaced = (item: ExecutionResult): boolean =>
    item.id === result.id ||
    (item.assignedPlanId === result.assignedPlanId && item.assignedBlockId === result.assignedBlockId)
  return [result, ...items.filter(item => !isReplaced(item))]
}

/** Adds the item to the front of the list, and removes the old item with the same id. */
export function upsertById<Item extends { id: string }>(items: readonly Item[], item: Item): Item[] {
  return [item, ...items.filter(other => other.id !== item.id)]
}

/**
 * Returns the link without samples and raw data, which make up most of a workout and aren't needed for a
 * link.
 */
export function compactDeviceWorkoutLinkForRuntime(link: DeviceWorkoutLink): DeviceWorkoutLink {
  return { ...link, workout: { ...link.workout, rawPayload: null, samples: [] } }
}

const plansById = memoize((plans: readonly AssignedPlan[]) => new Map(plans.map(plan => [plan.id, plan])))

const diaryEntriesByDate = memoize((entries: readonly CoachDiaryEntry[]) =>
  groupBy(entries, entry => entry.entryDate),
)

const resultsByBlock = memoize((results: readonly ExecutionResult[]) => {
  const byPlan = new Map<string, Map<string, ExecutionResult>>()
  for (const result of results) {
    const byBlock = byPlan.get(result.assignedPlanId) ?? new Map<string, ExecutionResult>()
    byPlan.set(result.assignedPlanId, byBlock)
    if (!byBlock.has(result.assignedBlockId)) byBlock.set(result.assignedBlockId, result)
  }
  return byPlan
})

export function compareNewestFirst(left: CoachDiaryEntry, right: CoachDiaryEntry): number {
  return compareText(right.updatedAt, left.updatedAt)
}

/** Returns the current and the past plans. A plan can be in both lists. */
export function listStoredPlans(snapshot: MobileDataSnapshot): AssignedPlan[] {
  return [...snapshot.assignedPlans, ...snapshot.assignedPlanHistory]
}
