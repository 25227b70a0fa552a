/**
 * Waits for, compares and deletes the results of background reads. The phone stores only the newest result,
 * until the app has processed it.
 */

import {
  clearDirectWatchBackgroundSyncResult,
  getDirectWatchBackgroundSyncResult,
  getDirectWatchSyncServiceStatus,
} from '../../integrations/direct-watch/plugin'
import { isSameDirectWatch } from '../../lib/direct-watch/files-to-acknowledge'
import type { DirectWatchBackgroundSyncResult } from '../../lib/direct-watch/result-records'
import { hasDirectWatchServiceSyncSignal } from '../../lib/direct-watch/results'
import type { DirectWatchSyncServiceStatus } from '../../lib/direct-watch/service-records'

const DIRECT_WATCH_NATIVE_MANUAL_SYNC_TIMEOUT_MS = 90_000
const DIRECT_WATCH_NATIVE_MANUAL_SYNC_POLL_MS = 1500
/**
 * Accepts results that were stored up to 2 seconds before the request, because the sync service may already
 * have been reading the watch.
 */
const RESULT_AGE_TOLERANCE_MS = 2000
const MAX_STATUS_CHECKS = 5
const STATUS_CHECK_DELAY_MS = 1000

/** Identifies a requested background read, so that its result can be recognized. */
interface AwaitedResult {
  deviceId: string
  entryDate: string | null
  startedAt: number
  /** Returns false when the caller no longer needs the result. */
  isCurrent: () => boolean
}

export const delay = (ms: number): Promise<void> => new Promise(resolve => setTimeout(resolve, ms))

/**
 * Waits up to 90 seconds for the result of the requested background read. Returns null if there is none by
 * then, or if the caller no longer needs it.
 */
export async function waitForDirectWatchNativeBackgroundResult(
  awaited: AwaitedResult,
): Promise<DirectWatchBackgroundSyncResult | null> {
  const deadline = Date.now() + DIRECT_WATCH_NATIVE_MANUAL_SYNC_TIMEOUT_MS
  while (Date.now() <= deadline && awaited.isCurrent()) {
    await delay(DIRECT_WATCH_NATIVE_MANUAL_SYNC_POLL_MS)
    const result = await getDirectWatchBackgroundSyncResult().catch(() => null)
    if (result && isAwaitedResult(result, awaited)) return result
  }
  return null
}

export function isAwaitedResult(
  result: DirectWatchBackgroundSyncResult,
  { deviceId, entryDate, startedAt }: Omit<AwaitedResult, 'isCurrent'>,
): boolean {
  if (!isResultOfWatch(result, deviceId)) return false
  const { backgroundEntryDate, backgroundSavedAt, syncedAt } = result
  if (entryDate && backgroundEntryDate && backgroundEntryDate !== entryDate) return false
  const times = [backgroundSavedAt, syncedAt].map(text => Date.parse(text ?? ''))
  const savedAt = Math.max(...times.filter(time => !Number.isNaN(time)))
  return !Number.isFinite(savedAt) || savedAt + RESULT_AGE_TOLERANCE_MS >= startedAt
}

/** True if the result comes from this watch, or doesn't contain a watch id. */
export function isResultOfWatch(result: DirectWatchBackgroundSyncResult, deviceId: string): boolean {
  const resultDeviceId = result.backgroundDeviceId ?? result.deviceId
  return !resultDeviceId || isSameDirectWatch(resultDeviceId, deviceId)
}

/**
 * Returns the status of the sync service, or null if it can't be loaded. If the service is running, first
 * waits up to 5 seconds until it stops.
 */
export async function getSettledDirectWatchSyncServiceStatus(): Promise<DirectWatchSyncServiceStatus | null> {
  let status = await getDirectWatchSyncServiceStatus().catch(() => null)
  for (let check = 0; check < MAX_STATUS_CHECKS && status?.running; check += 1) {
    await delay(STATUS_CHECK_DELAY_MS)
    status = await getDirectWatchSyncServiceStatus().catch(() => status)
  }
  return status
}

/** True if the watch has accepted the authentication key and the phone has sent any data or request to it. */
export function isDirectWatchServiceSyncSuccessful(result: DirectWatchBackgroundSyncResult | null): boolean {
  return (
    result?.authKeyStatus === 'valid' &&
    !result.error &&
    !result.authKeyError &&
    hasDirectWatchServiceSyncSignal(result)
  )
}

/** Deletes the stored result of a background read, unless the phone has replaced it with a newer one. */
export async function deleteBackgroundResult(result: DirectWatchBackgroundSyncResult): Promise<void> {
  try {
    const stored = await getDirectWatchBackgroundSyncResult()
    if (stored && getBackgroundResultKey(stored) === getBackgroundResultKey(result))
      await clearDirectWatchBackgroundSyncResult()
  } catch {
    // Ignores the error. The app then processes the result again later, which changes nothing.
  }
}

/** Returns a string that identifies the result. A newer result has another key. */
export function getBackgroundResultKey(result: DirectWatchBackgroundSyncResult): string {
  const { backgroundDeviceId, backgroundEntryDate, backgroundSavedAt, syncedAt } = result
  return JSON.stringify([backgroundSavedAt, syncedAt, backgroundDeviceId, backgroundEntryDate])
}
