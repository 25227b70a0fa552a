import { hashWatchKey } from '../lib/direct-watch/key-hash'
import { isRecord } from '../lib/guards'
import type { DirectWatchConfig } from '../types/device-health'
import { readJson, tryToStore, writeJson } from './json-records'

const WEARERS_KEY = 'kaldrin.mobile.directWatchWearers'

/**
 * The user who linked a watch last. Records from before `ownSince` belong to somebody else. Null means that
 * all records are the user's own.
 */
export interface WatchOwner {
  userId: string
  ownSince: string | null
  /** A hash of the authentication key that the watch accepted last, or null if it has accepted none yet. */
  keyMark: string | null
}

/**
 * Returns the stored owner of a watch if it is the given user. Returns null if the user has never said whose
 * records are on the watch, or if another user has linked it since.
 */
export function loadWatchOwner(deviceId: string, userId: string | undefined): WatchOwner | null {
  const wearer = loadWearers()[deviceId.toLowerCase()]
  if (!isRecord(wearer) || userId === undefined || wearer['userId'] !== userId) return null
  const [ownSince, keyMark] = [wearer['ownSince'], wearer['keyMark']].map(text =>
    typeof text === 'string' ? text : null,
  )
  return { userId, ownSince: ownSince ?? null, keyMark: keyMark ?? null }
}

/** Stores the owner of a watch. Does nothing if the storage is full: the user is asked again then. */
export function saveWatchOwner(deviceId: string, wearer: WatchOwner): void {
  tryToStore(() => writeJson(WEARERS_KEY, { ...loadWearers(), [deviceId.toLowerCase()]: wearer }))
}

/** Stores that the watch has accepted this authentication key while it was linked by this user. */
export function saveAcceptedWatchKey(
  deviceId: string,
  authKeyHex: string,
  wearer: Omit<WatchOwner, 'keyMark'>,
): void {
  const keyMark = hashWatchKey(authKeyHex)
  const known = loadWatchOwner(deviceId, wearer.userId)
  if (known?.keyMark !== keyMark) saveWatchOwner(deviceId, { ...(known ?? wearer), keyMark })
}

/**
 * Returns from when the records on a watch count, and whether the user must be asked about this. The question
 * is necessary if the user has never answered it, or if the watch has a new authentication key: it was linked
 * to another phone then, and somebody else may have worn it.
 */
export function getWatchOwnerFields(
  known: WatchOwner | null,
  authKeyHex: string | null,
): Pick<DirectWatchConfig, 'ownSince' | 'wearerAskedAt'> {
  const { keyMark = null, ownSince = null } = known ?? {}
  const isOtherKey = authKeyHex !== null && keyMark !== null && hashWatchKey(authKeyHex) !== keyMark
  return { ownSince, wearerAskedAt: known && !isOtherKey ? null : new Date().toISOString() }
}

function loadWearers(): Record<string, unknown> {
  const wearers = readJson(WEARERS_KEY, null)
  return isRecord(wearers) ? wearers : {}
}
