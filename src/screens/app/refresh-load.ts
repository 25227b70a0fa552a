/*
 * Collects what a refresh needs for one user: the app data, the status of the AI review for
 * coaches, and a pending request to delete the account. The three requests run side by side. Both
 * side requests turn their own failure into null, so only a failed load of the app data rejects
 * the whole result.
 */
import type { MobileApiClient } from '../../api/client'
import { isRecord } from '../../lib/guards'
import { isCoachRole } from '../../lib/selection'
import type { MobileUser } from '../../types/session'
import type { AppDataLoadResult } from '../../types/snapshot'
import type { AppState } from './state'

export interface RefreshAnswers extends Pick<AppState, 'accountDeletionRequest' | 'coachAiStatus'> {
  user: MobileUser
  load: AppDataLoadResult
}

/** Everything that a full refresh brings. Only the data itself can make it fail. */
export async function loadForUser(
  api: MobileApiClient,
  user: MobileUser,
  { selectedAthleteId, selectedDayDate, selectedScreen }: RefreshSelection,
): Promise<RefreshAnswers> {
  const isCoach = isCoachRole(user.role)
  const isWholeTeam = !isCoach || selectedScreen === 'dashboard'
  // An athlete loads their own data, whatever is selected. A coach loads the selected athlete,
  // except on the dashboard, where null stands for the whole team. Other roles also pass null.
  const athleteId = user.role === 'athlete' ? user.athleteId : isWholeTeam ? null : selectedAthleteId
  const [load, coachAiStatus, accountDeletionRequest] = await Promise.all([
    api.loadAppData(user.role, selectedDayDate, athleteId),
    isCoach ? readCoachAiStatus(api) : null,
    readDeletionRequest(api),
  ])
  return { user, load, coachAiStatus, accountDeletionRequest }
}

export type RefreshSelection = Pick<AppState, 'selectedAthleteId' | 'selectedDayDate' | 'selectedScreen'>

async function readCoachAiStatus(api: MobileApiClient): Promise<AppState['coachAiStatus']> {
  try {
    const { status } = await api.getCoachAiReviewStatus()
    return isRecord(status) ? status : null
  } catch {
    return null
  }
}

async function readDeletionRequest(api: MobileApiClient): Promise<AppState['accountDeletionRequest']> {
  try {
    return (await api.getAccountDeletionRequest()).request ?? null
  } catch {
    return null
  }
}
