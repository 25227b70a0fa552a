/** The phone's own service reads the watch and keeps what it has read until somebody takes it over. */
import { isSameDirectWatch } from '../../integrations/direct-watch/files-to-acknowledge'
import {
  clearDirectWatchBackgroundSyncResult,
  getDirectWatchBackgroundSyncResult,
  getDirectWatchSyncServiceStatus,
} from '../../integrations/direct-watch/plugin'
import type { DirectWatchBackgroundSyncResult } from '../../integrations/direct-watch/result-records'
import type { DirectWatchSyncServiceStatus } from '../../integrations/direct-watch/service-records'
import { hasDirectWatchServiceSyncSignal } from '../../lib/direct-watch/results'

const DIRECT_WATCH_NATIVE_MANUAL_SYNC_TIMEOUT_MS = 90_000
const DIRECT_WATCH_NATIVE_MANUAL_SYNC_POLL_MS = 1500
/** The service may have finished what it had begun just before it was asked. */
const RESULT_AGE_TOLERANCE_MS = 2000
const SETTLE_READS = 5
const SETTLE_PAUSE_MS = 1000

/** What the service was asked for, and when. */
interface AwaitedResult {
  deviceId: string
  entryDate: string | null
  startedAt: number
  /** Nobody waits for it any more when this is false. */
  isCurrent: () => boolean
}

export const delay = (ms: number): Promise<void> => new Promise(resolve => setTimeout(resolve, ms))

/** Null when the service has brought nothing in time. */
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
  if (!isResultOf(result, deviceId)) return false
  const { backgroundEntryDate, backgroundSavedAt, syncedAt } = result
  if (entryDate && backgroundEntryDate && backgroundEntryDate !== entryDate) return false
  const times = [backgroundSavedAt, syncedAt].map(text => Date.parse(text ?? ''))
  const savedAt = Math.max(...times.filter(time => !Number.isNaN(time)))
  return !Number.isFinite(savedAt) || savedAt + RESULT_AGE_TOLERANCE_MS >= startedAt
}

/** A result that names no watch is of the linked one. */
export function isResultOf(result: DirectWatchBackgroundSyncResult, deviceId: string): boolean {
  const named = result.backgroundDeviceId ?? result.deviceId
  return !named || isSameDirectWatch(named, deviceId)
}

/** Null when no status could be read. The service runs on for a moment after its work is done. */
export async function getSettledDirectWatchSyncServiceStatus(): Promise<DirectWatchSyncServiceStatus | null> {
  let status = await getDirectWatchSyncServiceStatus().catch(() => null)
  for (let read = 0; read < SETTLE_READS && status?.running; read += 1) {
    await delay(SETTLE_PAUSE_MS)
    status = await getDirectWatchSyncServiceStatus().catch(() => status)
  }
  return status
}

/** Whether the watch has accepted its key and taken in anything. */
export function isDirectWatchServiceSyncSuccessful(result: DirectWatchBackgroundSyncResult | null): boolean {
  return (
    result?.authKeyStatus === 'valid' &&
    !result.error &&
    !result.authKeyError &&
    hasDirectWatchServiceSyncSignal(result)
  )
}

/** Makes room for the next result. One that the service has stored meanwhile stays for whoever takes it over. */
export async function clearResult(result: DirectWatchBackgroundSyncResult): Promise<void> {
  try {
    const stored = await getDirectWatchBackgroundSyncResult()
    if (stored && getResultKey(stored) === getResultKey(result)) await clearDirectWatchBackgroundSyncResult()
  } catch {
    // It is taken over once more, which changes nothing.
  }
}

/** Tells one stored result from the next. */
export function getResultKey(result: DirectWatchBackgroundSyncResult): string {
  const { backgroundDeviceId, backgroundEntryDate, backgroundSavedAt, syncedAt } = result
  return JSON.stringify([backgroundSavedAt, syncedAt, backgroundDeviceId, backgroundEntryDate])
}
