import { todayValue } from '../lib/dates'
import { isCurrentAssignedPlan } from '../lib/training/plans/current-plan'
import type { AssignedPlan } from '../types/training'
import { withQuery } from './paths'

/**
 * Today's plans of an athlete that the list of those still to be trained lacks. The list begins with the server's own day:
 * west of it the phone's today goes missing while it lasts, so a list without it is completed by a read of that day.
 */
export async function readMissingPlans(
  read: (path: string) => Promise<AssignedPlan[]>,
  athleteId: string,
  listed: readonly AssignedPlan[],
): Promise<AssignedPlan[]> {
  const today = todayValue()
  if (listed.some(plan => plan.day.dayDate === today)) return []
  const plans = await read(withQuery('/plans/assigned', { scope: 'all', athleteId, entryDate: today }))
  return plans.filter(plan => plan.day.dayDate === today && isCurrentAssignedPlan(plan, today))
}
