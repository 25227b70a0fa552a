import { isRecord } from '../lib/guards'
import { readJson, tryToStore, writeJson } from './json-records'

const WEARERS_KEY = 'kaldrin.mobile.directWatchWearers'

/** Who has linked a watch to this phone last, and since when its records are theirs: null for all of them. */
export interface WatchWearer {
  userId: string
  ownSince: string | null
}

/** Null when this user has never said whose records are on the watch, or somebody else has linked it since. */
export function recallWatchWearer(deviceId: string, userId: string | undefined): WatchWearer | null {
  const wearer = loadWearers()[deviceId.toLowerCase()]
  if (!isRecord(wearer) || userId === undefined || wearer['userId'] !== userId) return null
  const { ownSince } = wearer
  return { userId, ownSince: typeof ownSince === 'string' ? ownSince : null }
}

/** What a full phone does not take is asked once more. */
export function rememberWatchWearer(deviceId: string, wearer: WatchWearer): void {
  tryToStore(() => writeJson(WEARERS_KEY, { ...loadWearers(), [deviceId.toLowerCase()]: wearer }))
}

function loadWearers(): Record<string, unknown> {
  const wearers = readJson(WEARERS_KEY, null)
  return isRecord(wearers) ? wearers : {}
}
