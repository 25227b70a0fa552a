/**
 * A date is a text such as "2025-03-05". It is parsed as midnight UTC and not as local time, so that no time
 * zone and no daylight-saving change can move it to another day.
 */

import { cachePerTimeZone } from './time-zone'

const DAY_MS = 86_400_000
const DAY_PATTERN = /^\d{4}-\d{2}-\d{2}$/

/** Returns the date by the clock and the time zone of the device. */
export function todayValue(now = new Date()): string {
  const year = String(now.getFullYear()).padStart(4, '0')
  const month = String(now.getMonth() + 1).padStart(2, '0')
  const day = String(now.getDate()).padStart(2, '0')
  return `${year}-${month}-${day}`
}

/** True in the first hour after midnight. Users may then still be entering something about yesterday. */
export function isFirstHourOfDay(): boolean {
  return new Date().getHours() < 1
}

/** Returns the value if it is a valid date, otherwise null. */
export function normalizeDateValue(value: string | null | undefined): string | null {
  if (!value || !DAY_PATTERN.test(value)) return null
  const time = Date.parse(value)
  return Number.isNaN(time) || toDateText(time) !== value ? null : value
}

/** Returns the date that is `days` later. An invalid date counts as today. */
export function addDays(value: string | null | undefined, days: number): string {
  const start = Date.parse(normalizeDateValue(value) ?? todayValue())
  return toDateText(start + (Number.isFinite(days) ? days : 0) * DAY_MS)
}

/**
 * Returns the number of days from `start` to `end`, negative if `end` is earlier. Returns null if a date is
 * invalid.
 */
export function countDaysBetween(
  start: string | null | undefined,
  end: string | null | undefined,
): number | null {
  const startDate = normalizeDateValue(start)
  const endDate = normalizeDateValue(end)
  if (startDate === null || endDate === null) return null
  return (Date.parse(endDate) - Date.parse(startDate)) / DAY_MS
}

/**
 * The start and the end of a day in milliseconds. They are 23 or 25 hours apart if the clock changes on this
 * day.
 */
export interface LocalDayBounds {
  start: number
  end: number
}

/**
 * Returns the start and the end of a date in the time zone of the device. What a watch measures between them
 * belongs to this date.
 */
export function getLocalDayBounds(entryDate: string): LocalDayBounds | null {
  const [year, month, day] = entryDate.split('-').map(Number)
  if (!year || !month || !day) return null
  return {
    start: new Date(year, month - 1, day).getTime(),
    end: new Date(year, month - 1, day + 1).getTime(),
  }
}

/**
 * Returns the Russian for "yesterday", "today", "tomorrow" or "selected day". An invalid date counts as
 * today.
 */
export function formatDayRelativeLabel(value: string | null | undefined): string {
  return RELATIVE_LABELS.get(countDaysBetween(todayValue(), value) ?? 0) ?? 'Выбранный день'
}

const RELATIVE_LABELS = new Map([
  [-1, 'Вчера'],
  [0, 'Сегодня'],
  [1, 'Завтра'],
])

function toDateText(time: number): string {
  return new Date(time).toISOString().slice(0, 10)
}

/** Formats a date as "05 мар. 2025 г." */
export const formatDate = createDayFormat({ day: '2-digit', month: 'short', year: 'numeric' })

/** Formats a date as "05.03". */
export const formatShortDate = createDayFormat({ day: '2-digit', month: '2-digit' })

/** Formats a timestamp as "05 мар., 14:30", in the time zone of the device. */
export const formatDateTime = createTimestampFormat('ru', {
  day: '2-digit',
  month: 'short',
  hour: '2-digit',
  minute: '2-digit',
  hourCycle: 'h23',
})

/** Formats a timestamp as "14:30", in the time zone of the device. */
export const formatTime = createTimestampFormat('ru', {
  hour: '2-digit',
  minute: '2-digit',
  hourCycle: 'h23',
})

export function formatTimeRange(start: string | null | undefined, end: string | null | undefined): string {
  return `${formatTime(start)}-${formatTime(end)}`
}

/** Formats Unix seconds as "14:30", for the time axis of a chart. */
export function formatMobileChartTime(value: number): string {
  const time = new Date(value * 1000)
  return Number.isNaN(time.getTime()) ? '' : formatTime(time.toISOString())
}

type DateFormat = (value: string | null | undefined) => string

/** Creates a formatter for dates, which are the same in every time zone. */
export function createDayFormat(options: Intl.DateTimeFormatOptions): DateFormat {
  return createCachedFormat('ru', { ...options, timeZone: 'UTC' }, normalizeDateValue)
}

/** Creates a formatter for timestamps. It always uses the current time zone of the device. */
export function createTimestampFormat(locale: string, options: Intl.DateTimeFormatOptions): DateFormat {
  return createCachedFormat(locale, options, value => value)
}

/**
 * Creates a formatter that returns "-" for an invalid value. `Intl.DateTimeFormat` would throw an error, and
 * the screen would stay empty. Caches the texts, because every render shows the same dates again.
 */
function createCachedFormat(
  locale: string,
  options: Intl.DateTimeFormatOptions,
  read: (value: string) => string | null,
): DateFormat {
  const getCache = cachePerTimeZone(() => ({
    formatter: new Intl.DateTimeFormat(locale, options),
    texts: new Map<string, string>(),
  }))
  return value => {
    if (!value) return '-'
    const { formatter, texts } = getCache()
    const cached = texts.get(value)
    if (cached !== undefined) return cached
    const time = Date.parse(read(value) ?? '')
    const text = Number.isNaN(time) ? '-' : formatter.format(time)
    texts.set(value, text)
    return text
  }
}
