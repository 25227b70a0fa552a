import type { DeviceHealthDailySummary } from '../../../types/device-health'
import { addDays, getLocalDayBounds, todayValue } from '../../dates'

const MAX_DAYS = 7
const HOUR_MS = 3_600_000
/** A watch may deliver the data of an evening to the health store this long after midnight. */
const MAX_DELIVERY_DELAY_MS = 12 * HOUR_MS
/**
 * Limits how often a day is read, because each read sends its workouts to the server again, up to two
 * megabytes.
 */
const MIN_READ_INTERVAL_MS = HOUR_MS

/**
 * Returns the days of the past week that should be read from the health store again, latest first: they were
 * read too early, only partly, or not at all. Ignores days before the first one that was ever read.
 */
export function findDaysToReadAgain(
  readings: readonly Pick<DeviceHealthDailySummary, 'entryDate' | 'syncedAt'>[],
  partlyReadDays: ReadonlySet<string>,
  now = new Date(),
): string[] {
  const today = todayValue(now)
  const days = Array.from({ length: MAX_DAYS }, (_, index) => addDays(today, -1 - index))
  const mayLackData = (day: string) => {
    const readTimes = readings
      .filter(({ entryDate }) => entryDate === day)
      .map(({ syncedAt }) => Date.parse(syncedAt))
    const completeFrom = (getLocalDayBounds(day)?.end ?? 0) + MAX_DELIVERY_DELAY_MS
    const isComplete = !partlyReadDays.has(day) && readTimes.some(readTime => readTime >= completeFrom)
    return !isComplete && !readTimes.some(readTime => readTime > now.getTime() - MIN_READ_INTERVAL_MS)
  }
  return days.filter(day => readings.some(({ entryDate }) => entryDate <= day) && mayLackData(day))
}
