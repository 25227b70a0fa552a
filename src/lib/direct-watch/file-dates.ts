/**
 * Dates of watch data are dates in the time zone of the watch, which each file contains. The phone can be in
 * another time zone.
 */
import type { DirectWatchActivityFile } from './packet-record'

type File = Pick<DirectWatchActivityFile, 'timestamp' | 'timezone'> | null | undefined

const TIMEZONE_UNIT_MS = 15 * 60_000

/** Returns the UTC date. For the date on the watch, add the offset of its time zone to `moment` first. */
export const formatLocalDateValue = (moment: Date): string => moment.toISOString().slice(0, 10)

/** Returns an invalid date unchanged. */
export function addLocalDateDays(date: string, days: number): string {
  const moment = new Date(`${date}T00:00:00.000Z`)
  moment.setUTCDate(moment.getUTCDate() + days)
  return Number.isNaN(moment.getTime()) ? date : formatLocalDateValue(moment)
}

export function getDirectWatchTimestampEntryDate(
  timestamp: string | null | undefined,
  file: File,
): string | null {
  const moment = new Date(Date.parse(timestamp ?? '') + (file?.timezone ?? 0) * TIMEZONE_UNIT_MS)
  return Number.isNaN(moment.getTime()) ? null : formatLocalDateValue(moment)
}

export const getDirectWatchActivityEntryDate = (file: File): string | null =>
  getDirectWatchTimestampEntryDate(file?.timestamp, file)
