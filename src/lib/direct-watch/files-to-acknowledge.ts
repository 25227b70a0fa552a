import { isDefined } from '../guards'
import { getDirectWatchFileKey } from './packets'
import type { DirectWatchRawCacheEntry } from './raw-cache-entry'
import { type DirectWatchRawCacheFile, isSameDirectWatchFileState } from './raw-cache-file'
import { getDirectWatchWorkoutFileGroupKey } from './workout-files'

/**
 * To acknowledge a file means to tell the watch that the server has its data. The watch then deletes the
 * file.
 */

/** The files of one raw cache entry that can be acknowledged now. */
export interface DirectWatchAcknowledgement {
  cacheId: string
  fileIds: string[]
}

/**
 * Returns the files of this watch that can be acknowledged: the server has the newest data of the file for
 * every date. The files of a workout are returned only together. If the watch kept one of them, the next
 * device read would replace the workout on the server with an incomplete one.
 */
export function listAcknowledgements(
  entries: readonly DirectWatchRawCacheEntry[],
  deviceId: string,
): DirectWatchAcknowledgement[] {
  const watchEntries = entries.filter(entry => isSameDirectWatch(entry.deviceId, deviceId))
  const watchFiles = listNewestFiles(watchEntries)
  const deliveredEntries = watchEntries.filter(isEntryDelivered)
  const undelivered = watchFiles.filter(({ file }) => !isFileDelivered(file, deliveredEntries))
  const incompleteWorkoutKeys = new Set(
    undelivered.map(({ file }) => getDirectWatchWorkoutFileGroupKey(file)).filter(isDefined),
  )
  const acknowledgeable = watchFiles.filter(
    item =>
      !undelivered.includes(item) &&
      !incompleteWorkoutKeys.has(getDirectWatchWorkoutFileGroupKey(item.file) ?? ''),
  )
  return watchEntries
    .map(({ id }) => ({
      cacheId: id,
      fileIds: acknowledgeable.filter(({ cacheId }) => cacheId === id).map(({ file }) => file.idHex),
    }))
    .filter(({ fileIds }) => fileIds.length > 0)
}

export const isSameDirectWatch = (left: string, right: string): boolean =>
  left.trim().toLowerCase() === right.trim().toLowerCase()

/** Returns the files that are still on the watch, each from the newest entry that contains it. */
function listNewestFiles(entries: readonly DirectWatchRawCacheEntry[]) {
  const newest = new Map<string, { cacheId: string; file: DirectWatchRawCacheFile }>()
  for (const { id, files } of entries) {
    for (const file of files) {
      const key = getDirectWatchFileKey(file.idHex)
      if (!newest.has(key)) newest.set(key, { cacheId: id, file })
    }
  }
  return [...newest.values()].filter(({ file }) => !file.isForgotten)
}

/** True if the server has accepted the day summary and all workouts of this entry. */
export function isEntryDelivered({ deliveredWrites, summary }: DirectWatchRawCacheEntry): boolean {
  return deliveredWrites.includes('summary') && deliveredWrites.length > summary.workoutCount
}

function isFileDelivered(
  file: DirectWatchRawCacheFile,
  deliveredEntries: readonly DirectWatchRawCacheEntry[],
): boolean {
  const hasDay = (entryDate: string) =>
    deliveredEntries.some(
      entry =>
        entry.entryDate === entryDate &&
        entry.files.some(cachedFile => isSameDirectWatchFileState(cachedFile, file)),
    )
  return file.isWhole && file.entryDates.length > 0 && file.entryDates.every(hasDay)
}
