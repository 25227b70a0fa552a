import { buildDirectWatchDailySyncPayload } from '../../lib/direct-watch/day-payload'
import {
  type DirectWatchAcknowledgement,
  isEntryDelivered,
  isSameDirectWatch,
  listAcknowledgements,
} from '../../lib/direct-watch/files-to-acknowledge'
import { getDirectWatchFileKey } from '../../lib/direct-watch/packets'
import {
  createDirectWatchRawCacheEntry,
  type DirectWatchRawCacheEntry,
  normalizeDirectWatchRawCacheEntry,
  withPreviousDeliveryState,
} from '../../lib/direct-watch/raw-cache-entry'
import { removeFileContent, removeOldEntries } from '../../lib/direct-watch/raw-cache-size'
import type { DirectWatchProbeResult } from '../../lib/direct-watch/result-records'
import { normalizeString } from '../../lib/direct-watch/values'
import { isRecord } from '../../lib/guards'
import { DIRECT_WATCH_RAW_CACHE_KEY } from '../../storage/direct-watch-files'
import { readJson, tryToStore, writeJson } from '../../storage/json-records'
import type { RawHealthPayload } from '../../types/device-health'
import type { DirectWatchDailySyncPayload } from '../../types/direct-watch'

const MAX_COMPACT_HEX_LENGTH = 2048

/**
 * The raw cache in local storage lists the activity files of the last device reads, and what the server has
 * accepted of them. It decides which files the watch can delete.
 */

export function clearDirectWatchRawCacheEntries(): void {
  localStorage.removeItem(DIRECT_WATCH_RAW_CACHE_KEY)
}

/** Returns the entries, newest first. Ignores damaged data. */
export function loadDirectWatchRawCacheEntries(): DirectWatchRawCacheEntry[] {
  let stored: unknown = null
  tryToStore(() => {
    stored = readJson(DIRECT_WATCH_RAW_CACHE_KEY, null)
  })
  if (!Array.isArray(stored)) return []
  return stored.map(normalizeDirectWatchRawCacheEntry).filter(({ id }) => id.trim() !== '')
}

/**
 * Stores the entries. If the storage is full, removes the content of long files. If this is not enough,
 * deletes the whole cache: the watch still has all files that were not acknowledged.
 */
function writeDirectWatchRawCacheEntries(entries: readonly DirectWatchRawCacheEntry[]): void {
  const keptEntries = removeOldEntries(entries)
  const write = (list: readonly DirectWatchRawCacheEntry[]) =>
    tryToStore(() => writeJson(DIRECT_WATCH_RAW_CACHE_KEY, list))
  const isStored =
    write(keptEntries) || write(keptEntries.map(entry => removeFileContent(entry, MAX_COMPACT_HEX_LENGTH)))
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

/**
 * Records in the raw cache that the server has accepted this day summary, or these workouts. Call this for
 * every accepted health write, also for those from the queue. Data that does not come from the watch is
 * ignored.
 */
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

/** Records that the acknowledgement of the files has started. */
export function markDirectWatchRawCacheSubmitted(cacheId: string | null | undefined): void {
  updateDirectWatchRawCacheEntry(cacheId, () => ({
    status: 'submitted',
    submittedAt: new Date().toISOString(),
  }))
}

/** Records that the watch has deleted these files, in all entries of this watch. */
export function markDirectWatchRawCacheAcked(
  cacheId: string | null | undefined,
  ackFileIds: readonly string[],
): void {
  const ids = [...new Set(ackFileIds.map(id => id.trim()).filter(Boolean))]
  const forgotten = new Set(ids.map(getDirectWatchFileKey))
  const entries = loadDirectWatchRawCacheEntries()
  const acked = entries.find(({ id }) => id === cacheId)
  if (!acked) return
  const markFilesForgotten = (entry: DirectWatchRawCacheEntry): DirectWatchRawCacheEntry => ({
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
      .map(entry => (isSameDirectWatch(entry.deviceId, acked.deviceId) ? markFilesForgotten(entry) : entry))
      .map(entry => (entry.id === cacheId ? { ...entry, ...status } : entry)),
  )
}

export function markDirectWatchRawCacheAckError(cacheId: string | null | undefined, error: unknown): void {
  const message = error instanceof Error ? error.message : error
  const ackError = normalizeString(message) ?? 'ACK не выполнен.'
  updateDirectWatchRawCacheEntry(cacheId, () => ({ ackError, status: 'ack-error' }))
}

/** True if the server has accepted the day summary and all workouts of this entry. */
export function isDirectWatchRawCacheDelivered(cacheId: string | null | undefined): boolean {
  const entry = loadDirectWatchRawCacheEntries().find(({ id }) => id === cacheId)
  return entry !== undefined && isEntryDelivered(entry)
}

/**
 * Returns the files that the watch can delete now. Call this before every acknowledgement: the result can
 * change.
 */
export function listDirectWatchFilesToAcknowledge(deviceId: string): DirectWatchAcknowledgement[] {
  return listAcknowledgements(loadDirectWatchRawCacheEntries(), deviceId)
}

/**
 * Builds the payload of one date and adds its files to the raw cache. Throws if the probe has no data for
 * this date.
 */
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
  const previous = entries.find(({ id }) => id === entry.id)
  const otherEntries = entries.filter(other => other !== previous)
  writeDirectWatchRawCacheEntries([withPreviousDeliveryState(entry, previous), ...otherEntries])
  return entry.id
}

/**
 * Adds the id of the raw cache entry to the day summary and to each workout, so that the entry is found when
 * the server has accepted them.
 */
export function attachDirectWatchRawCacheId(
  payload: DirectWatchDailySyncPayload,
  rawCacheId: string | null,
): DirectWatchDailySyncPayload {
  if (!rawCacheId) return payload
  const withCacheId = <Stamped extends { rawPayload: RawHealthPayload | null }>(
    record: Stamped,
  ): Stamped => ({
    ...record,
    rawPayload: { ...record.rawPayload, directWatchRawCacheId: rawCacheId },
  })
  const { summary, workouts } = payload
  return {
    ...payload,
    rawCacheId,
    summary: withCacheId(summary),
    workouts: { ...workouts, workouts: workouts.workouts.map(withCacheId) },
  }
}
