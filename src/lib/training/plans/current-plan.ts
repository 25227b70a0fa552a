import type { AssignedPlan } from '../../../types/training'
import { todayValue } from '../../dates'

/** True if the plan is active and its day has not ended. */
export function isCurrentAssignedPlan(plan: AssignedPlan, today = todayValue()): boolean {
  return plan.status === 'active' && plan.day.dayDate >= today
}
