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

/**
 * Loads the state from local storage. Also moves the token of an invitation from the address of the page to
 * the state.
 */
export function loadStoredState(): StoredState & Pick<AppState, 'connection'> {
  const session = loadSession(readRuntimeConfig().apiBaseUrl)
  const { user } = session
  const invitationToken = takeInvitationToken()
  const data = loadValidSnapshot(user?.id)
  const userState = loadUserState(user)
  return {
    ...userState,
    aiReviewByDay: buildCoachAiReviewByDay(data.coachAiReviews),
    coachReadinessChartMetrics: loadCoachReadinessChartMetrics(),
    coachReadinessChartPeriod: loadCoachReadinessChartPeriod(),
    connection: createMobileConnectionState(),
    data,
    nutritionInvitationAcceptanceDraft: invitationToken ? { fullName: '', token: invitationToken } : null,
    queue: loadQueueWithConsent(user?.id, userState.healthDataConsent),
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

function loadValidSnapshot(userId: string | undefined): MobileDataSnapshot {
  const stored = loadSnapshot(userId)
  const snapshot = normalizeMobileDataSnapshot(stored)
  // Saves the snapshot immediately if the normalization has removed workouts, to free their space.
  if (snapshot.deviceWorkouts.length < stored.deviceWorkouts.length) saveSnapshot(snapshot, userId)
  return snapshot
}

/**
 * Loads the queue. Deletes health data that the user has not agreed to send, and adds writes that were
 * interrupted when the app was closed.
 */
function loadQueueWithConsent(userId: string | undefined, consent: HealthDataConsent): PendingSyncAction[] {
  queueInterruptedWrites()
  const stored = loadQueue()
  if (!userId) return stored
  const { queue, removedCount } = removeQueuedHealthDataActions(stored, userId, consent)
  if (removedCount === 0) return stored
  // Clears the raw cache, which decides what files the watch can delete. The server has never received the
  // data that was just deleted.
  clearDirectWatchRawCacheEntries()
  // Ignores a full storage, because the next flush removes the health data from the stored queue.
  tryToStore(() => saveQueue(queue))
  return queue
}
