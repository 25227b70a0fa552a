import { todayValue } from '../lib/dates'
import { isCurrentAssignedPlan } from '../lib/training/plans/current-plan'
import type { AssignedPlan } from '../types/training'
import { withQuery } from './paths'

/**
 * Loads today's plans if the list of active plans contains none of them. This happens if the server is in a
 * time zone east of the phone: its list may begin with the phone's tomorrow.
 */
export async function loadMissingPlansOfToday(
  read: (path: string) => Promise<AssignedPlan[]>,
  athleteId: string,
  listed: readonly AssignedPlan[],
): Promise<AssignedPlan[]> {
  const today = todayValue()
  if (listed.some(plan => plan.day.dayDate === today)) return []
  const plans = await read(withQuery('/plans/assigned', { scope: 'all', athleteId, entryDate: today }))
  return plans.filter(plan => plan.day.dayDate === today && isCurrentAssignedPlan(plan, today))
}
