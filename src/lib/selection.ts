import type { CoachAthlete } from '../types/coach-review'
import type { MobileSession, MobileUser } from '../types/session'
import type { HasSnapshot, MobileDataSnapshot } from '../types/snapshot'

interface HasAthleteChoice {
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

/**
 * Returns the athlete whom a coach's screen shows: the one with `athleteId`, else the selected one, else the
 * first of the team.
 */
export function getCoachContextAthlete(
  state: HasSnapshot & Pick<HasAthleteChoice, 'selectedAthleteId'>,
  athleteId: string | null,
): CoachAthlete | null {
  const { athletes } = state.data
  const requested = athletes.find(athlete => athlete.athleteId === athleteId)
  return requested ?? getSelectedAthlete(state) ?? athletes[0] ?? null
}

/**
 * Returns the athlete whose data the screens show: the signed-in athlete, or for other users the selected
 * athlete.
 */
export function getActiveAthleteId(state: HasAthleteChoice): string | null {
  const user = state.session.user
  return user?.role === 'athlete' ? user.athleteId || null : state.selectedAthleteId
}

/**
 * Returns the athlete to select. Athletes can select only themselves. For other users, the current selection
 * stays if the athlete is still in the team, otherwise the first athlete is selected.
 */
export function resolveSelectedAthleteId(
  user: MobileUser | null,
  data: Pick<MobileDataSnapshot, 'athletes'>,
  currentAthleteId: string | null,
): string | null {
  if (user?.role === 'athlete') return user.athleteId
  const athletes = data.athletes.map(athlete => athlete.athleteId)
  return currentAthleteId && athletes.includes(currentAthleteId) ? currentAthleteId : (athletes[0] ?? null)
}
