/** The periods for which the watch screens show values. Each ends with the date that the screen shows. */
import { addDays, formatDate, formatShortDate } from '../../dates'

export type WatchPeriod = 'day' | 'week' | 'month'

const PERIODS: Record<WatchPeriod, { tab: string; days: number }> = {
  day: { tab: 'День', days: 1 },
  week: { tab: 'Неделя', days: 7 },
  month: { tab: 'Месяц', days: 30 },
}

export const WATCH_PERIODS = Object.keys(PERIODS) as WatchPeriod[]

export function isWatchPeriod(value: string | undefined): value is WatchPeriod {
  return value !== undefined && Object.hasOwn(PERIODS, value)
}

export function formatWatchDetailPeriodTab(period: WatchPeriod): string {
  return PERIODS[period].tab
}

/** Returns the dates of the period that ends with `date`, oldest first. */
export function getWatchDetailPeriodDates(date: string, period: WatchPeriod): string[] {
  const { days } = PERIODS[period]
  return Array.from({ length: days }, (_, index) => addDays(date, index + 1 - days))
}

/** Returns "05 мар. 2025 г." for a day and "27.02 - 05.03" for a longer period. */
export function formatWatchDetailPeriodLabel(date: string, period: WatchPeriod): string {
  const [first] = getWatchDetailPeriodDates(date, period)
  return period === 'day' ? formatDate(date) : `${formatShortDate(first)} - ${formatShortDate(date)}`
}
