import { normalizeAssignedSessionProjection } from '../../lib/training/plans/session-cancellation'
import type { MobileDataSnapshot } from '../../types/snapshot'

/**
 * Whether a merge of training data has changed nothing, so that nothing need be stored or drawn. Where an item
 * stands does not count: each merge moves what it covers to the end of its list.
 */
export function isTrainingUnchanged(before: MobileDataSnapshot, after: MobileDataSnapshot): boolean {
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
    // The single entry counts only in place of a history.
    (hasHistory || hasSameContent(before.readinessEntry, after.readinessEntry))
  )
}

/** Looks only into what the merge has replaced; the rest are the very same records. */
function hasSameItems<Item>(
  before: readonly Item[] = [],
  after: readonly Item[] = [],
  normalize: (item: Item) => Item = item => item,
): boolean {
  if (before === after) return true
  const kept = new Set(after)
  const known = new Set(before)
  const replaced = before.filter(item => !kept.has(item))
  const added = after.filter(item => !known.has(item))
  return hasSameContent(replaced.map(normalize), added.map(normalize))
}

function hasSameContent(left: unknown, right: unknown): boolean {
  return JSON.stringify(left) === JSON.stringify(right)
}
