import { isDirectWatchSleepFile, listDirectWatchDataDates } from '../../lib/direct-watch/entry-dates'
import {
  addLocalDateDays,
  formatLocalDateValue,
  getDirectWatchActivityEntryDate,
} from '../../lib/direct-watch/file-dates'
import { collectDirectWatchActivityFiles } from '../../lib/direct-watch/named-files'
import type { DirectWatchActivityFile } from '../../lib/direct-watch/packet-record'
import { collectCompleteDirectWatchPackets } from '../../lib/direct-watch/packets'
import type { DirectWatchProbeResult } from '../../lib/direct-watch/result-records'
import { probeDirectWatchClassicSession } from './plugin'

interface DirectWatchActivityInventory {
  entryDates: string[]
  fileCount: number
  files: DirectWatchActivityFile[]
  probe: DirectWatchProbeResult
}

/**
 * Connects to the watch and lists all files on it, with the dates that they cover. The list is also empty if
 * the watch refused the key: see `probe.authKeyStatus`.
 */
export async function readDirectWatchActivityInventory(
  deviceId: string,
  authKeyHex: string,
): Promise<DirectWatchActivityInventory> {
  const today = formatLocalDateValue(new Date())
  const probe = await probeDirectWatchClassicSession(deviceId, true, authKeyHex, true, today)
  const files = collectDirectWatchActivityFiles(probe)
  return { entryDates: collectDirectWatchInventoryEntryDates(files), fileCount: files.length, files, probe }
}

/**
 * Returns the dates that these files cover, newest first. Sleep may end on the day after the date of its
 * file.
 */
export function collectDirectWatchInventoryEntryDates(files: readonly DirectWatchActivityFile[]): string[] {
  const dates = files.flatMap(file => {
    const date = getDirectWatchActivityEntryDate(file)
    if (!date) return []
    // Excludes workouts (type 1), because two sports have the same subtypes as sleep.
    const isNight = isDirectWatchSleepFile(file) && file.type !== 1
    return isNight ? [date, addLocalDateDays(date, 1)] : [date]
  })
  return sortNewestFirst(dates)
}

/** Returns the dates for which the probe contains data from complete files, newest first. */
export const collectDirectWatchProbeEntryDates = (probe: DirectWatchProbeResult): string[] =>
  sortNewestFirst(collectCompleteDirectWatchPackets(probe).flatMap(listDirectWatchDataDates))

const sortNewestFirst = (dates: readonly string[]): string[] => [...new Set(dates)].sort().reverse()
