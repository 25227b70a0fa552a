import type { DeviceHealthDailySummary } from '../../../types/device-health'
import { addDays, getLocalDayBounds } from '../../dates'

const MOST_OPEN_DAYS = 7

/**
 * The days before today of which a health store may hold more than is known, the latest first: they were read before
 * they were over, poorly, or not at all since the store was first read.
 */
export function findOpenDays(
  readings: readonly Pick<DeviceHealthDailySummary, 'entryDate' | 'syncedAt'>[],
  poorDays: ReadonlySet<string>,
  today: string,
): string[] {
  const days = Array.from({ length: MOST_OPEN_DAYS }, (_, index) => addDays(today, -1 - index))
  const isWhole = (day: string) => {
    const end = getLocalDayBounds(day)?.end ?? 0
    return readings.some(({ entryDate, syncedAt }) => entryDate === day && Date.parse(syncedAt) >= end)
  }
  return days.filter(
    day => readings.some(({ entryDate }) => entryDate <= day) && (poorDays.has(day) || !isWhole(day)),
  )
}
