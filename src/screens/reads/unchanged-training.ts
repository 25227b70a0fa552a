import { normalizeAssignedSessionProjection } from '../../lib/training/plans/session-cancellation'
import type { MobileDataSnapshot } from '../../types/snapshot'

/**
 * True if a merge has changed none of the training data, which includes coach entries and readiness entries.
 * Neither a save nor a render is needed then. Ignores the order of items, because each merge moves some of
 * them to the end of the list.
 */
export function isTrainingDataUnchanged(before: MobileDataSnapshot, after: MobileDataSnapshot): boolean {
  const hasHistory = after.readinessHistory.length > 0
  return (
    hasSameItems(before.assignedPlans, after.assignedPlans, normalizeAssignedSessionProjection) &&
    hasSameItems(before.assignedPlanHistory, after.assignedPlanHistory, normalizeAssignedSessionProjection) &&
    hasSameItems(before.executionResults, after.executionResults) &&
    hasSameItems(before.coachDiaryEntries, after.coachDiaryEntries) &&
    hasSameItems(before.readinessHistory, after.readinessHistory) &&
    hasSameItems(before.prescriptionChanges, after.prescriptionChanges) &&
    Boolean(before.prescriptionChangesUnavailable) === Boolean(after.prescriptionChangesUnavailable) &&
    hasSameContent(before.adaptedPlan, after.adaptedPlan) &&
    // Compares the single readiness entry only if there is no history.
    (hasHistory || hasSameContent(before.readinessEntry, after.readinessEntry))
  )
}

/** Compares only the items that the merge has replaced. All others are the same objects. */
function hasSameItems<Item>(
  before: readonly Item[] = [],
  after: readonly Item[] = [],
  normalize: (item: Item) => Item = item => item,
): boolean {
  if (before === after) return true
  const current = new Set(after)
  const previous = new Set(before)
  const replaced = before.filter(item => !current.has(item))
  const added = after.filter(item => !previous.has(item))
  return hasSameContent(replaced.map(normalize), added.map(normalize))
}

function hasSameContent(left: unknown, right: unknown): boolean {
  return JSON.stringify(left) === JSON.stringify(right)
}
