import { isSameDirectWatch } from './files-to-acknowledge'
import type { DirectWatchRawCacheEntry } from './raw-cache-entry'

/** Limits the size of the raw cache. */

const DIRECT_WATCH_RAW_CACHE_LIMIT = 6
/** Enough for a month of dates with files that are not acknowledged yet. */
const MAX_ENTRIES = 40

/**
 * Returns the entries to keep: the newest ones unchanged, and older ones only if the watch still has to
 * delete some of their files. The content of these older files is removed.
 */
export function removeOldEntries(entries: readonly DirectWatchRawCacheEntry[]): DirectWatchRawCacheEntry[] {
  const newest = entries.slice(0, DIRECT_WATCH_RAW_CACHE_LIMIT)
  const unacknowledged = entries
    .filter((entry, index) => index >= newest.length && hasFilesToAcknowledge(entry, entries.slice(0, index)))
    .map(entry => removeFileContent(entry, 0))
  return [...newest, ...unacknowledged].slice(0, MAX_ENTRIES)
}

/**
 * True if the watch still has files of this entry that it must delete. False if `newer` contains an entry of
 * the same watch and date, because that entry lists all files that are left.
 */
function hasFilesToAcknowledge(
  { deviceId, entryDate, files }: DirectWatchRawCacheEntry,
  newer: readonly DirectWatchRawCacheEntry[],
): boolean {
  const hasNewerRead = newer.some(
    entry => entry.entryDate === entryDate && isSameDirectWatch(entry.deviceId, deviceId),
  )
  return !hasNewerRead && files.some(({ isForgotten, isWhole }) => isWhole && !isForgotten)
}

/** Removes the content of files that are longer than `maxHexLength`. The entry still lists these files. */
export const removeFileContent = (
  entry: DirectWatchRawCacheEntry,
  maxHexLength: number,
): DirectWatchRawCacheEntry => ({
  ...entry,
  files: entry.files.map(file => ({
    ...file,
    rawHex: file.rawHex && file.rawHex.length <= maxHexLength ? file.rawHex : null,
  })),
})
