import { compareText } from '../../lib/compare-text'
import { isGiven } from '../../lib/guards'
import {
  addLocalDateDays,
  getDirectWatchActivityEntryDate,
  getDirectWatchFedEntryDates,
  isDirectWatchSleepFile,
} from './entry-dates'
import type { DirectWatchActivityFile } from './packet-record'
import { collectCompleteDirectWatchPackets } from './packets'
import type { DirectWatchProbeResult } from './result-records'

/** Every file that the watch has named, whether it was handed over or only listed; the newest first. */
export function collectDirectWatchActivityFiles({
  decryptedPackets = [],
}: DirectWatchProbeResult): DirectWatchActivityFile[] {
  const files = new Map<string, DirectWatchActivityFile>()
  for (const { activityFiles = [], activityFile } of decryptedPackets) {
    for (const file of [...activityFiles, activityFile].filter(isGiven)) files.set(getFileKey(file), file)
  }
  return [...files.values()].sort(
    (left, right) => compareText(right.timestamp, left.timestamp) || compareText(left.idHex, right.idHex),
  )
}

const getFileKey = ({ idHex, timestamp, type, subtype, detailType }: DirectWatchActivityFile): string =>
  idHex ?? [timestamp, type, subtype, detailType].map(part => part ?? '').join(':')

/** The days that these files cover, the newest first; a night may end on the day after its file. */
export function collectDirectWatchInventoryEntryDates(files: readonly DirectWatchActivityFile[]): string[] {
  const dates = files.flatMap(file => {
    const date = getDirectWatchActivityEntryDate(file)
    if (!date) return []
    return isDirectWatchSleepFile(file) ? [date, addLocalDateDays(date, 1)] : [date]
  })
  return newestFirst(dates)
}

/** The days of which a reading holds whole files: each can be built from it, the newest first. */
export const collectDirectWatchReadingEntryDates = (probe: DirectWatchProbeResult): string[] =>
  newestFirst(collectCompleteDirectWatchPackets(probe).flatMap(getDirectWatchFedEntryDates))

const newestFirst = (dates: readonly string[]): string[] => [...new Set(dates)].sort().reverse()
