import type { MobileDataSnapshot } from '../../../types/snapshot'
import type { AssignedPlan, AssignedSession } from '../../../types/training'
import { compareText } from '../../compare-text'
import { remember } from '../../remember'

/** The latest status of a session whose status ever changed. */
export interface SessionStatusNotice {
  plan: AssignedPlan
  session: AssignedSession
}

/**
 * Every session of the day once. Of two copies the newer revision wins, and on equal revisions the
 * later copy, so that a cancellation is never hidden by an older active copy.
 */
export function getPlanSessionsWithHistory(plan: AssignedPlan): AssignedSession[] {
  const sessions = new Map<string, AssignedSession>()
  for (const session of [...(plan.day.sessions ?? []), ...(plan.day.cancelledSessions ?? [])]) {
    const held = sessions.get(session.id)
    if (!held || getStatusRevision(session) >= getStatusRevision(held)) sessions.set(session.id, session)
  }
  return [...sessions.values()]
}

/** The session that holds one of the blocks, called off or not. */
export function findSessionOfBlock(
  plan: AssignedPlan | null | undefined,
  ...blockIds: readonly unknown[]
): AssignedSession | undefined {
  const sessions = plan ? getPlanSessionsWithHistory(plan) : []
  return sessions.find(({ blocks }) => blocks?.some(({ id }) => blockIds.includes(id)))
}

/** The same plan with each session in the one list that its status names, a restored one at its old place. */
export const normalizeAssignedSessionProjection = remember((plan: AssignedPlan): AssignedPlan => {
  const all = getPlanSessionsWithHistory(plan).sort((left, right) => left.orderIndex - right.orderIndex)
  const sessions = all.filter(session => session.status !== 'cancelled')
  const cancelledSessions = all.filter(session => session.status === 'cancelled')
  // What was worked out of the plan stays true with it.
  const isSplit =
    isSameList(plan.day.sessions, sessions) && isSameList(plan.day.cancelledSessions, cancelledSessions)
  return isSplit ? plan : { ...plan, day: { ...plan.day, sessions, cancelledSessions } }
})

function isSameList(
  list: readonly AssignedSession[] | undefined,
  other: readonly AssignedSession[],
): boolean {
  return list?.length === other.length && list.every((session, index) => session === other[index])
}

/** Puts the plan that answers a status change in place of its stored copies. */
export function mergeSessionStatusSnapshot(
  snapshot: MobileDataSnapshot,
  assignedPlan: AssignedPlan,
): MobileDataSnapshot {
  // An adaptation was worked out from the sessions as they stood before the change.
  const isAdapted = snapshot.adaptedPlan?.assignedPlanId === assignedPlan.id
  return {
    ...replaceAssignedPlan(snapshot, assignedPlan),
    adaptedPlan: isAdapted ? null : snapshot.adaptedPlan,
  }
}

/** Which of the two lists a plan stands in follows from its stored status, so that stays. */
export function replaceAssignedPlan(
  snapshot: MobileDataSnapshot,
  assignedPlan: AssignedPlan,
): MobileDataSnapshot {
  const changed = normalizeAssignedSessionProjection(assignedPlan)
  const replace = (stored: AssignedPlan): AssignedPlan =>
    stored.id === changed.id && stored.athleteId === changed.athleteId
      ? { ...changed, status: stored.status }
      : stored
  return {
    ...snapshot,
    assignedPlans: snapshot.assignedPlans.map(replace),
    assignedPlanHistory: snapshot.assignedPlanHistory.map(replace),
    savedAt: new Date().toISOString(),
  }
}

export function getSessionStatusNotices(
  plans: readonly AssignedPlan[],
  athleteId: string | null | undefined,
): SessionStatusNotice[] {
  if (!athleteId) return []
  const notices = new Map<string, SessionStatusNotice>()
  for (const plan of plans) {
    if (plan.athleteId !== athleteId) continue
    for (const session of getPlanSessionsWithHistory(plan)) {
      const revision = getStatusRevision(session)
      if (!Number.isInteger(revision) || revision <= 0) continue
      const key = JSON.stringify([plan.id, session.id])
      const held = notices.get(key)
      if (!held || revision > getStatusRevision(held.session)) notices.set(key, { plan, session })
    }
  }
  return [...notices.values()].sort(
    (left, right) =>
      compareText(right.session.statusChangedAt, left.session.statusChangedAt) ||
      compareText(right.plan.day.dayDate, left.plan.day.dayDate),
  )
}

/** The revision a report of this block is made against; captured when its form is drawn. */
export function getExecutionSessionStatusRevision(
  plans: readonly AssignedPlan[],
  planId: string,
  blockId: string,
): number | null {
  const session = findSessionOfBlock(
    plans.find(({ id }) => id === planId),
    blockId,
  )
  return session ? getStatusRevision(session) : null
}

/** Reads back the revision that a form carried as text. */
export function parseCapturedSessionStatusRevision(value: string | null | undefined): number | null {
  if (!value || !/^\d+$/.test(value)) return null
  const revision = Number(value)
  return Number.isSafeInteger(revision) ? revision : null
}

function getStatusRevision(session: AssignedSession): number {
  return session.statusRevision ?? 0
}
