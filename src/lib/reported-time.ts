import { normalizeDateValue, todayValue } from './dates'

const REPORTED_TIMESTAMP =
  /^(\d{4}-\d{2}-\d{2})T(\d{2}):(\d{2}):(\d{2})(?:\.\d{1,9})?(?:Z|[+-](\d{2}):(\d{2}))$/

const LOCAL_DATE_TIME = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}(?::\d{2})?$/

/** A moment that a person reported: to the second, with its own offset. */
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

/** The instant of a wall-clock time of this device; null for a time that its calendar skips. */
export function localDateTimeToIso(value: string): string | null {
  if (!LOCAL_DATE_TIME.test(value)) return null
  const instant = new Date(value)
  if (Number.isNaN(instant.getTime())) return null
  // A time inside the spring gap is read as a later one, so only a time that reads back is real.
  return formatLocalDateTime(instant).startsWith(value) ? instant.toISOString() : null
}

/** The wall-clock time of a reported moment, as a date-time control shows it. */
export function isoToLocalDateTime(value: unknown): string {
  return isReportedIsoTimestamp(value) ? formatLocalDateTime(new Date(value)) : ''
}

/** Keeps the stored text, with its fraction and offset, while the control still shows its second. */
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
