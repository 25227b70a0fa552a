import { markKey } from '../lib/direct-watch/key-mark'
import { isRecord } from '../lib/guards'
import type { DirectWatchConfig } from '../types/device-health'
import { readJson, tryToStore, writeJson } from './json-records'

const WEARERS_KEY = 'kaldrin.mobile.directWatchWearers'

/** Who has linked a watch to this phone last, and since when its records are theirs: null for all of them. */
export interface WatchWearer {
  userId: string
  ownSince: string | null
  /** Of the key that it has accepted last; null as long as none has worked since the answer. */
  keyMark: string | null
}

/** Null when this user has never said whose records are on the watch, or somebody else has linked it since. */
export function recallWatchWearer(deviceId: string, userId: string | undefined): WatchWearer | null {
  const wearer = loadWearers()[deviceId.toLowerCase()]
  if (!isRecord(wearer) || userId === undefined || wearer['userId'] !== userId) return null
  const [ownSince, keyMark] = [wearer['ownSince'], wearer['keyMark']].map(text =>
    typeof text === 'string' ? text : null,
  )
  return { userId, ownSince: ownSince ?? null, keyMark: keyMark ?? null }
}

/** What a full phone does not take is asked once more. */
export function rememberWatchWearer(deviceId: string, wearer: WatchWearer): void {
  tryToStore(() => writeJson(WEARERS_KEY, { ...loadWearers(), [deviceId.toLowerCase()]: wearer }))
}

/** The watch has accepted this key on the wrist of this athlete. */
export function rememberWatchKey(
  deviceId: string,
  authKeyHex: string,
  wearer: Omit<WatchWearer, 'keyMark'>,
): void {
  const keyMark = markKey(authKeyHex)
  const known = recallWatchWearer(deviceId, wearer.userId)
  if (known?.keyMark !== keyMark) rememberWatchWearer(deviceId, { ...(known ?? wearer), keyMark })
}

/**
 * Whose records a link reads. It asks where nobody has said so, and where the watch has another key than the one that
 * worked last: another phone has given it that one, and its owner has worn the watch.
 */
export function settleWatchWearer(
  known: WatchWearer | null,
  authKeyHex: string | null,
): Pick<DirectWatchConfig, 'ownSince' | 'wearerAskedAt'> {
  const { keyMark = null, ownSince = null } = known ?? {}
  const isOtherKey = authKeyHex !== null && keyMark !== null && markKey(authKeyHex) !== keyMark
  return { ownSince, wearerAskedAt: known && !isOtherKey ? null : new Date().toISOString() }
}

function loadWearers(): Record<string, unknown> {
  const wearers = readJson(WEARERS_KEY, null)
  return isRecord(wearers) ? wearers : {}
}
