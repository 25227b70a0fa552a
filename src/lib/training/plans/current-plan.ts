import type { AssignedPlan } from '../../../types/training'
import { todayValue } from '../../dates'

/** Still to be trained: today's plan stays current all day. */
export function isCurrentAssignedPlan(plan: AssignedPlan, today = todayValue()): boolean {
  return plan.status === 'active' && plan.day.dayDate >= today
}
