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
  createResultDating,
  invalidateChangedAdaptation,
  mergePrescriptionFeed,
  readDayKey,
  readId,
  replacePartition,
  toElapsedPlan,
} from './partitions'

/** Merges a read of one athlete's training. A domain that is missing was not read and stays as it is. */
export function mergeTrainingData(
  current: MobileDataSnapshot,
  { scope, domains, loadedAt, unavailable }: TrainingDataLoadResult,
): MobileDataSnapshot {
  const isOfDay = (item: { athleteId: string; entryDate: string }): boolean =>
    item.athleteId === scope.athleteId && item.entryDate === scope.entryDate

  const merged = domains.plans ? mergePlans(current, domains.plans, scope) : { ...current }
  if (domains.execution) {
    const dateOf = createResultDating(current.assignedPlans, current.assignedPlanHistory, domains.plans ?? [])
    const isCovered = (result: ExecutionResult): boolean =>
      result.athleteId === scope.athleteId && dateOf(result) === scope.entryDate
    const results = domains.execution.filter(isCovered)
    merged.executionResults = replacePartition(current.executionResults, results, readId, isCovered)
  }
  if (domains.diary) {
    const entries = domains.diary.filter(isOfDay)
    merged.coachDiaryEntries = replacePartition(current.coachDiaryEntries, entries, readId)
  }
  if (domains.readiness) {
    const entries = domains.readiness.filter(isOfDay)
    merged.readinessHistory = replacePartition(current.readinessHistory, entries, readDayKey, isOfDay)
    const isShown = current.readinessEntry !== null && isOfDay(current.readinessEntry)
    if (isShown || scope.entryDate === todayValue()) merged.readinessEntry = entries[0] ?? null
  }
  if (domains.prescriptionChanges) {
    const changes = domains.prescriptionChanges.filter(isOfDay)
    merged.prescriptionChanges = mergePrescriptionFeed(current.prescriptionChanges ?? [], changes, isOfDay)
    merged.prescriptionChangesUnavailable = false
  } else if (unavailable.includes('prescriptionChanges')) {
    merged.prescriptionChangesUnavailable = true
  }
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
  // The list of active plans names neither the days gone by nor what was taken off today, and both may have been trained.
  const gone = isActiveRead
    ? current.assignedPlans.filter(
        plan => isOwn(plan) && plan.day.dayDate <= today && !incomingIds.has(plan.id),
      )
    : incoming.filter(plan => !isCurrent(plan))
  const history = replacePartition(
    current.assignedPlanHistory,
    gone.map(toElapsedPlan),
    readId,
    isActiveRead ? undefined : isOfDay,
  )
  const currentIds = new Set(assignedPlans.map(plan => plan.id))
  return invalidateChangedAdaptation(current, {
    ...current,
    assignedPlans,
    assignedPlanHistory: history.filter(plan => !currentIds.has(plan.id)),
  })
}
