import { isRecord } from '../lib/guards'
import type { MobileDataSnapshot } from '../types/snapshot'
import { dropDirectWatchRawFiles } from './direct-watch-files'
import { readJson, writeJson } from './json-records'
import { compactSnapshotForStorage, createEmptySnapshot } from './snapshot'

export const SNAPSHOT_KEY = 'kaldrin.mobile.snapshot'
/** Of a team's last days; they come newest first. */
const FEW_REVIEWS = 30
const SNAPSHOT_OWNER_KEY = 'kaldrin.mobile.snapshotOwnerUserId'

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
 * What does not fit goes without its old reviews, each of which holds a whole day, and then without its workouts.
 * False when it is not stored at all.
 */
export function saveSnapshot(snapshot: MobileDataSnapshot, ownerUserId: string | null | undefined): boolean {
  if (!ownerUserId) {
    clearSnapshot()
    return false
  }
  const compacted = compactSnapshotForStorage(snapshot)
  const withFewReviews = { ...compacted, coachAiReviews: compacted.coachAiReviews.slice(0, FEW_REVIEWS) }
  const withoutWorkouts = { ...withFewReviews, deviceWorkouts: [], deviceWorkoutLinks: [] }
  // The second attempt has the room that the former snapshot took, and the files that a watch still holds.
  for (const attempt of [compacted, compacted, withFewReviews, withoutWorkouts]) {
    try {
      writeJson(SNAPSHOT_KEY, attempt)
      localStorage.setItem(SNAPSHOT_OWNER_KEY, ownerUserId)
      return true
    } catch {
      clearSnapshot()
      dropDirectWatchRawFiles()
    }
  }
  return false
}

export function clearSnapshot(): void {
  localStorage.removeItem(SNAPSHOT_KEY)
  localStorage.removeItem(SNAPSHOT_OWNER_KEY)
}
