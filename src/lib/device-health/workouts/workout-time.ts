/**
 * Reads the moments of workouts and their samples. There are thousands of them at every render, so the usual forms are
 * read by their places in the text, which takes less than looking a known text up.
 */
const ISO_TIME = /^\d{4}-\d\d-\d\d[T ]\d\d:\d\d(?::\d\d(?:\.\d+)?)?(?:\s*(?:Z|[+-]\d\d(?::?\d\d)?))?$/
const ZONE = /([+-])(\d\d):?(\d\d)?$/

const SECONDS_PLACE = 17

/** The minute that was read last, with what stands around its seconds: the next sample mostly shares it. */
let lastMinute = { before: '', after: '', length: 0, time: 0 }

/** In milliseconds, but whole seconds; null for what is no time. A text without a zone is UTC. */
export function getDeviceWorkoutGraphTime(text: unknown): number | null {
  if (typeof text !== 'string') return null
  const { after, before, length, time: minute } = lastMinute
  if (text.length === length && text.startsWith(before) && text.endsWith(after)) {
    const tens = text.charCodeAt(SECONDS_PLACE) - 48
    const units = text.charCodeAt(SECONDS_PLACE + 1) - 48
    if (tens >= 0 && tens < 6 && units >= 0 && units < 10) return minute + (tens * 10 + units) * 1000
  }
  if (!ISO_TIME.test(text)) {
    const time = Date.parse(text)
    return Number.isNaN(time) ? null : time
  }
  const time = parseDeviceWorkoutGraphTimeFast(text)
  if (text[SECONDS_PLACE - 1] === ':') {
    lastMinute = {
      before: text.slice(0, SECONDS_PLACE),
      after: text.slice(SECONDS_PLACE + 2),
      length: text.length,
      time: time - readTwoDigits(text, SECONDS_PLACE) * 1000,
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

function readTwoDigits(text: string, place: number): number {
  return (text.charCodeAt(place) - 48) * 10 + text.charCodeAt(place + 1) - 48
}

function readZoneOffset(text: string): number {
  const [, sign, hours = 0, minutes = 0] = ZONE.exec(text) ?? []
  const offset = (Number(hours) * 60 + Number(minutes)) * 60_000
  return sign === '-' ? -offset : offset
}
