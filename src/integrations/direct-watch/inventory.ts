import {
  addLocalDateDays,
  getDirectWatchActivityEntryDate,
  getDirectWatchFedEntryDates,
  isDirectWatchSleepFile,
} from './entry-dates'
import type { DirectWatchActivityFile } from './packet-record'
import { collectCompleteDirectWatchPackets } from './packets'
import type { DirectWatchProbeResult } from './result-records'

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
