/** The forecast's figures in the watch's own words and scales. */

/** A number, also one that was sent as a text; null stands for what is missing and never for 0. */
export function readWeatherNumber(value: unknown): number | null {
  const isText = typeof value === 'string' && value.trim() !== ''
  const number = typeof value === 'number' || isText ? Number(value) : Number.NaN
  return Number.isFinite(number) ? number : null
}

export function readWholeNumber(value: unknown): number | null {
  const number = readWeatherNumber(value)
  return number === null ? null : Math.round(number)
}

/** The watch's codes for the weather, each with the service's codes that it stands for. */
const CONDITIONS: [watchCode: number, serviceCodes: number[]][] = [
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

/** A sky that nobody has a word for is clear. */
export function mapOpenMeteoCodeToXiaomi(value: unknown): number {
  const code = readWeatherNumber(value)
  const [watchCode = 0] = CONDITIONS.find(([, codes]) => code !== null && codes.includes(code)) ?? []
  return watchCode
}

/** From this speed on, in km/h, the next force blows. */
const BEAUFORT = [1, 6, 12, 20, 29, 39, 50, 62, 75, 89, 103, 118]

export function kmhToBeaufort(value: unknown): number | null {
  const speed = readWeatherNumber(value)
  return speed === null ? null : BEAUFORT.filter(limit => speed >= limit).length
}

const AIR_QUALITY: [upTo: number, label: string][] = [
  [20, 'Хорошо'],
  [40, 'Норма'],
  [60, 'Средне'],
  [80, 'Плохо'],
  [100, 'Очень плохо'],
]

export function formatEuropeanAqiLabel(aqi: number | null): string {
  if (aqi === null) return 'Нет данных'
  return AIR_QUALITY.find(([upTo]) => aqi <= upTo)?.[1] ?? 'Опасно'
}

const PLACE_TIME = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}(:\d{2})?$/

/**
 * "2026-03-11T08:00:00+05:00". The service writes the clock of the place and, by itself, how far that clock is
 * from Greenwich; any other time is told by the phone's own clock.
 */
export function formatDirectWatchPublicationTimestamp(value: unknown, utcOffsetSeconds: unknown): string {
  const offset = readWholeNumber(utcOffsetSeconds)
  const text = typeof value === 'string' ? value : ''
  const [isPlaceTime, seconds] = PLACE_TIME.exec(text) ?? []
  if (offset !== null && isPlaceTime) return `${text}${seconds ? '' : ':00'}${formatOffset(offset)}`

  const parsed = new Date(text)
  const moment = Number.isNaN(parsed.getTime()) ? new Date() : parsed
  const localOffset = -moment.getTimezoneOffset() * 60
  const clock = new Date(moment.getTime() + localOffset * 1000).toISOString().slice(0, 19)
  return `${clock}${formatOffset(localOffset)}`
}

function formatOffset(seconds: number): string {
  const minutes = Math.floor(Math.abs(seconds) / 60)
  const parts = [Math.floor(minutes / 60), minutes % 60].map(part => String(part).padStart(2, '0'))
  return `${seconds < 0 ? '-' : '+'}${parts.join(':')}`
}
