/** Reads the moments of workouts and their samples: thousands of texts, most of them again at every render. */

/** About three long workouts; then the reader begins afresh and does not grow for as long as the app lives. */
const KNOWN_TIMES_LIMIT = 20_000

const deviceWorkoutGraphTimeCache = new Map<string, number | null>()

/** In milliseconds, null when nobody can read it. A text without a zone is UTC. */
export function getDeviceWorkoutGraphTime(text: string | null | undefined): number | null {
  if (!text) return null
  const known = deviceWorkoutGraphTimeCache.get(text)
  if (known !== undefined) return known

  const fast = parseDeviceWorkoutGraphTimeFast(text)
  const time = Number.isNaN(fast) ? Date.parse(text) : fast
  const result = Number.isNaN(time) ? null : time
  if (deviceWorkoutGraphTimeCache.size >= KNOWN_TIMES_LIMIT) deviceWorkoutGraphTimeCache.clear()
  deviceWorkoutGraphTimeCache.set(text, result)
  return result
}

const ISO_TIME =
  /^(\d{4})-(\d\d)-(\d\d)[T ](\d\d):(\d\d)(?::(\d\d)(?:\.\d+)?)?(?:\s*(?:Z|([+-])(\d\d)(?::?(\d\d))?))?$/

/** The usual forms field by field, in whole seconds; not a number for any other text. */
export function parseDeviceWorkoutGraphTimeFast(text: string): number {
  const [match, year, month, day, hour, minute, second = 0, sign, zoneHour, zoneMinute = 0] =
    ISO_TIME.exec(text) ?? []
  if (!match) return Number.NaN
  const time = Date.UTC(
    Number(year),
    Number(month) - 1,
    Number(day),
    Number(hour),
    Number(minute),
    Number(second),
  )
  if (!sign) return time
  const offset = (Number(zoneHour) * 60 + Number(zoneMinute)) * 60_000
  return sign === '+' ? time - offset : time + offset
}
