/** What every merge of a read into the snapshot shares: a read replaces the slice it speaks for, no more. */
import { todayValue } from '../lib/dates'
import { remember } from '../lib/remember'
import { normalizeAssignedSessionProjection } from '../lib/training/plans/session-cancellation'
import type { MobileDataSnapshot } from '../types/snapshot'
import type { AssignedPlan, ExecutionResult, PrescriptionChange } from '../types/training'

/**
 * The current items without the covered ones, then the incoming items. An incoming item also replaces the
 * one of the same key outside the slice; with nothing covered this only adds and updates.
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

/** Identifies the one entry of an athlete's day. */
export function readDayKey(item: { athleteId: string; entryDate: string }): string {
  return `${item.athleteId}:${item.entryDate}`
}

/** Only a change still waiting for the athlete can be withdrawn; what was confirmed or replaced stays on record. */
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

/** Dates execution results; older servers leave the day to the plan. The first plan with the id counts. */
export function createResultDating(
  ...planLists: readonly (readonly AssignedPlan[])[]
): (result: ExecutionResult) => string | undefined {
  return ({ assignedPlanId, trainingDate }) =>
    trainingDate ?? planLists.map(plans => daysById(plans).get(assignedPlanId)).find(day => day !== undefined)
}

const daysById = remember(
  (plans: readonly AssignedPlan[]) => new Map([...plans].reverse().map(({ id, day }) => [id, day.dayDate])),
)

/** A plan that the server no longer lists as active: its day is over, or somebody has taken it off. */
export function toElapsedPlan(plan: AssignedPlan): AssignedPlan {
  if (plan.status !== 'active') return plan
  return { ...plan, status: plan.day.dayDate < todayValue() ? 'completed' : 'archived' }
}

/** An adaptation was worked out from one state of its plan and goes when that plan changes in any way. */
export function invalidateChangedAdaptation(
  before: MobileDataSnapshot,
  after: MobileDataSnapshot,
): MobileDataSnapshot {
  if (!before.adaptedPlan) return after
  return describeAdaptedBase(before, before) === describeAdaptedBase(before, after)
    ? after
    : { ...after, adaptedPlan: null }
}

/** A stored plan has been split by session status, a plan just read may not be: both are compared split. */
function describeAdaptedBase(
  { adaptedPlan }: MobileDataSnapshot,
  { assignedPlans, assignedPlanHistory }: MobileDataSnapshot,
): string | undefined {
  const isBase = (plan: AssignedPlan): boolean =>
    plan.id === adaptedPlan?.assignedPlanId && plan.athleteId === adaptedPlan.athleteId
  const base = assignedPlans.find(isBase) ?? assignedPlanHistory.find(isBase)
  return base && JSON.stringify(normalizeAssignedSessionProjection(base))
}
