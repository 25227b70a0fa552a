import type { DeviceHealthDailySummary } from '../../../types/device-health'
import { addDays, getLocalDayBounds, todayValue } from '../../dates'

const MOST_OPEN_DAYS = 7
const HOUR_MS = 3_600_000
/** A watch may deliver an evening long after breakfast. */
const LATEST_DELIVERY_MS = 12 * HOUR_MS
/** Each reading sends the trainings of the day anew, up to two megabytes. */
const PAUSE_MS = HOUR_MS

/**
 * The days before today of which a health store may hold more than is known, the latest first: they were read too early,
 * poorly, or not at all since the store was first read.
 */
export function findOpenDays(
  readings: readonly Pick<DeviceHealthDailySummary, 'entryDate' | 'syncedAt'>[],
  poorDays: ReadonlySet<string>,
  now = new Date(),
): string[] {
  const today = todayValue(now)
  const days = Array.from({ length: MOST_OPEN_DAYS }, (_, index) => addDays(today, -1 - index))
  const isOpen = (day: string) => {
    const moments = readings
      .filter(({ entryDate }) => entryDate === day)
      .map(({ syncedAt }) => Date.parse(syncedAt))
    const wholeFrom = (getLocalDayBounds(day)?.end ?? 0) + LATEST_DELIVERY_MS
    const isWhole = !poorDays.has(day) && moments.some(moment => moment >= wholeFrom)
    return !isWhole && !moments.some(moment => moment > now.getTime() - PAUSE_MS)
  }
  return days.filter(day => readings.some(({ entryDate }) => entryDate <= day) && isOpen(day))
}
