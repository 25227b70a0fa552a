/** Converts values of the weather services to the codes, scales and labels of the watch. */

/** Also accepts a number that was sent as text. Returns null, not 0, for a missing value. */
export function readWeatherNumber(value: unknown): number | null {
  const isText = typeof value === 'string' && value.trim() !== ''
  const number = typeof value === 'number' || isText ? Number(value) : Number.NaN
  return Number.isFinite(number) ? number : null
}

export function readRoundedNumber(value: unknown): number | null {
  const number = readWeatherNumber(value)
  return number === null ? null : Math.round(number)
}

/** The weather codes of the watch, each with the corresponding codes of the weather service. */
const CONDITION_CODES: [watchCode: number, serviceCodes: number[]][] = [
  [1, [1, 2]],
  [2, [3]],
  [3, [80]],
  [4, [95]],
  [5, [96, 99]],
  [7, [51, 53, 56, 61]],
  [8, [55, 63, 81]],
  [9, [82]],
  [10, [65]],
  [13, [85]],
  [14, [71]],
  [15, [73, 77]],
  [16, [75, 86]],
  [18, [45, 48]],
  [19, [57, 66, 67]],
]

/** Returns 0 (clear sky) for an unknown code. */
export function mapOpenMeteoCodeToXiaomi(value: unknown): number {
  const code = readWeatherNumber(value)
  const [watchCode = 0] = CONDITION_CODES.find(([, codes]) => code !== null && codes.includes(code)) ?? []
  return watchCode
}

/** The lowest wind speed of each Beaufort force from 1 to 12, in km/h. */
const BEAUFORT_MIN_KMH = [1, 6, 12, 20, 29, 39, 50, 62, 75, 89, 103, 118]

export function kmhToBeaufort(value: unknown): number | null {
  const speed = readWeatherNumber(value)
  return speed === null ? null : BEAUFORT_MIN_KMH.filter(limit => speed >= limit).length
}

const AIR_QUALITY_LABELS: [upTo: number, label: string][] = [
  [20, 'Хорошо'],
  [40, 'Норма'],
  [60, 'Средне'],
  [80, 'Плохо'],
  [100, 'Очень плохо'],
]

export function formatEuropeanAqiLabel(aqi: number | null): string {
  if (aqi === null) return 'Нет данных'
  return AIR_QUALITY_LABELS.find(([upTo]) => aqi <= upTo)?.[1] ?? 'Опасно'
}

const TIME_WITHOUT_OFFSET = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}(:\d{2})?$/

/**
 * Returns a timestamp with a UTC offset, such as "2026-03-11T08:00:00+05:00". Adds `utcOffsetSeconds` to a
 * local time of the weather location. Converts other times to the time zone of the phone, and uses the
 * current time if `value` is invalid.
 */
export function formatDirectWatchPublicationTimestamp(value: unknown, utcOffsetSeconds: unknown): string {
  const offset = readRoundedNumber(utcOffsetSeconds)
  const text = typeof value === 'string' ? value : ''
  const [hasNoOffset, seconds] = TIME_WITHOUT_OFFSET.exec(text) ?? []
  if (offset !== null && hasNoOffset) return `${text}${seconds ? '' : ':00'}${formatOffset(offset)}`

  const parsed = new Date(text)
  const date = Number.isNaN(parsed.getTime()) ? new Date() : parsed
  const localOffset = -date.getTimezoneOffset() * 60
  const clock = new Date(date.getTime() + localOffset * 1000).toISOString().slice(0, 19)
  return `${clock}${formatOffset(localOffset)}`
}

function formatOffset(seconds: number): string {
  const minutes = Math.floor(Math.abs(seconds) / 60)
  const parts = [Math.floor(minutes / 60), minutes % 60].map(part => String(part).padStart(2, '0'))
  return `${seconds < 0 ? '-' : '+'}${parts.join(':')}`
}
