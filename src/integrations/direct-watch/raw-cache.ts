import { isRecord } from '../../lib/guards'
import { DIRECT_WATCH_RAW_CACHE_KEY } from '../../storage/direct-watch-files'
import { readJson, tryToStore, writeJson } from '../../storage/json-records'
import type { RawHealthPayload } from '../../types/device-health'
import type { DirectWatchDailySyncPayload } from '../../types/direct-watch'
import { buildDirectWatchDailySyncPayload } from './day-payload'
import {
  type DirectWatchAcknowledgement,
  findForgettableDirectWatchFiles,
  isDelivered,
  isSameDirectWatch,
} from './files-to-forget'
import { getDirectWatchFileKey } from './packets'
import {
  createDirectWatchRawCacheEntry,
  type DirectWatchRawCacheEntry,
  normalizeDirectWatchRawCacheEntry,
  renewDirectWatchRawCacheEntry,
} from './raw-cache-entry'
import { dropLongFiles, dropOldEntries } from './raw-cache-room'
import type { DirectWatchProbeResult } from './result-records'
import { normalizeString } from './values'

const COMPACT_HEX_LENGTH = 2048

/** Its entries tell the watch which of its files the server has. */
export function clearDirectWatchRawCacheEntries(): void {
  localStorage.removeItem(DIRECT_WATCH_RAW_CACHE_KEY)
}

/** The newest first. */
export function loadDirectWatchRawCacheEntries(): DirectWatchRawCacheEntry[] {
  let stored: unknown = null
  tryToStore(() => {
    stored = readJson(DIRECT_WATCH_RAW_CACHE_KEY, null)
  })
  if (!Array.isArray(stored)) return []
  return stored.map(normalizeDirectWatchRawCacheEntry).filter(({ id }) => id.trim() !== '')
}

/** On a full phone long files go first and then the cache itself: the watch still has them all. */
function writeDirectWatchRawCacheEntries(entries: readonly DirectWatchRawCacheEntry[]): void {
  const kept = dropOldEntries(entries)
  const write = (list: readonly DirectWatchRawCacheEntry[]) =>
    tryToStore(() => writeJson(DIRECT_WATCH_RAW_CACHE_KEY, list))
  const isStored = write(kept) || write(kept.map(entry => dropLongFiles(entry, COMPACT_HEX_LENGTH)))
  if (!isStored) tryToStore(clearDirectWatchRawCacheEntries)
}

function updateDirectWatchRawCacheEntry(
  cacheId: string | null | undefined,
  change: (entry: DirectWatchRawCacheEntry) => Partial<DirectWatchRawCacheEntry>,
): void {
  if (!cacheId) return
  const entries = loadDirectWatchRawCacheEntries()
  writeDirectWatchRawCacheEntries(
    entries.map(entry => (entry.id === cacheId ? { ...entry, ...change(entry) } : entry)),
  )
}

/** Called for each write that the server has accepted, sent at once or from the queue: a day, or trainings. */
export function markDirectWatchRawCacheDelivered(body: object): void {
  const records: unknown[] = 'workouts' in body && Array.isArray(body.workouts) ? body.workouts : [body]
  for (const { rawPayload, sourceWorkoutId, syncedAt } of records.filter(isRecord)) {
    if (!isRecord(rawPayload)) continue
    const name = normalizeString(sourceWorkoutId) ?? 'summary'
    updateDirectWatchRawCacheEntry(
      normalizeString(rawPayload['directWatchRawCacheId']),
      ({ deliveredWrites, syncedAt: ownMoments }) =>
        ownMoments.includes(normalizeString(syncedAt) ?? '')
          ? { deliveredWrites: [...new Set([...deliveredWrites, name])] }
          : {},
    )
  }
}

export function markDirectWatchRawCacheQueued(cacheId: string | null | undefined): void {
  updateDirectWatchRawCacheEntry(cacheId, () => ({
    queuedAt: new Date().toISOString(),
    status: 'queued',
  }))
}

/** Its acknowledgement begins. */
export function markDirectWatchRawCacheSubmitted(cacheId: string | null | undefined): void {
  updateDirectWatchRawCacheEntry(cacheId, () => ({
    status: 'submitted',
    submittedAt: new Date().toISOString(),
  }))
}

/** The watch has forgotten these files, whichever entries hold them. */
export function markDirectWatchRawCacheAcked(
  cacheId: string | null | undefined,
  ackFileIds: readonly string[],
): void {
  const ids = [...new Set(ackFileIds.map(id => id.trim()).filter(Boolean))]
  const forgotten = new Set(ids.map(getDirectWatchFileKey))
  const entries = loadDirectWatchRawCacheEntries()
  const acked = entries.find(({ id }) => id === cacheId)
  if (!acked) return
  const forget = (entry: DirectWatchRawCacheEntry): DirectWatchRawCacheEntry => ({
    ...entry,
    files: entry.files.map(file =>
      forgotten.has(getDirectWatchFileKey(file.idHex)) ? { ...file, isForgotten: true } : file,
    ),
  })
  const status = {
    ackedAt: new Date().toISOString(),
    ackError: null,
    ackFileIds: ids,
    status: 'acked',
  } as const
  writeDirectWatchRawCacheEntries(
    entries
      .map(entry => (isSameDirectWatch(entry.deviceId, acked.deviceId) ? forget(entry) : entry))
      .map(entry => (entry.id === cacheId ? { ...entry, ...status } : entry)),
  )
}

export function markDirectWatchRawCacheAckError(cacheId: string | null | undefined, error: unknown): void {
  const message = error instanceof Error ? error.message : error
  const ackError = normalizeString(message) ?? 'ACK не выполнен.'
  updateDirectWatchRawCacheEntry(cacheId, () => ({ ackError, status: 'ack-error' }))
}

/** Whether the server has the day as this reading has made it. */
export function isDirectWatchRawCacheDelivered(cacheId: string | null | undefined): boolean {
  const entry = loadDirectWatchRawCacheEntries().find(({ id }) => id === cacheId)
  return entry !== undefined && isDelivered(entry)
}

/** The one place that decides what a watch may forget; asked before every acknowledgement. */
export function findDirectWatchFilesToForget(deviceId: string): DirectWatchAcknowledgement[] {
  return findForgettableDirectWatchFiles(loadDirectWatchRawCacheEntries(), deviceId)
}

/** Builds the day from a reading that is in hand already, and keeps its files until the server has it. */
export function buildDirectWatchDailySyncPayloadFromProbe(
  entryDate: string,
  deviceId: string,
  probe: DirectWatchProbeResult,
): DirectWatchDailySyncPayload {
  const payload = buildDirectWatchDailySyncPayload(entryDate, probe)
  return attachDirectWatchRawCacheId(
    payload,
    saveDirectWatchRawSyncCache(entryDate, deviceId, probe, payload),
  )
}

function saveDirectWatchRawSyncCache(
  entryDate: string,
  deviceId: string,
  probe: DirectWatchProbeResult,
  payload: DirectWatchDailySyncPayload,
): string | null {
  const entry = createDirectWatchRawCacheEntry(entryDate, deviceId, probe, payload)
  if (!entry) return null
  const entries = loadDirectWatchRawCacheEntries()
  const known = entries.find(({ id }) => id === entry.id)
  const others = entries.filter(other => other !== known)
  writeDirectWatchRawCacheEntries([renewDirectWatchRawCacheEntry(entry, known), ...others])
  return entry.id
}

/** Every write that the reading leads to names the entry that it would deliver. */
export function attachDirectWatchRawCacheId(
  payload: DirectWatchDailySyncPayload,
  rawCacheId: string | null,
): DirectWatchDailySyncPayload {
  if (!rawCacheId) return payload
  const stamp = <Stamped extends { rawPayload: RawHealthPayload | null }>(record: Stamped): Stamped => ({
    ...record,
    rawPayload: { ...record.rawPayload, directWatchRawCacheId: rawCacheId },
  })
  const { summary, workouts } = payload
  return {
    ...payload,
    rawCacheId,
    summary: stamp(summary),
    workouts: { ...workouts, workouts: workouts.workouts.map(stamp) },
  }
}
