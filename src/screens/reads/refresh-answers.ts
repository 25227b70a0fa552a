import type { MobileApiClient } from '../../api/client'
import { MobileApiError } from '../../api/request'
import { readRecord } from '../../api/responses'
import { isCoachRole } from '../../lib/selection'
import type { AccountDeletionRequest, MobileUser } from '../../types/session'
import type { AppDataLoadResult } from '../../types/snapshot'
import type { AppState } from '../common/state'

export interface RefreshSelection
  extends Pick<AppState, 'selectedAthleteId' | 'selectedDayDate' | 'selectedScreen'> {
  /** Today on every screen but that of nutrition: a changed menu has to be on the phone in the dining hall. */
  nutritionDate: string
}

export interface RefreshAnswers extends Pick<AppState, 'accountDeletionRequest' | 'coachAiStatus'> {
  user: MobileUser
  load: AppDataLoadResult
}

/** Everything that a full refresh brings. Only the data itself can make it fail. */
export async function loadForUser(
  api: MobileApiClient,
  user: MobileUser,
  selection: RefreshSelection,
): Promise<RefreshAnswers> {
  const isCoach = isCoachRole(user.role)
  const { nutritionDate, selectedDayDate } = selection
  const load = (athleteId: string | null) =>
    api.loadAppData(user.role, selectedDayDate, athleteId, { nutritionDate })
  const chosen = isCoach ? findChosenAthlete(selection) : null
  const [data, coachAiStatus, accountDeletionRequest] = await Promise.all([
    load(isCoach ? chosen : user.athleteId).catch(async (error: unknown) => {
      // The chosen athlete may have left the team: the coach goes on with the others.
      const team = chosen && isGoneOrHidden(error) ? await load(null) : null
      if (!team?.athletes.length || team.athletes.some(({ athleteId }) => athleteId === chosen)) throw error
      return team
    }),
    isCoach ? readIfAnswered<Record<string, unknown>>(api.getCoachAiReviewStatus(), 'status') : null,
    readIfAnswered<AccountDeletionRequest>(api.getAccountDeletionRequest(), 'request'),
  ])
  return { user, load: data, coachAiStatus, accountDeletionRequest }
}

function isGoneOrHidden(error: unknown): boolean {
  return error instanceof MobileApiError && (error.statusCode === 403 || error.statusCode === 404)
}

/** Null for the whole team, which a coach's first screen shows. */
function findChosenAthlete({ selectedAthleteId, selectedScreen }: RefreshSelection): string | null {
  return selectedScreen === 'dashboard' ? null : selectedAthleteId
}

async function readIfAnswered<Value>(answer: Promise<unknown>, name: string): Promise<Value | null> {
  try {
    return readRecord(await answer, name)
  } catch {
    return null
  }
}
