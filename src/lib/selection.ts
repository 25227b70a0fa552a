import type { CoachAthlete } from '../types/coach-review'
import type { MobileSession } from '../types/session'
import type { HasSnapshot } from '../types/snapshot'
import type { AssignedPlan } from '../types/training'

export interface HasAthleteChoice {
  session: MobileSession
  selectedAthleteId: string | null
}

export function isCoachRole(role: string | null | undefined): role is 'coach' | 'admin' {
  return role === 'coach' || role === 'admin'
}

export function getDefaultScreenForRole(role: string | null | undefined): 'nutrition' | 'dashboard' {
  return role === 'canteen' ? 'nutrition' : 'dashboard'
}

export function getSelectedAthlete(
  state: HasSnapshot & Pick<HasAthleteChoice, 'selectedAthleteId'>,
): CoachAthlete | null {
  return state.data.athletes.find(athlete => athlete.athleteId === state.selectedAthleteId) ?? null
}

/** The athlete whose data the screens show: an athlete's own, for everyone else the chosen one. */
export function getActiveAthleteId(state: HasAthleteChoice): string | null {
  const user = state.session.user
  return user?.role === 'athlete' ? user.athleteId || null : state.selectedAthleteId
}

export function getPlansForAthlete(state: HasSnapshot, athleteId: string | null | undefined): AssignedPlan[] {
  return athleteId ? state.data.assignedPlans.filter(plan => plan.athleteId === athleteId) : []
}

/** Newest day first. */
export function getAssignedPlanHistoryForAthlete(
  state: HasSnapshot,
  athleteId: string | null | undefined,
): AssignedPlan[] {
  if (!athleteId) return []
  return state.data.assignedPlanHistory
    .filter(plan => plan.athleteId === athleteId)
    .sort(
      (left, right) =>
        compareText(right.day.dayDate, left.day.dayDate) ||
        compareText(right.createdAt, left.createdAt) ||
        compareText(left.id, right.id),
    )
}

export function getAthleteExecutionPlans(
  state: HasSnapshot,
  athleteId: string | null | undefined,
): AssignedPlan[] {
  return onePerId([
    ...getPlansForAthlete(state, athleteId),
    ...getAssignedPlanHistoryForAthlete(state, athleteId),
  ])
}

export function getAllAssignedPlansForAthlete(
  state: HasSnapshot,
  athleteId: string | null | undefined,
): AssignedPlan[] {
  if (!athleteId) return []
  const history = state.data.assignedPlanHistory.filter(plan => plan.athleteId === athleteId)
  return onePerId([...getPlansForAthlete(state, athleteId), ...history])
}

/** A later copy replaces the content and keeps the place of the first one. */
function onePerId(plans: AssignedPlan[]): AssignedPlan[] {
  return [...new Map(plans.map(plan => [plan.id, plan])).values()]
}

function compareText(left: string, right: string): number {
  if (left === right) return 0
  return left < right ? -1 : 1
}
