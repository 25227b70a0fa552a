/*
 * Merges a partial load for one athlete into the snapshot, domain by domain. Plans come first,
 * since `mergePlans` yields the object that the other domains then write to. For each domain,
 * loaded records are narrowed to the requested scope before they replace stored ones, so a
 * response that contains more cannot touch other athletes or days. At the end, the time of the
 * load is noted for the domains that were read.
 */
import { todayValue } from '../lib/dates'
import { getTrainingDomainKey } from '../lib/training/day-coverage'
import { isCurrentAssignedPlan } from '../lib/training/plans/current-plan'
import type {
  MobileDataSnapshot,
  TrainingDataLoadResult,
  TrainingDataScope,
  TrainingDomain,
} from '../types/snapshot'
import type { AssignedPlan, ExecutionResult } from '../types/training'
import {
  createResultDateLookup,
  getAthleteDayKey,
  invalidateChangedAdaptation,
  mergePrescriptionFeed,
  readId,
  replacePartition,
  toElapsedPlan,
} from './partitions'

/**
 * Merges the loaded training data of one athlete. Domains that are missing in `domains` were not loaded and
 * stay as they are.
 */
export function mergeTrainingData(
  current: MobileDataSnapshot,
  { scope, domains, loadedAt, unavailable }: TrainingDataLoadResult,
): MobileDataSnapshot {
  const isOfDay = (item: { athleteId: string; entryDate: string }): boolean =>
    item.athleteId === scope.athleteId && item.entryDate === scope.entryDate

  // Without plans a shallow copy is made, because the assignments below would otherwise change the
  // caller's snapshot.
  const merged = domains.plans ? mergePlans(current, domains.plans, scope) : { ...current }
  if (domains.execution) {
    // Uses the plans from before the merge together with the loaded ones, so that a result can
    // still be dated by a plan that this load has just removed from a list.
    const getDate = createResultDateLookup(
      current.assignedPlans,
      current.assignedPlanHistory,
      domains.plans ?? [],
    )
    const isCovered = (result: ExecutionResult): boolean =>
      result.athleteId === scope.athleteId && getDate(result) === scope.entryDate
    const results = domains.execution.filter(isCovered)
    merged.executionResults = replacePartition(current.executionResults, results, readId, isCovered)
  }
  if (domains.diary) {
    const entries = domains.diary.filter(isOfDay)
    // No scope is passed here, unlike for results and readiness: a stored entry that the response
    // lacks stays.
    merged.coachDiaryEntries = replacePartition(current.coachDiaryEntries, entries, readId)
  }
  if (domains.readiness) {
    const entries = domains.readiness.filter(isOfDay)
    merged.readinessHistory = replacePartition(current.readinessHistory, entries, getAthleteDayKey, isOfDay)
    const isShown = current.readinessEntry !== null && isOfDay(current.readinessEntry)
    // An empty response for today, or for the day of the shown entry, clears the entry. Reads of
    // other days leave it alone.
    if (isShown || scope.entryDate === todayValue()) merged.readinessEntry = entries[0] ?? null
  }
  // When the feed was neither loaded nor reported as unavailable, the list and the flag both keep
  // their values.
  if (domains.prescriptionChanges) {
    const changes = domains.prescriptionChanges.filter(isOfDay)
    merged.prescriptionChanges = mergePrescriptionFeed(current.prescriptionChanges ?? [], changes, isOfDay)
    merged.prescriptionChangesUnavailable = false
  } else if (unavailable.includes('prescriptionChanges')) {
    merged.prescriptionChangesUnavailable = true
  }
  // Null is an answer and clears the plan; undefined means not loaded. This comes after
  // `mergePlans`, so a loaded adaptation has the last word.
  if (domains.adaptedPlan !== undefined) merged.adaptedPlan = domains.adaptedPlan

  const readDomains = Object.keys(domains) as TrainingDomain[]
  if (readDomains.length === 0) return merged
  const coverage = readDomains.map(domain => [getTrainingDomainKey(scope, domain), loadedAt])
  merged.trainingCoverage = { ...current.trainingCoverage, ...Object.fromEntries(coverage) }
  merged.savedAt = loadedAt
  return merged
}

function mergePlans(
  current: MobileDataSnapshot,
  plans: readonly AssignedPlan[],
  { athleteId, entryDate, planMode }: TrainingDataScope,
): MobileDataSnapshot {
  const today = todayValue()
  const isActiveRead = planMode === 'active'
  const isOwn = (plan: AssignedPlan): boolean => plan.athleteId === athleteId
  const isCurrent = (plan: AssignedPlan): boolean => isCurrentAssignedPlan(plan, today)
  const isOfDay = (plan: AssignedPlan): boolean => isOwn(plan) && plan.day.dayDate === entryDate

  const incoming = plans.filter(plan => (isActiveRead ? isOwn(plan) && isCurrent(plan) : isOfDay(plan)))
  const incomingIds = new Set(incoming.map(plan => plan.id))
  const assignedPlans = replacePartition(
    current.assignedPlans,
    incoming.filter(isCurrent),
    readId,
    isActiveRead ? isOwn : isOfDay,
  )
  // Moves plans to the history that are over or were removed today, because the athlete may have trained by
  // them. The list of active plans contains neither.
  const removed = isActiveRead
    ? current.assignedPlans.filter(
        plan => isOwn(plan) && plan.day.dayDate <= today && !incomingIds.has(plan.id),
      )
    : incoming.filter(plan => !isCurrent(plan))
  // An active read only adds to the history or updates it by id. A read of one day also removes
  // that day's stored plans that the response lacks.
  const history = replacePartition(
    current.assignedPlanHistory,
    removed.map(toElapsedPlan),
    readId,
    isActiveRead ? undefined : isOfDay,
  )
  // A plan can be in the history and active again. The active list wins, so no id appears in both.
  const currentIds = new Set(assignedPlans.map(plan => plan.id))
  return invalidateChangedAdaptation(current, {
    ...current,
    assignedPlans,
    assignedPlanHistory: history.filter(plan => !currentIds.has(plan.id)),
  })
}
