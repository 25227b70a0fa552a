import { isRecord } from '../lib/guards'
import type { MobileDataSnapshot } from '../types/snapshot'
import { deleteDirectWatchFileContents } from './direct-watch-files'
import { readJson, tryToStore } from './json-records'
import { deleteQueuedSamples } from './queued-action'
import { SNAPSHOT_REDUCTIONS } from './reduce-snapshot'
import { compactSnapshotForStorage, createEmptySnapshot } from './snapshot'

export const SNAPSHOT_KEY = 'kaldrin.mobile.snapshot'
const SNAPSHOT_OWNER_KEY = 'kaldrin.mobile.snapshotOwnerUserId'
/** The maximum number of characters. Phones have room for about five million: the rest is for user input. */
const MAX_SNAPSHOT_LENGTH = 4_500_000

/** The snapshot that was stored last, and the number of reductions that it needed. */
let lastSaved: { snapshot: MobileDataSnapshot; reductionCount: number } | null = null

/**
 * Returns an empty snapshot if the stored one belongs to another user. The records are not validated: call
 * `normalizeMobileDataSnapshot` before you use them.
 */
export function loadSnapshot(ownerUserId: string | null | undefined): MobileDataSnapshot {
  const isOwner = Boolean(ownerUserId) && localStorage.getItem(SNAPSHOT_OWNER_KEY) === ownerUserId
  const stored = isOwner ? readJson(SNAPSHOT_KEY, null) : null
  const empty: Record<string, unknown> = { ...createEmptySnapshot() }
  const fields = Object.entries(isRecord(stored) ? stored : {}).filter(
    ([field, value]) => Array.isArray(value) || !Array.isArray(empty[field]),
  )
  return { ...createEmptySnapshot(), ...Object.fromEntries(fields) }
}

/**
 * Stores the snapshot. If it is too large, leaves out data in several steps, beginning with old data. Returns
 * false if the snapshot is not stored.
 *
 * This can take a second on a slow phone. It therefore skips a snapshot that is already stored, and begins
 * with the reductions that the last one needed.
 */
export function saveSnapshot(snapshot: MobileDataSnapshot, ownerUserId: string | null | undefined): boolean {
  if (!ownerUserId) {
    clearSnapshot()
    return false
  }
  if (lastSaved?.snapshot === snapshot && isStoredFor(ownerUserId)) return true
  const reductionCount = lastSaved?.reductionCount ?? 0
  let copy = compactSnapshotForStorage(snapshot)
  for (const [index, reduce] of [null, ...SNAPSHOT_REDUCTIONS].entries()) {
    if (reduce) copy = reduce(copy)
    if (index < reductionCount) continue
    const isSmallest = index === SNAPSHOT_REDUCTIONS.length
    if (writeSnapshot(JSON.stringify(copy), ownerUserId, isSmallest)) {
      lastSaved = { snapshot, reductionCount: index }
      return true
    }
  }
  clearSnapshot()
  return false
}

/**
 * Writes a snapshot to local storage. If the storage is full, first deletes the previous snapshot, and then
 * data that can be read again from the phone or a watch. Returns false if the text is too long or doesn't
 * fit.
 */
function writeSnapshot(text: string, ownerUserId: string, isSmallest: boolean): boolean {
  if (text.length > MAX_SNAPSHOT_LENGTH && !isSmallest) return false
  const write = () => {
    localStorage.setItem(SNAPSHOT_KEY, text)
    localStorage.setItem(SNAPSHOT_OWNER_KEY, ownerUserId)
  }
  if (tryToStore(write)) return true
  removeSnapshot()
  deleteDirectWatchFileContents()
  if (tryToStore(write)) return true
  deleteQueuedSamples()
  return tryToStore(write)
}

function isStoredFor(ownerUserId: string): boolean {
  return (
    localStorage.getItem(SNAPSHOT_OWNER_KEY) === ownerUserId && localStorage.getItem(SNAPSHOT_KEY) !== null
  )
}

export function clearSnapshot(): void {
  lastSaved = null
  removeSnapshot()
}

function removeSnapshot(): void {
  localStorage.removeItem(SNAPSHOT_KEY)
  localStorage.removeItem(SNAPSHOT_OWNER_KEY)
}
