import type { MobileSession } from '../../../types/session'
import type { HasSnapshot } from '../../../types/snapshot'
import type { AssignedPlan, AssignedSession } from '../../../types/training'
import { findSessionOfBlock } from '../plans/session-cancellation'
import { getAssignedPlanById } from '../training-records'

/**
 * Returns a key for the card of one session. It is different for each server, user, athlete and plan day, so
 * that a stored key can't open a wrong card.
 */
export function athleteExecutionSessionKey(
  { session: { apiBaseUrl, user } }: { session: MobileSession },
  plan: AssignedPlan,
  session: Pick<AssignedSession, 'id'>,
): string {
  return JSON.stringify([apiBaseUrl, user?.id ?? null, plan.athleteId, plan.id, plan.day.dayDate, session.id])
}

/**
 * Returns the card key of the session that contains one of these blocks, or null if its plan isn't loaded.
 */
export function findExecutionSessionKey(
  state: HasSnapshot & { session: MobileSession },
  planId: string,
  blockIds: readonly unknown[],
): string | null {
  const plan = getAssignedPlanById(state, planId)
  const session = findSessionOfBlock(plan, ...blockIds)
  return plan && session ? athleteExecutionSessionKey(state, plan, session) : null
}
