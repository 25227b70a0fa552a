import { isSameDirectWatch } from './files-to-forget'
import type { DirectWatchRawCacheEntry } from './raw-cache-entry'

/** What the phone keeps of the readings of a watch, and what it can do without. */

const DIRECT_WATCH_RAW_CACHE_LIMIT = 6
/** With those that wait for their acknowledgement: a month of days and some to spare. */
const WAITING_LIMIT = 40

/** The newest as they are; of the others whatever the watch has still to forget, without the content of files. */
export function dropOldEntries(entries: readonly DirectWatchRawCacheEntry[]): DirectWatchRawCacheEntry[] {
  const newest = entries.slice(0, DIRECT_WATCH_RAW_CACHE_LIMIT)
  const waiting = entries
    .filter((entry, index) => index >= newest.length && isWaiting(entry, entries.slice(0, index)))
    .map(entry => dropLongFiles(entry, 0))
  return [...newest, ...waiting].slice(0, WAITING_LIMIT)
}

/** A later reading of the same day has whatever the watch still holds of it. */
function isWaiting(
  { deviceId, entryDate, files }: DirectWatchRawCacheEntry,
  newer: readonly DirectWatchRawCacheEntry[],
): boolean {
  const isReadAgain = newer.some(
    entry => entry.entryDate === entryDate && isSameDirectWatch(entry.deviceId, deviceId),
  )
  return !isReadAgain && files.some(({ isForgotten, isWhole }) => isWhole && !isForgotten)
}

/** The files stay known: only the content of those that are longer goes. */
export const dropLongFiles = (
  entry: DirectWatchRawCacheEntry,
  longest: number,
): DirectWatchRawCacheEntry => ({
  ...entry,
  files: entry.files.map(file => ({
    ...file,
    rawHex: file.rawHex && file.rawHex.length <= longest ? file.rawHex : null,
  })),
})
