/**
 * A calendar day is a text, "2025-03-05". It is read as midnight UTC and never as a local moment:
 * no time zone and no daylight-saving change can then move it to another day.
 */

import { oncePerZone } from './time-zone'

const DAY_MS = 86_400_000
const DAY_PATTERN = /^\d{4}-\d{2}-\d{2}$/

/** The calendar day of the device's own clock and time zone. */
export function todayValue(now = new Date()): string {
  const year = String(now.getFullYear()).padStart(4, '0')
  const month = String(now.getMonth() + 1).padStart(2, '0')
  const day = String(now.getDate()).padStart(2, '0')
  return `${year}-${month}-${day}`
}

/** Whoever has begun something late in the evening is still at it. */
export function isJustPastMidnight(): boolean {
  return new Date().getHours() < 1
}

/** The value itself when it names a real calendar day, else null. */
export function normalizeDateValue(value: string | null | undefined): string | null {
  if (!value || !DAY_PATTERN.test(value)) return null
  const time = Date.parse(value)
  return Number.isNaN(time) || toDateText(time) !== value ? null : value
}

/** An unreadable day counts as today. */
export function addDays(value: string | null | undefined, days: number): string {
  const start = Date.parse(normalizeDateValue(value) ?? todayValue())
  return toDateText(start + (Number.isFinite(days) ? days : 0) * DAY_MS)
}

/** Whole days from one calendar day to another, negative when it lies before; null for no real day. */
export function countDaysBetween(
  start: string | null | undefined,
  end: string | null | undefined,
): number | null {
  const startDate = normalizeDateValue(start)
  const endDate = normalizeDateValue(end)
  if (startDate === null || endDate === null) return null
  return (Date.parse(endDate) - Date.parse(startDate)) / DAY_MS
}

/** In milliseconds; 23 or 25 hours apart where the clock changes that night. */
export interface LocalDayBounds {
  start: number
  end: number
}

/** The midnights of the device's own time zone around a day: what a watch measured between them belongs to it. */
export function getLocalDayBounds(entryDate: string): LocalDayBounds | null {
  const [year, month, day] = entryDate.split('-').map(Number)
  if (!year || !month || !day) return null
  return {
    start: new Date(year, month - 1, day).getTime(),
    end: new Date(year, month - 1, day + 1).getTime(),
  }
}

/** An unreadable day counts as today. */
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

/** "05 мар. 2025 г." */
export const formatDate = createDayFormat({ day: '2-digit', month: 'short', year: 'numeric' })

/** "05.03" */
export const formatShortDate = createDayFormat({ day: '2-digit', month: '2-digit' })

/** "05 мар., 14:30" in the device's time zone. */
export const formatDateTime = createMomentFormat('ru', {
  day: '2-digit',
  month: 'short',
  hour: '2-digit',
  minute: '2-digit',
  hourCycle: 'h23',
})

/** "14:30" in the device's time zone. */
export const formatTime = createMomentFormat('ru', { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' })

export function formatTimeRange(start: string | null | undefined, end: string | null | undefined): string {
  return `${formatTime(start)}-${formatTime(end)}`
}

/** The label of a chart's time axis, from Unix seconds. */
export function formatMobileChartTime(value: number): string {
  const time = new Date(value * 1000)
  return Number.isNaN(time.getTime()) ? '' : formatTime(time.toISOString())
}

type DateFormat = (value: string | null | undefined) => string

/** For calendar days, which are the same everywhere. */
export function createDayFormat(options: Intl.DateTimeFormatOptions): DateFormat {
  return createFormat('ru', { ...options, timeZone: 'UTC' }, normalizeDateValue)
}

/** For moments, in the time zone in which the device is by now. */
export function createMomentFormat(locale: string, options: Intl.DateTimeFormatOptions): DateFormat {
  return createFormat(locale, options, value => value)
}

/**
 * Every render shows the same dates again, so each text is formatted once; "-" stands for what is no date.
 * The platform's formatter throws on an invalid date, which would blank the whole screen.
 */
function createFormat(
  locale: string,
  options: Intl.DateTimeFormatOptions,
  read: (value: string) => string | null,
): DateFormat {
  const getKnown = oncePerZone(() => ({
    formatter: new Intl.DateTimeFormat(locale, options),
    texts: new Map<string, string>(),
  }))
  return value => {
    if (!value) return '-'
    const { formatter, texts } = getKnown()
    const known = texts.get(value)
    if (known !== undefined) return known
    const time = Date.parse(read(value) ?? '')
    const text = Number.isNaN(time) ? '-' : formatter.format(time)
    texts.set(value, text)
    return text
  }
}
