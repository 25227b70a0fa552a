import { isRecord } from '../lib/guards'
import type { MobileDataSnapshot } from '../types/snapshot'
import { dropDirectWatchRawFiles } from './direct-watch-files'
import { readJson, tryToStore } from './json-records'
import { dropQueuedPoints } from './queued-action'
import { compactSnapshotForStorage, createEmptySnapshot } from './snapshot'
import { SNAPSHOT_THINNERS } from './thin-snapshot'

export const SNAPSHOT_KEY = 'kaldrin.mobile.snapshot'
const SNAPSHOT_OWNER_KEY = 'kaldrin.mobile.snapshotOwnerUserId'
/** Of the five million that a phone has room for; the rest is for what people type. */
const MOST_CHARACTERS = 4_500_000

/** What was stored last, and by how many steps it was thinned. */
let last: { snapshot: MobileDataSnapshot; thinned: number } | null = null

/** Another user's snapshot reads as none. Normalise the result before use: its records are as stored. */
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
 * What is too large goes without its oldest parts. Storing it takes a slow phone up to a second, so that a snapshot that
 * is stored already is left alone, and the next one begins where the last one has fitted. False when it is not stored.
 */
export function saveSnapshot(snapshot: MobileDataSnapshot, ownerUserId: string | null | undefined): boolean {
  if (!ownerUserId) {
    clearSnapshot()
    return false
  }
  if (last?.snapshot === snapshot && isStoredFor(ownerUserId)) return true
  const thinned = last?.thinned ?? 0
  let copy = compactSnapshotForStorage(snapshot)
  for (const [index, thin] of [null, ...SNAPSHOT_THINNERS].entries()) {
    if (thin) copy = thin(copy)
    if (index < thinned) continue
    const isThinnest = index === SNAPSHOT_THINNERS.length
    if (writeCopy(JSON.stringify(copy), ownerUserId, isThinnest)) {
      last = { snapshot, thinned: index }
      return true
    }
  }
  clearSnapshot()
  return false
}

/** The next attempts have the room of the former copy, and of what can be read from the phone or a watch again. */
function writeCopy(text: string, ownerUserId: string, isThinnest: boolean): boolean {
  if (text.length > MOST_CHARACTERS && !isThinnest) return false
  const write = () => {
    localStorage.setItem(SNAPSHOT_KEY, text)
    localStorage.setItem(SNAPSHOT_OWNER_KEY, ownerUserId)
  }
  if (tryToStore(write)) return true
  removeCopy()
  dropDirectWatchRawFiles()
  if (tryToStore(write)) return true
  dropQueuedPoints()
  return tryToStore(write)
}

function isStoredFor(ownerUserId: string): boolean {
  return (
    localStorage.getItem(SNAPSHOT_OWNER_KEY) === ownerUserId && localStorage.getItem(SNAPSHOT_KEY) !== null
  )
}

export function clearSnapshot(): void {
  last = null
  removeCopy()
}

function removeCopy(): void {
  localStorage.removeItem(SNAPSHOT_KEY)
  localStorage.removeItem(SNAPSHOT_OWNER_KEY)
}
