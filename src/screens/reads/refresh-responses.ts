import type { MobileApiClient } from '../../api/client'
import { MobileApiError } from '../../api/request'
import { readRecord } from '../../api/responses'
import { isCoachRole } from '../../lib/selection'
import type { AccountDeletionRequest, MobileUser } from '../../types/session'
import type { AppDataLoadResult } from '../../types/snapshot'
import type { AppState } from '../common/state'

export interface RefreshSelection
  extends Pick<AppState, 'selectedAthleteId' | 'selectedDayDate' | 'selectedScreen'> {
  /**
   * The date of the menus to fetch: the selected day on the nutrition screen, and today on the other screens,
   * so that today's menu is also available offline.
   */
  nutritionDate: string
}

export interface RefreshResponse extends Pick<AppState, 'accountDeletionRequest' | 'coachAiStatus'> {
  user: MobileUser
  load: AppDataLoadResult
}

/**
 * Fetches everything for a full refresh. Rejects only if the main data can't be fetched. If another request
 * fails, its part of the result is null.
 */
export async function fetchRefreshData(
  api: MobileApiClient,
  user: MobileUser,
  selection: RefreshSelection,
): Promise<RefreshResponse> {
  const isCoach = isCoachRole(user.role)
  const { nutritionDate, selectedDayDate } = selection
  const fetchData = (athleteId: string | null) =>
    api.loadAppData(user.role, selectedDayDate, athleteId, { nutritionDate })
  const selectedAthlete = isCoach ? getAthleteToFetch(selection) : null
  const [load, coachAiStatus, accountDeletionRequest] = await Promise.all([
    fetchData(isCoach ? selectedAthlete : user.athleteId).catch(async (error: unknown) => {
      // If the selected athlete has left the team, fetches the data of the whole team instead.
      const team = selectedAthlete && isNotFoundOrForbidden(error) ? await fetchData(null) : null
      if (!team?.athletes.length || team.athletes.some(({ athleteId }) => athleteId === selectedAthlete))
        throw error
      return team
    }),
    isCoach ? fetchOrNull<Record<string, unknown>>(api.getCoachAiReviewStatus(), 'status') : null,
    fetchOrNull<AccountDeletionRequest>(api.getAccountDeletionRequest(), 'request'),
  ])
  return { user, load, coachAiStatus, accountDeletionRequest }
}

function isNotFoundOrForbidden(error: unknown): boolean {
  return error instanceof MobileApiError && (error.statusCode === 403 || error.statusCode === 404)
}

/** Returns null on the team screen, which needs the data of all athletes. */
function getAthleteToFetch({ selectedAthleteId, selectedScreen }: RefreshSelection): string | null {
  return selectedScreen === 'dashboard' ? null : selectedAthleteId
}

async function fetchOrNull<Value>(response: Promise<unknown>, name: string): Promise<Value | null> {
  try {
    return readRecord(await response, name)
  } catch {
    return null
  }
}
