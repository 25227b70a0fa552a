import {
  addLocalDateDays,
  formatLocalDateValue,
  getDirectWatchActivityEntryDate,
} from '../../lib/direct-watch/file-dates'
import { getDirectWatchFedEntryDates, isDirectWatchSleepFile } from './entry-dates'
import { collectDirectWatchActivityFiles } from './named-files'
import type { DirectWatchActivityFile } from './packet-record'
import { collectCompleteDirectWatchPackets } from './packets'
import { probeDirectWatchClassicSession } from './plugin'
import type { DirectWatchProbeResult } from './result-records'

interface DirectWatchActivityInventory {
  entryDates: string[]
  fileCount: number
  files: DirectWatchActivityFile[]
  probe: DirectWatchProbeResult
}

/** Which days the watch still has files of; empty when it refused the key, which the probe tells. */
export async function readDirectWatchActivityInventory(
  deviceId: string,
  authKeyHex: string,
): Promise<DirectWatchActivityInventory> {
  const today = formatLocalDateValue(new Date())
  const probe = await probeDirectWatchClassicSession(deviceId, true, authKeyHex, true, today)
  const files = collectDirectWatchActivityFiles(probe)
  return { entryDates: collectDirectWatchInventoryEntryDates(files), fileCount: files.length, files, probe }
}

/** The days that these files cover, the newest first; a night may end on the day after its file. */
export function collectDirectWatchInventoryEntryDates(files: readonly DirectWatchActivityFile[]): string[] {
  const dates = files.flatMap(file => {
    const date = getDirectWatchActivityEntryDate(file)
    if (!date) return []
    // Two sports have the numbers of sleep.
    const isNight = isDirectWatchSleepFile(file) && file.type !== 1
    return isNight ? [date, addLocalDateDays(date, 1)] : [date]
  })
  return newestFirst(dates)
}

/** The days of which a reading holds whole files: each can be built from it, the newest first. */
export const collectDirectWatchReadingEntryDates = (probe: DirectWatchProbeResult): string[] =>
  newestFirst(collectCompleteDirectWatchPackets(probe).flatMap(getDirectWatchFedEntryDates))

const newestFirst = (dates: readonly string[]): string[] => [...new Set(dates)].sort().reverse()
