/**
 * Parses the times of workouts and samples. A render parses thousands of them, so the usual formats are read
 * by character position, which is faster than a cache.
 */
const ISO_TIME = /^\d{4}-\d\d-\d\d[T ]\d\d:\d\d(?::\d\d(?:\.\d+)?)?(?:\s*(?:Z|[+-]\d\d(?::?\d\d)?))?$/
const ZONE = /([+-])(\d\d):?(\d\d)?$/

const SECONDS_INDEX = 17

/**
 * The minute that was parsed last, and the text around its seconds. The next sample is usually in the same
 * minute, so that only its seconds have to be parsed.
 */
let lastMinute = { before: '', after: '', length: 0, time: 0 }

/**
 * Returns the time in milliseconds without fractions of a second, or null if it is invalid. A time without a
 * time zone is read as UTC.
 */
export function getDeviceWorkoutGraphTime(text: unknown): number | null {
  if (typeof text !== 'string') return null
  const { after, before, length, time: minute } = lastMinute
  if (text.length === length && text.startsWith(before) && text.endsWith(after)) {
    const tens = text.charCodeAt(SECONDS_INDEX) - 48
    const units = text.charCodeAt(SECONDS_INDEX + 1) - 48
    if (tens >= 0 && tens < 6 && units >= 0 && units < 10) return minute + (tens * 10 + units) * 1000
  }
  if (!ISO_TIME.test(text)) {
    const time = Date.parse(text)
    return Number.isNaN(time) ? null : time
  }
  const time = parseDeviceWorkoutGraphTimeFast(text)
  if (text[SECONDS_INDEX - 1] === ':') {
    lastMinute = {
      before: text.slice(0, SECONDS_INDEX),
      after: text.slice(SECONDS_INDEX + 2),
      length: text.length,
      time: time - readTwoDigits(text, SECONDS_INDEX) * 1000,
    }
  }
  return time
}

function parseDeviceWorkoutGraphTimeFast(text: string): number {
  const time = Date.UTC(
    readTwoDigits(text, 0) * 100 + readTwoDigits(text, 2),
    readTwoDigits(text, 5) - 1,
    readTwoDigits(text, 8),
    readTwoDigits(text, 11),
    readTwoDigits(text, 14),
    text[16] === ':' ? readTwoDigits(text, 17) : 0,
  )
  return text.endsWith('Z') ? time : time - readZoneOffset(text)
}

function readTwoDigits(text: string, index: number): number {
  return (text.charCodeAt(index) - 48) * 10 + text.charCodeAt(index + 1) - 48
}

function readZoneOffset(text: string): number {
  const [, sign, hours = 0, minutes = 0] = ZONE.exec(text) ?? []
  const offset = (Number(hours) * 60 + Number(minutes)) * 60_000
  return sign === '-' ? -offset : offset
}
