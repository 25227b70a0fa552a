import { readRuntimeConfig } from '../../config'
import { clearDirectWatchRawCacheEntries } from '../../integrations/direct-watch/raw-cache'
import { buildCoachAiReviewByDay } from '../../lib/coach-review/reviews'
import { createMobileConnectionState } from '../../lib/connection-status'
import { removeQueuedHealthDataActions } from '../../privacy/health-data-consent'
import {
  loadCoachReadinessChartMetrics,
  loadCoachReadinessChartPeriod,
} from '../../storage/chart-preferences'
import { tryToStore } from '../../storage/json-records'
import { loadQueue, loadSelectedAthleteId, loadSession, saveQueue } from '../../storage/local-store'
import { normalizeMobileDataSnapshot } from '../../storage/snapshot'
import { loadSnapshot, saveSnapshot } from '../../storage/stored-snapshot'
import { queueInterruptedWrites } from '../../sync/direct-write'
import type { HealthDataConsent } from '../../types/session'
import type { MobileDataSnapshot } from '../../types/snapshot'
import type { PendingSyncAction } from '../../types/sync'
import {
  clearNutritionInvitationTokenFromLocation,
  readNutritionInvitationTokenFromLocation,
} from '../account/invitation-link'
import { getFirstScreen, loadUserState } from '../account/user-state'
import type { AppState, StoredState } from '../common/state'

/** Everything that the last run has left on the phone, and the invitation that the page was opened with. */
export function loadStoredState(): StoredState & Pick<AppState, 'connection'> {
  const session = loadSession(readRuntimeConfig().apiBaseUrl)
  const { user } = session
  const invitationToken = takeInvitationToken()
  const data = loadSoundSnapshot(user?.id)
  const userState = loadUserState(user)
  return {
    ...userState,
    aiReviewByDay: buildCoachAiReviewByDay(data.coachAiReviews),
    coachReadinessChartMetrics: loadCoachReadinessChartMetrics(),
    coachReadinessChartPeriod: loadCoachReadinessChartPeriod(),
    connection: createMobileConnectionState(),
    data,
    nutritionInvitationAcceptanceDraft: invitationToken ? { fullName: '', token: invitationToken } : null,
    queue: loadAllowedQueue(user?.id, userState.healthDataConsent),
    selectedAthleteId: loadSelectedAthleteId(),
    selectedScreen: getFirstScreen(user, userState.healthDataConsent),
    session,
  }
}

function takeInvitationToken(): string | null {
  const token = readNutritionInvitationTokenFromLocation()
  if (token) clearNutritionInvitationTokenFromLocation()
  return token
}

function loadSoundSnapshot(userId: string | undefined): MobileDataSnapshot {
  const stored = loadSnapshot(userId)
  const snapshot = normalizeMobileDataSnapshot(stored)
  // The room that dropped workouts took is needed at once.
  if (snapshot.deviceWorkouts.length < stored.deviceWorkouts.length) saveSnapshot(snapshot, userId)
  return snapshot
}

/** Health data that its user has not agreed to send, or no longer agrees to, never waits for the network. */
function loadAllowedQueue(userId: string | undefined, consent: HealthDataConsent): PendingSyncAction[] {
  queueInterruptedWrites()
  const stored = loadQueue()
  if (!userId) return stored
  const { queue, removedCount } = removeQueuedHealthDataActions(stored, userId, consent)
  if (removedCount === 0) return stored
  // Its entries would tell the watch that these records have reached the server.
  clearDirectWatchRawCacheEntries()
  // Should the phone be full, the next pass over the queue takes them out.
  tryToStore(() => saveQueue(queue))
  return queue
}
