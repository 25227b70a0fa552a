/**
 * A broad read takes longer than the small ones that run beside it, so its answer can be older than what they
 * have brought meanwhile. Their newer data is laid over the answer before that enters the state.
 */
import { listStoredPlans } from '../../lib/training/training-records'
import { getHistoryCoverage } from '../../storage/plan-history'
import { mergeTrainingData } from '../../storage/training-data'
import type { MobileDataSnapshot, TrainingDataLoadResult, TrainingDomain } from '../../types/snapshot'
import type { AssignedPlan } from '../../types/training'
import type { AppliedTrainingPartition, MobileApp } from '../app/mobile-app'

/** The partitions that were applied after `trainingApplyGeneration` had the given value. */
export function getPartitionsAppliedSince(app: MobileApp, generation: number): AppliedTrainingPartition[] {
  return [...app.appliedTrainingPartitions.values()].filter(partition => partition.version > generation)
}

/** The answer with the given partitions as the current snapshot has them. */
export function reapplyPartitions(
  answer: MobileDataSnapshot,
  current: MobileDataSnapshot,
  partitions: readonly AppliedTrainingPartition[],
  loadedAt: string,
): MobileDataSnapshot {
  return partitions.reduce(
    (merged, { scope, domain }) =>
      mergeTrainingData(merged, { scope, loadedAt, domains: READ_DOMAIN[domain](current), unavailable: [] }),
    answer,
  )
}

/** The answer with one athlete's paged history as the current snapshot has it. */
export function reapplyHistory(
  answer: MobileDataSnapshot,
  current: MobileDataSnapshot,
  athleteId: string,
): MobileDataSnapshot {
  const plans = current.assignedPlanHistory.filter(plan => plan.athleteId === athleteId)
  const ids = new Set(plans.map(plan => plan.id))
  const coverage = getHistoryCoverage(current, athleteId)
  // Until every page has been read, a plan that no page has named may stand on one of those to come.
  const isKept = (plan: AssignedPlan): boolean =>
    plan.athleteId !== athleteId || (!coverage?.complete && !ids.has(plan.id))
  return {
    ...answer,
    assignedPlans: answer.assignedPlans.filter(plan => !ids.has(plan.id)),
    assignedPlanHistory: [...answer.assignedPlanHistory.filter(isKept), ...plans],
    ...(coverage && { historyCoverage: { ...answer.historyCoverage, [athleteId]: coverage } }),
  }
}

/** More than a partition covers; the merge takes its own athlete and day out of it. */
const READ_DOMAIN: Record<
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
