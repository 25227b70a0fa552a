/**
 * A full refresh takes longer than the small requests that run at the same time, so its response can be older
 * than their data. These functions copy the newer data into the response before it is applied. A partition is
 * one kind of data about one athlete and day.
 */
import { listStoredPlans } from '../../lib/training/training-records'
import { getHistoryCoverage } from '../../storage/plan-history'
import { mergeTrainingData } from '../../storage/training-data'
import type {
  MobileDataSnapshot,
  TrainingDataLoadResult,
  TrainingDataScope,
  TrainingDomain,
} from '../../types/snapshot'
import type { AssignedPlan } from '../../types/training'
import type { MobileApp } from '../app/mobile-app'

export interface AppliedTrainingPartition {
  scope: TrainingDataScope
  domain: TrainingDomain
  /** The value of `trainingApplyGeneration` when the response was applied. */
  version: number
}

/** Returns the partitions that were applied after `trainingApplyGeneration` had the given value. */
export function getPartitionsAppliedSince(app: MobileApp, generation: number): AppliedTrainingPartition[] {
  return [...app.appliedTrainingPartitions.values()].filter(partition => partition.version > generation)
}

/** Returns the response with the given partitions replaced by their current data. */
export function reapplyPartitions(
  response: MobileDataSnapshot,
  current: MobileDataSnapshot,
  partitions: readonly AppliedTrainingPartition[],
  loadedAt: string,
): MobileDataSnapshot {
  return partitions.reduce(
    (merged, { scope, domain }) =>
      mergeTrainingData(merged, {
        scope,
        loadedAt,
        domains: SELECT_DOMAIN[domain](current),
        unavailable: [],
      }),
    response,
  )
}

/** Returns the response with the plan history of one athlete replaced by its current data. */
export function reapplyHistory(
  response: MobileDataSnapshot,
  current: MobileDataSnapshot,
  athleteId: string,
): MobileDataSnapshot {
  const plans = current.assignedPlanHistory.filter(plan => plan.athleteId === athleteId)
  const ids = new Set(plans.map(plan => plan.id))
  const coverage = getHistoryCoverage(current, athleteId)
  // Keeps plans that are not on the loaded pages until all pages are loaded, because they may be on the next
  // ones.
  const mustKeep = (plan: AssignedPlan): boolean =>
    plan.athleteId !== athleteId || (!coverage?.complete && !ids.has(plan.id))
  return {
    ...response,
    assignedPlans: response.assignedPlans.filter(plan => !ids.has(plan.id)),
    assignedPlanHistory: [...response.assignedPlanHistory.filter(mustKeep), ...plans],
    ...(coverage && { historyCoverage: { ...response.historyCoverage, [athleteId]: coverage } }),
  }
}

/**
 * Selects one kind of data from a snapshot, for all athletes and days. `mergeTrainingData` then takes only
 * the records of the partition.
 */
const SELECT_DOMAIN: Record<
  TrainingDomain,
  (snapshot: MobileDataSnapshot) => TrainingDataLoadResult['domains']
> = {
  plans: snapshot => ({ plans: listStoredPlans(snapshot) }),
  execution: snapshot => ({ execution: snapshot.executionResults }),
  diary: snapshot => ({ diary: snapshot.coachDiaryEntries }),
  readiness: snapshot => ({ readiness: snapshot.readinessHistory }),
  prescriptionChanges: snapshot => ({ prescriptionChanges: snapshot.prescriptionChanges ?? [] }),
  adaptedPlan: snapshot => ({ adaptedPlan: snapshot.adaptedPlan }),
}
