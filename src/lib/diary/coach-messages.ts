import type { CoachDiaryResponse } from '../../types/diary'
import type { MobileSession } from '../../types/session'
import type { HasSnapshot, MobileDataSnapshot } from '../../types/snapshot'
import type { PendingSyncAction } from '../../types/sync'
import type { AssignedPlan, CoachDiaryEntry } from '../../types/training'
import { remember } from '../remember'
import { getAllAssignedPlansForAthlete } from '../training/plans/plan-selectors'
import { getPlanSessionsWithHistory } from '../training/plans/session-cancellation'
import { compareNewestFirst } from '../training/training-records'
import { isCoachDiaryResponseAcknowledged, parseCoachDiaryResponse } from './coach-diary-response'

/** What the coach has written about a day of the athlete. */
export interface AthleteCoachMessageItem {
  entry: CoachDiaryEntry
  /** Null when the plan is no longer on the phone. */
  plan: AssignedPlan | null
  /** Null for a plain comment, which asks for no acknowledgement. */
  response: CoachDiaryResponse | null
  acknowledged: boolean
  /** Names what the entry is about. */
  sessionLabel: string
  unread: boolean
}

/** An acknowledgement may stand in the data already, or still wait in the queue. */
export interface MessagesState extends HasSnapshot {
  session: MobileSession
  queue: PendingSyncAction[]
}

/** The signed-in athlete's messages: the unread before the others, and the newest before the older. */
export function getAthleteCoachMessageItems(state: MessagesState): AthleteCoachMessageItem[] {
  const { user } = state.session
  if (user?.role !== 'athlete' || !user.athleteId) return []
  return listMessageItems(state.data)(state.queue).filter(({ entry }) => entry.athleteId === user.athleteId)
}

/** Answers and changed prescriptions that the signed-in athlete has not yet confirmed. */
export function getAthleteUnreadCoachMessageCount(state: MessagesState): number {
  if (state.session.user?.role !== 'athlete') return 0
  const changes = state.data.prescriptionChanges ?? []
  const unreadChanges = changes.filter(change => change.isCurrent && !change.acknowledgedAt)
  return getAthleteCoachMessageItems(state).filter(item => item.unread).length + unreadChanges.length
}

/** The tab bar asks at every render, and the entries and reports of a season are many. */
const listMessageItems = remember((data: MobileDataSnapshot) =>
  remember((queue: PendingSyncAction[]) =>
    data.coachDiaryEntries
      .map(entry => toMessageItem({ data, queue }, entry))
      .sort(
        (left, right) =>
          Number(right.unread) - Number(left.unread) || compareNewestFirst(left.entry, right.entry),
      ),
  ),
)

function toMessageItem(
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
