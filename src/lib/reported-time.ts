import { normalizeDateValue, todayValue } from './dates'

const REPORTED_TIMESTAMP =
  /^(\d{4}-\d{2}-\d{2})T(\d{2}):(\d{2}):(\d{2})(?:\.\d{1,9})?(?:Z|[+-](\d{2}):(\d{2}))$/

const LOCAL_DATE_TIME = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}(?::\d{2})?$/

/**
 * True for a valid timestamp with seconds and a time zone offset, as it is stored for times that a user has
 * reported.
 */
export function isReportedIsoTimestamp(value: unknown): value is string {
  if (typeof value !== 'string') return false
  const parts = REPORTED_TIMESTAMP.exec(value)
  if (!parts) return false
  const [, date = '', hour, minute, second, offsetHour = '0', offsetMinute = '0'] = parts
  return (
    normalizeDateValue(date) !== null &&
    Number(hour) <= 23 &&
    Number(minute) <= 59 &&
    Number(second) <= 59 &&
    Number(offsetHour) <= 23 &&
    Number(offsetMinute) <= 59 &&
    !Number.isNaN(Date.parse(value))
  )
}

/**
 * Converts the local time of a date-time field to a UTC timestamp. Returns null for an invalid time, and for
 * one that doesn't exist because the clock was set forward.
 */
export function localDateTimeToIso(value: string): string | null {
  if (!LOCAL_DATE_TIME.test(value)) return null
  const instant = new Date(value)
  if (Number.isNaN(instant.getTime())) return null
  // `Date` replaces a time that doesn't exist by a later one, which differs from the input.
  return formatLocalDateTime(instant).startsWith(value) ? instant.toISOString() : null
}

/** Converts a reported timestamp to the local time for a date-time field. */
export function isoToLocalDateTime(value: unknown): string {
  return isReportedIsoTimestamp(value) ? formatLocalDateTime(new Date(value)) : ''
}

/**
 * Converts the local time of a date-time field to a timestamp. If the user hasn't changed the time, returns
 * the stored timestamp with its original fraction and offset.
 */
export function preserveReportedDateTime(localValue: string, storedValue: string): string | null {
  const converted = localDateTimeToIso(localValue)
  if (converted === null) return null
  const isUnchanged =
    isReportedIsoTimestamp(storedValue) && isoToLocalDateTime(storedValue) === isoToLocalDateTime(converted)
  return isUnchanged ? storedValue : converted
}

function formatLocalDateTime(instant: Date): string {
  const parts = [instant.getHours(), instant.getMinutes(), instant.getSeconds()]
  const time = parts.map(part => String(part).padStart(2, '0')).join(':')
  return `${todayValue(instant)}T${time}`
}
