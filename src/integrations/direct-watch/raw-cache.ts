import type { DirectWatchDailySyncPayload } from '../../types/direct-watch'
import type { DirectWatchActivityFile } from './packet-record'
import type { DirectWatchProbeResult } from './result-records'

export const DIRECT_WATCH_RAW_CACHE_KEY = 'kaldrin.mobile.directWatchRawCache'

/** Its entries tell the watch which of its files the server has. */
export function clearDirectWatchRawCacheEntries(): void {
  localStorage.removeItem(DIRECT_WATCH_RAW_CACHE_KEY)
}

/** Which of a day's two writes the server has accepted. */
export type DirectWatchWriteKind = 'summary' | 'workouts'

/** Called for each write that the server has accepted, sent at once or from the queue, with its body. */
export function markDirectWatchRawCacheDelivered(_kind: DirectWatchWriteKind, _body: unknown): void {}

export function markDirectWatchRawCacheQueued(_cacheId: string | null | undefined): void {}
export function markDirectWatchRawCacheSubmitted(_cacheId: string | null | undefined): void {}
export function markDirectWatchRawCacheAcked(
  _cacheId: string | null | undefined,
  _ackFileIds: readonly string[],
): void {}
export function markDirectWatchRawCacheAckError(_cacheId: string | null | undefined, _error: unknown): void {}

/** The files of one entry that this watch may forget now. */
export interface DirectWatchAcknowledgement {
  cacheId: string
  fileIds: string[]
}

/** The one place that decides what a watch may forget; asked before every acknowledgement. */
export function findDirectWatchFilesToForget(_deviceId: string): DirectWatchAcknowledgement[] {
  return []
}

export interface DirectWatchActivityInventory {
  entryDates: string[]
  fileCount: number
  files: DirectWatchActivityFile[]
  probe: DirectWatchProbeResult
}

/** Builds the day from a reading that is in hand already, and keeps its files until the server has it. */
export function buildDirectWatchDailySyncPayloadFromProbe(
  _entryDate: string,
  _deviceId: string,
  _probe: DirectWatchProbeResult,
): DirectWatchDailySyncPayload {
  throw new Error('not built yet')
}

export async function readDirectWatchDailySync(
  _entryDate: string,
  _deviceId: string,
  _authKeyHex: string,
  _options: { includeHistory?: boolean; includeSleep?: boolean } = {},
): Promise<DirectWatchDailySyncPayload> {
  throw new Error('not built yet')
}

export async function readDirectWatchActivityInventory(
  _deviceId: string,
  _authKeyHex: string,
): Promise<DirectWatchActivityInventory> {
  throw new Error('not built yet')
}
