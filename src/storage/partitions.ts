/** Functions for merging loaded data into the snapshot. A load replaces only the records that it covers. */
import { todayValue } from '../lib/dates'
import { memoize } from '../lib/memoize'
import { normalizeAssignedSessionProjection } from '../lib/training/plans/session-cancellation'
import type { MobileDataSnapshot } from '../types/snapshot'
import type { AssignedPlan, ExecutionResult, PrescriptionChange } from '../types/training'

/**
 * Returns the current items that are not covered, followed by the incoming items. An incoming item also
 * replaces a current item with the same key that is not covered.
 */
export function replacePartition<Item>(
  current: readonly Item[],
  incoming: readonly Item[],
  readKey: (item: Item) => string | undefined,
  isCovered: (item: Item) => boolean = () => false,
): Item[] {
  const replaced = new Set(incoming.map(readKey))
  replaced.delete(undefined)
  return [...current.filter(item => !isCovered(item) && !replaced.has(readKey(item))), ...incoming]
}

export function readId(item: { id?: string }): string | undefined {
  return item.id
}

export function getAthleteDayKey(item: { athleteId: string; entryDate: string }): string {
  return `${item.athleteId}:${item.entryDate}`
}

/**
 * Merges loaded prescription changes. A stored change that is missing in the response is removed only if the
 * athlete has not confirmed it yet: the coach has withdrawn it then.
 */
export function mergePrescriptionFeed(
  current: readonly PrescriptionChange[],
  incoming: readonly PrescriptionChange[],
  isCovered: (change: PrescriptionChange) => boolean,
): PrescriptionChange[] {
  return replacePartition(
    current,
    incoming,
    readId,
    change => change.isCurrent && !change.acknowledgedAt && isCovered(change),
  )
}

/**
 * Returns a function that finds the date of an execution result. Older servers send results without a date:
 * the date of their plan counts then, from the first list that contains the plan.
 */
export function createResultDateLookup(
  ...planLists: readonly (readonly AssignedPlan[])[]
): (result: ExecutionResult) => string | undefined {
  return ({ assignedPlanId, trainingDate }) =>
    trainingDate ?? planLists.map(plans => daysById(plans).get(assignedPlanId)).find(day => day !== undefined)
}

const daysById = memoize(
  (plans: readonly AssignedPlan[]) => new Map([...plans].reverse().map(({ id, day }) => [id, day.dayDate])),
)

/**
 * Updates the status of a plan that the server no longer lists as active. Its day is over, or the coach has
 * removed the plan.
 */
export function toElapsedPlan(plan: AssignedPlan): AssignedPlan {
  if (plan.status !== 'active') return plan
  return { ...plan, status: plan.day.dayDate < todayValue() ? 'completed' : 'archived' }
}

/** Removes the adapted plan if the assigned plan on which it is based has changed. */
export function invalidateChangedAdaptation(
  before: MobileDataSnapshot,
  after: MobileDataSnapshot,
): MobileDataSnapshot {
  if (!before.adaptedPlan) return after
  return serializeAdaptedPlanBase(before, before) === serializeAdaptedPlanBase(before, after)
    ? after
    : { ...after, adaptedPlan: null }
}

/**
 * Normalizes the plan before the comparison, because stored plans are normalized, but loaded ones may not be.
 */
function serializeAdaptedPlanBase(
  { adaptedPlan }: MobileDataSnapshot,
  { assignedPlans, assignedPlanHistory }: MobileDataSnapshot,
): string | undefined {
  const isBase = (plan: AssignedPlan): boolean =>
    plan.id === adaptedPlan?.assignedPlanId && plan.athleteId === adaptedPlan.athleteId
  const base = assignedPlans.find(isBase) ?? assignedPlanHistory.find(isBase)
  return base && JSON.stringify(normalizeAssignedSessionProjection(base))
}
