/** A day of the watch is the day on its own clock, which each file tells: the phone may be in another zone. */
import type { DirectWatchActivityFile } from '../../integrations/direct-watch/packet-record'

type File = Pick<DirectWatchActivityFile, 'timestamp' | 'timezone'> | null | undefined

const TIMEZONE_UNIT_MS = 15 * 60_000

export const formatLocalDateValue = (moment: Date): string => moment.toISOString().slice(0, 10)

/** An unreadable day comes back unchanged. */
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
