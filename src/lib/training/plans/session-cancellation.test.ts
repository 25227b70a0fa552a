/*
 * These tests cover how cancelled and restored sessions are sorted into their lists, merged into
 * the stored snapshot, reported as notices and matched to a form's revision. The builders below
 * produce plans of one athlete that share an id unless a case overrides it, so several plans can
 * stand for copies of the same one. Revisions decide which copy of a session is the newest.
 */
import { describe, expect, test } from 'vitest'
import { planOf } from '../../../../tests/records'
import type { MobileDataSnapshot } from '../../../types/snapshot'
import type { AdaptedPlan, AssignedPlan, AssignedSession } from '../../../types/training'
import {
  getExecutionSessionStatusRevision,
  getSessionStatusNotices,
  mergeSessionStatusSnapshot,
  normalizeAssignedSessionProjection,
  parseCapturedSessionStatusRevision,
} from './session-cancellation'

function makeSession(id: string, changes: Partial<AssignedSession> = {}): AssignedSession {
  return { id, name: id, orderIndex: 0, status: 'scheduled', blocks: [], ...changes }
}

/**
 * Leaves the key `cancelledSessions` out if no list is given, so that cases can cover plans
 * without one.
 */
function makePlan(
  sessions: AssignedSession[],
  cancelledSessions?: AssignedSession[],
  changes: Partial<AssignedPlan> = {},
): AssignedPlan {
  const lists = cancelledSessions ? { sessions, cancelledSessions } : { sessions }
  return { ...planOf({ dayDate: '2025-03-05', ...lists }, { athleteId: 'anna' }), ...changes }
}

/**
 * Without an argument the key `statusRevision` is absent, and the code then counts the revision as
 * 0. Both helpers use the id "morning", so their results are two copies of one session.
 */
const active = (statusRevision?: number): AssignedSession =>
  makeSession('morning', statusRevision === undefined ? {} : { statusRevision })
const cancelled = (statusRevision?: number): AssignedSession => ({
  ...active(statusRevision),
  status: 'cancelled',
})

// Cancelled copies are read last and win a tie, so equal or absent revisions give "cancelled". An
// active copy with revision 2 still beats a cancelled one with revision 1. After that the status
// alone picks the list, wherever the copy was stored.
describe('puts each session only into the list of its newest status:', () => {
  test.each([
    ['cancelled', 'two copies with equal revisions', [active(1)], [cancelled(1)]],
    ['cancelled', 'two copies without revisions', [active()], [cancelled()]],
    ['active', 'a newer active copy', [active(2)], [cancelled(1)]],
    ['cancelled', 'a cancelled copy in the list of active sessions', [cancelled(1)], undefined],
    ['active', 'a newer restored copy in the list of cancelled sessions', [cancelled(1)], [active(2)]],
    ['active', 'a plan without a list of cancelled sessions', [active()], undefined],
  ])('the session is %s with %s', (expected, _, sessions, cancelledSessions) => {
    const { day } = normalizeAssignedSessionProjection(makePlan(sessions, cancelledSessions))
    expect(day.sessions).toHaveLength(expected === 'active' ? 1 : 0)
    // A length check needs a list, so the last case also shows that a missing `cancelledSessions`
    // becomes an empty one.
    expect(day.cancelledSessions).toHaveLength(expected === 'cancelled' ? 1 : 0)
  })
})

test('puts a restored session back at its place in the day', () => {
  const at = (orderIndex: number) => makeSession(`${orderIndex}`, { orderIndex })
  // The restored session is read after the other two, so without sorting by `orderIndex` it would
  // end up last.
  const { day } = normalizeAssignedSessionProjection(makePlan([at(1), at(2)], [at(0)]))
  expect(day.sessions.map(({ id }) => id)).toEqual(['0', '1', '2'])
})

test('a confirmed cancellation replaces all stored copies of the plan and deletes its adaptation', () => {
  const stored = makePlan([active()])
  const snapshot = {
    savedAt: null,
    assignedPlans: [stored, makePlan([], [], { athleteId: 'boris' })],
    assignedPlanHistory: [{ ...stored, status: 'completed' }],
    adaptedPlan: { assignedPlanId: 'plan' } as AdaptedPlan,
  } as MobileDataSnapshot

  // The confirmed plan still has its cancelled session among the active ones, so the merge must
  // also move it.
  const merged = mergeSessionStatusSnapshot(snapshot, makePlan([cancelled(1)]))
  expect(merged.assignedPlans[0]?.day.cancelledSessions).toEqual([cancelled(1)])
  // Boris's plan has the same id, but a copy is replaced only if the athlete matches too.
  // Otherwise the same object is kept.
  expect(merged.assignedPlans[1]).toBe(snapshot.assignedPlans[1])
  // The history copy takes the new sessions but keeps its own "completed" status, which decides
  // the list it belongs to.
  expect(merged.assignedPlanHistory[0]).toMatchObject({ status: 'completed', day: { sessions: [] } })
  expect(merged.adaptedPlan).toBeNull()
  expect(merged.savedAt).not.toBeNull()

  // A plan with an unknown id matches no stored copy, so the plans and the adaptation stay as they
  // were.
  const ofAnother = mergeSessionStatusSnapshot(snapshot, makePlan([], [], { id: 'other' }))
  expect(ofAnother.assignedPlans).toEqual(snapshot.assignedPlans)
  expect(ofAnother.adaptedPlan).toBe(snapshot.adaptedPlan)
})

test('lists the latest status change of each session, newest first', () => {
  const at = (id: string, statusChangedAt: string | null, statusRevision = 1): AssignedSession =>
    makeSession(id, { statusChangedAt, statusRevision })
  // "never", "odd" and the last session are skipped, because their revisions 0, 1.5 and none are
  // not positive integers. The first two have the latest date, so they would lead the list if they
  // were let through.
  const current = makePlan([
    at('early', '2025-03-01T08:00:00Z'),
    at('late', '2025-03-03T08:00:00Z', 3),
    at('undated', null),
    at('never', '2025-03-09T08:00:00Z', 0),
    at('odd', '2025-03-09T08:00:00Z', 1.5),
    active(),
  ])
  // Shares plan and session id with "late" above, so the two compete for one notice and revision 3
  // beats 2.
  const history = makePlan([at('late', '2025-03-02T08:00:00Z', 2)])
  // Changed at the same moment as "early" but planned a day later, so it comes first in the tie.
  const nextDay = makePlan([at('same time', '2025-03-01T08:00:00Z')], [], {
    id: 'next',
    day: { ...makePlan([at('same time', '2025-03-01T08:00:00Z')]).day, dayDate: '2025-03-06' },
  })
  const ofBoris = makePlan([at('his', '2025-03-03T08:00:00Z')], [], { id: 'his', athleteId: 'boris' })

  const notices = getSessionStatusNotices([current, history, nextDay, ofBoris], 'anna')
  expect(notices.map(notice => notice.session.id)).toEqual(['late', 'same time', 'early', 'undated'])
  expect(notices[0]?.session.statusRevision).toBe(3)
  expect(getSessionStatusNotices([current], null)).toEqual([])
})

test('finds the revision of the session to which a block belongs, even if it is cancelled', () => {
  const blocks = [{ id: 'block', name: '' }] as AssignedSession['blocks']
  const plans = [
    makePlan([active()], [makeSession('evening', { status: 'cancelled', statusRevision: 4, blocks })]),
  ]
  expect(getExecutionSessionStatusRevision(plans, 'plan', 'block')).toBe(4)
  // Null means that no session was found. A session without a revision would give 0 instead.
  expect(getExecutionSessionStatusRevision(plans, 'plan', 'other')).toBeNull()
  expect(getExecutionSessionStatusRevision(plans, 'other', 'block')).toBeNull()
})

// Only digits are accepted, so a sign, a point or a space gives null, while leading zeros do no
// harm. 9007199254740991 is the largest safe integer; the next number is refused because it could
// no longer be told apart from its neighbours.
test.each([
  ['7', 7],
  ['007', 7],
  ['9007199254740991', 9007199254740991],
  ['9007199254740992', null],
  ['', null],
  ['-1', null],
  ['1.0', null],
  [' 3', null],
  [null, null],
])('parses the stored revision %j as %j', (text, revision) => {
  expect(parseCapturedSessionStatusRevision(text)).toBe(revision)
})
