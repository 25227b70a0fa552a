import { normalizeDateValue } from './dates'

const DAY_MS = 86_400_000

/** Whole days from one calendar day to another, negative when it lies before; null for no real day. */
export function countDaysBetween(
  start: string | null | undefined,
  end: string | null | undefined,
): number | null {
  const startDate = normalizeDateValue(start)
  const endDate = normalizeDateValue(end)
  if (startDate === null || endDate === null) return null
  return Math.round((Date.parse(endDate) - Date.parse(startDate)) / DAY_MS)
}
