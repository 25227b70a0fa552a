import type { MobileDataSnapshot } from '../../../types/snapshot'
import type { AssignedPlan, AssignedSession } from '../../../types/training'
import { compareText } from '../../compare-text'
import { memoize } from '../../memoize'

/** A session that was cancelled or restored, with its latest status. */
export interface SessionStatusNotice {
  plan: AssignedPlan
  session: AssignedSession
}

/**
 * Returns every session of the plan once, cancelled ones included. If there are two copies of a session, the
 * newer revision is used. If both have the same revision, the copy from `cancelledSessions` is used.
 */
export function getPlanSessionsWithHistory(plan: AssignedPlan): AssignedSession[] {
  const sessions = new Map<string, AssignedSession>()
  for (const session of [...(plan.day.sessions ?? []), ...(plan.day.cancelledSessions ?? [])]) {
    const latest = sessions.get(session.id)
    if (!latest || getStatusRevision(session) >= getStatusRevision(latest)) sessions.set(session.id, session)
  }
  return [...sessions.values()]
}

/** Returns the session that contains one of these blocks, even if it is cancelled. */
export function findSessionOfBlock(
  plan: AssignedPlan | null | undefined,
  ...blockIds: readonly unknown[]
): AssignedSession | undefined {
  const sessions = plan ? getPlanSessionsWithHistory(plan) : []
  return sessions.find(({ blocks }) => blocks?.some(({ id }) => blockIds.includes(id)))
}

/**
 * Returns the plan with each session in the list for its status: cancelled sessions in `cancelledSessions`,
 * all others in `sessions`.
 */
export const normalizeAssignedSessionProjection = memoize((plan: AssignedPlan): AssignedPlan => {
  const all = getPlanSessionsWithHistory(plan).sort((left, right) => left.orderIndex - right.orderIndex)
  const sessions = all.filter(session => session.status !== 'cancelled')
  const cancelledSessions = all.filter(session => session.status === 'cancelled')
  // Returns the same object if nothing changes, so that results which are cached for this object can still be
  // used.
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

/** Replaces all stored copies of a plan after one of its sessions was cancelled or restored. */
export function mergeSessionStatusSnapshot(
  snapshot: MobileDataSnapshot,
  assignedPlan: AssignedPlan,
): MobileDataSnapshot {
  // Deletes the plan's adaptation, which was calculated from the old sessions.
  const isAdapted = snapshot.adaptedPlan?.assignedPlanId === assignedPlan.id
  return {
    ...replaceAssignedPlan(snapshot, assignedPlan),
    adaptedPlan: isAdapted ? null : snapshot.adaptedPlan,
  }
}

/**
 * Replaces the plan in the current plans and in the history. Each copy keeps its stored `status`, because
 * this decides in which of the two lists it belongs.
 */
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
      const latest = notices.get(key)
      if (!latest || revision > getStatusRevision(latest.session)) notices.set(key, { plan, session })
    }
  }
  return [...notices.values()].sort(
    (left, right) =>
      compareText(right.session.statusChangedAt, left.session.statusChangedAt) ||
      compareText(right.plan.day.dayDate, left.plan.day.dayDate),
  )
}

/**
 * Returns the revision of the session to which a block belongs. Forms store it when they are rendered and
 * send it with the report: the server refuses a report if the session was cancelled or restored in between.
 */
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

/** Parses the revision that a form has stored as text. Returns null for invalid text. */
export function parseCapturedSessionStatusRevision(value: string | null | undefined): number | null {
  if (!value || !/^\d+$/.test(value)) return null
  const revision = Number(value)
  return Number.isSafeInteger(revision) ? revision : null
}

function getStatusRevision(session: AssignedSession): number {
  return session.statusRevision ?? 0
}
