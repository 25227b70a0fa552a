import { todayValue } from '../lib/dates'
import { isCurrentAssignedPlan } from '../lib/training/plans/current-plan'
import type { AssignedPlan } from '../types/training'
import { withQuery } from './paths'

const PATH = '/plans/assigned'

interface ActivePlans {
  plans: AssignedPlan[]
  /** The phone's today has ended on the server's clock. */
  isTodayOver: boolean
}

/**
 * The plans still to be trained, of one athlete or of the whole team. The server's list begins with its own day: west of
 * it the phone's today goes missing while it lasts, so a list without it is completed by a read of that day alone.
 */
export async function readActivePlans(
  read: (path: string) => Promise<AssignedPlan[]>,
  query: { scope?: 'active'; athleteId: string | null },
): Promise<ActivePlans> {
  const plans = await read(withQuery(PATH, query))
  const today = todayValue()
  if (plans.some(plan => plan.day.dayDate === today)) return { plans, isTodayOver: false }
  const plansOfToday = await read(
    withQuery(PATH, { scope: 'all', athleteId: query.athleteId, entryDate: today }),
  )
  const isOfToday = (plan: AssignedPlan) => plan.day.dayDate === today && isCurrentAssignedPlan(plan, today)
  const missing = plansOfToday.filter(isOfToday)
  return { plans: [...plans, ...missing], isTodayOver: missing.length > 0 }
}
