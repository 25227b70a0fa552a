import type { CoachDiaryResponse } from '../../types/diary'
import type { MobileSession } from '../../types/session'
import type { HasSnapshot, MobileDataSnapshot } from '../../types/snapshot'
import type { PendingSyncAction } from '../../types/sync'
import type { AssignedPlan, CoachDiaryEntry } from '../../types/training'
import { memoize } from '../memoize'
import { getAllAssignedPlansForAthlete } from '../training/plans/plan-selectors'
import { getPlanSessionsWithHistory } from '../training/plans/session-cancellation'
import { compareNewestFirst } from '../training/training-records'
import { isCoachDiaryResponseAcknowledged, parseCoachDiaryResponse } from './coach-diary-response'

/** A message to the athlete: a coach entry about one of the athlete's days. */
export interface AthleteCoachMessageItem {
  entry: CoachDiaryEntry
  /** Null if the plan isn't loaded. */
  plan: AssignedPlan | null
  /** Null for a plain comment, which needs no acknowledgement. */
  response: CoachDiaryResponse | null
  acknowledged: boolean
  /** The names of the training sessions that the entry is about. */
  sessionLabel: string
  unread: boolean
}

/** Contains the queue, because an acknowledgement may not have been sent yet. */
export interface MessagesState extends HasSnapshot {
  session: MobileSession
  queue: PendingSyncAction[]
}

/** Returns the messages of the signed-in athlete, unread ones first, then newest first. */
export function getAthleteCoachMessageItems(state: MessagesState): AthleteCoachMessageItem[] {
  const { user } = state.session
  if (user?.role !== 'athlete' || !user.athleteId) return []
  return listMessageItems(state.data)(state.queue).filter(({ entry }) => entry.athleteId === user.athleteId)
}

/**
 * Counts the coach responses and the changed prescriptions that the signed-in athlete has not acknowledged.
 */
export function getAthleteUnreadCoachMessageCount(state: MessagesState): number {
  if (state.session.user?.role !== 'athlete') return 0
  const changes = state.data.prescriptionChanges ?? []
  const unreadChanges = changes.filter(change => change.isCurrent && !change.acknowledgedAt)
  return getAthleteCoachMessageItems(state).filter(item => item.unread).length + unreadChanges.length
}

/** Cached, because the tab bar counts the unread messages at every render. */
const listMessageItems = memoize((data: MobileDataSnapshot) =>
  memoize((queue: PendingSyncAction[]) =>
    data.coachDiaryEntries
      .map(entry => toMessageItem({ data, queue }, entry))
      .sort(
        (left, right) =>
          Number(right.unread) - Number(left.unread) || compareNewestFirst(left.entry, right.entry),
      ),
  ),
)

export function toMessageItem(
  state: Omit<MessagesState, 'session'>,
  entry: CoachDiaryEntry,
): AthleteCoachMessageItem {
  const plans = getAllAssignedPlansForAthlete(state, entry.athleteId)
  const plan = plans.find(({ id }) => id === entry.assignedPlanId) ?? null
  const response = parseCoachDiaryResponse(entry.notes)
  const acknowledged = response !== null && isCoachDiaryResponseAcknowledged(state, entry)
  return {
    entry,
    plan,
    response,
    acknowledged,
    sessionLabel: describeSessions(plan, entry),
    unread: response !== null && !acknowledged,
  }
}

function describeSessions(plan: AssignedPlan | null, entry: CoachDiaryEntry): string {
  if (!plan) return 'Тренировка'
  const sessions = getPlanSessionsWithHistory(plan).filter(({ blocks }) =>
    blocks.some(
      ({ id, exercises }) =>
        entry.assignedBlockIds.includes(id) ||
        exercises?.some(exercise => entry.assignedExerciseIds.includes(exercise.id)),
    ),
  )
  return sessions.map(({ name }) => name).join(' · ') || plan.day.label || plan.templateName || 'Тренировка'
}
