/** The stretches of time over which the watch screens show figures; each ends with the day of the screen. */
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

/** Oldest first. */
export function getWatchDetailPeriodDates(date: string, period: WatchPeriod): string[] {
  const { days } = PERIODS[period]
  return Array.from({ length: days }, (_, index) => addDays(date, index + 1 - days))
}

/** "05 мар. 2025 г.", "27.02 - 05.03" */
export function formatWatchDetailPeriodLabel(date: string, period: WatchPeriod): string {
  const [first] = getWatchDetailPeriodDates(date, period)
  return period === 'day' ? formatDate(date) : `${formatShortDate(first)} - ${formatShortDate(date)}`
}
