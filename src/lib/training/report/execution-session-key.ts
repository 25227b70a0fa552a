import type { MobileSession } from '../../../types/session'
import type { HasSnapshot } from '../../../types/snapshot'
import type { AssignedPlan, AssignedSession } from '../../../types/training'
import { findSessionOfBlock } from '../plans/session-cancellation'
import { getAssignedPlanById } from '../training-records'

/** Names one session card for good: it never opens a card of another account, athlete or day. */
export function athleteExecutionSessionKey(
  { session: { apiBaseUrl, user } }: { session: MobileSession },
  plan: AssignedPlan,
  session: Pick<AssignedSession, 'id'>,
): string {
  return JSON.stringify([apiBaseUrl, user?.id ?? null, plan.athleteId, plan.id, plan.day.dayDate, session.id])
}

/** Names the card of the session that holds one of the blocks; null while its plan is not on the phone. */
export function findExecutionSessionKey(
  state: HasSnapshot & { session: MobileSession },
  planId: string,
  blockIds: readonly unknown[],
): string | null {
  const plan = getAssignedPlanById(state, planId)
  const session = findSessionOfBlock(plan, ...blockIds)
  return plan && session ? athleteExecutionSessionKey(state, plan, session) : null
}
