import { isGiven } from '../../lib/guards'
import { getDirectWatchFileKey } from './packets'
import type { DirectWatchRawCacheEntry } from './raw-cache-entry'
import { type DirectWatchRawCacheFile, isSameDirectWatchFile } from './raw-cache-file'
import { getDirectWatchWorkoutFileGroupKey } from './workout-files'

/** The files of one entry that this watch may forget now. */
export interface DirectWatchAcknowledgement {
  cacheId: string
  fileIds: string[]
}

/**
 * The one rule of what a watch may forget, since nothing else holds it afterwards: a file of which every day that
 * it feeds has reached the server, in a reading that held the file whole and as the watch has it now. The files of a
 * workout go together: the server replaces a workout by what the next reading makes of it.
 *
 * The newest entry comes first, and a file is named once.
 */
export function findForgettableDirectWatchFiles(
  entries: readonly DirectWatchRawCacheEntry[],
  deviceId: string,
): DirectWatchAcknowledgement[] {
  const own = entries.filter(entry => isSameDirectWatch(entry.deviceId, deviceId))
  const held = collectHeldFiles(own)
  const delivered = own.filter(isDelivered)
  const missing = held.filter(({ file }) => !isOnServer(file, delivered))
  const openWorkouts = new Set(
    missing.map(({ file }) => getDirectWatchWorkoutFileGroupKey(file)).filter(isGiven),
  )
  const ready = held.filter(
    item => !missing.includes(item) && !openWorkouts.has(getDirectWatchWorkoutFileGroupKey(item.file) ?? ''),
  )
  return own
    .map(({ id }) => ({
      cacheId: id,
      fileIds: ready.filter(({ cacheId }) => cacheId === id).map(({ file }) => file.idHex),
    }))
    .filter(({ fileIds }) => fileIds.length > 0)
}

export const isSameDirectWatch = (left: string, right: string): boolean =>
  left.trim().toLowerCase() === right.trim().toLowerCase()

/** What the watch has as far as the phone knows: the newest reading of a file counts. */
function collectHeldFiles(entries: readonly DirectWatchRawCacheEntry[]) {
  const newest = new Map<string, { cacheId: string; file: DirectWatchRawCacheFile }>()
  for (const { id, files } of entries) {
    for (const file of files) {
      const key = getDirectWatchFileKey(file.idHex)
      if (!newest.has(key)) newest.set(key, { cacheId: id, file })
    }
  }
  return [...newest.values()].filter(({ file }) => !file.isForgotten)
}

/** The server has the day as this reading has made it, wherever each of its workouts stands. */
export function isDelivered({ deliveredWrites, summary }: DirectWatchRawCacheEntry): boolean {
  return deliveredWrites.includes('summary') && deliveredWrites.length > summary.workoutCount
}

function isOnServer(file: DirectWatchRawCacheFile, delivered: readonly DirectWatchRawCacheEntry[]): boolean {
  const hasDay = (entryDate: string) =>
    delivered.some(
      entry => entry.entryDate === entryDate && entry.files.some(held => isSameDirectWatchFile(held, file)),
    )
  return file.isWhole && file.entryDates.length > 0 && file.entryDates.every(hasDay)
}
