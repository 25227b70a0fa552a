import type { MobileSession } from '../../types/session'
import type { AssignedPlan, AssignedSession } from '../../types/training'

/** Names one session card for good: it never opens a card of another account, athlete or day. */
export function athleteExecutionSessionKey(
  { session: { apiBaseUrl, user } }: { session: MobileSession },
  plan: AssignedPlan,
  session: Pick<AssignedSession, 'id'>,
): string {
  return JSON.stringify([apiBaseUrl, user?.id ?? null, plan.athleteId, plan.id, plan.day.dayDate, session.id])
}
