/** The forecast of the weather services as a watch takes it. */
import { isRecord } from '../../lib/guards'
import type {
  DirectWatchCurrentWeather,
  DirectWatchDailyWeather,
  DirectWatchHourlyWeather,
  DirectWatchWeatherPayload,
} from './weather-record'
import {
  formatDirectWatchPublicationTimestamp,
  formatEuropeanAqiLabel,
  kmhToBeaufort,
  mapOpenMeteoCodeToXiaomi,
  readWeatherNumber,
  readWholeNumber,
} from './weather-values'

/**
 * A response or one row of it. Its values are unchecked, so each goes through a reader that turns
 * an unusable one into null or a default.
 */
type Answer = Record<string, unknown>

const HOURS = 24
const HOUR_MS = 3_600_000

/** `air` is null when the air quality is not known. */
export function buildDirectWatchForecast(
  forecast: Answer,
  air: Answer | null,
): Pick<DirectWatchWeatherPayload, 'current' | 'daily' | 'hourly' | 'publicationTimestamp'> {
  // Without a usable `current`, this is an empty record: the current weather becomes null, and the
  // publication time falls back to the present moment.
  const current = readRecord(forecast['current'])
  // Built once for both the days and the hours. If `air` is null, the list is empty and their air
  // values become null.
  const airHours = readRows(air?.['hourly'])
  return {
    current: buildCurrentWeather(current, readRecord(air?.['current'])),
    daily: buildDailyWeather(forecast, airHours),
    hourly: buildHourlyWeather(forecast, airHours),
    publicationTimestamp: formatDirectWatchPublicationTimestamp(
      current['time'],
      forecast['utc_offset_seconds'],
    ),
  }
}

/**
 * The temperature decides whether there is current weather at all; other missing figures only
 * leave their own field null. A temperature of 0 counts, since the check is for null.
 */
function buildCurrentWeather(current: Answer, air: Answer): DirectWatchCurrentWeather | null {
  const temperatureC = readWholeNumber(current['temperature_2m'])
  if (temperatureC === null) return null
  return {
    ...describeAir(readWholeNumber(air['european_aqi']), readWholeNumber(air['uv_index'])),
    conditionCode: mapOpenMeteoCodeToXiaomi(current['weather_code']),
    humidity: readWholeNumber(current['relative_humidity_2m']),
    pressureHpa: readWeatherNumber(current['pressure_msl']),
    temperatureC,
    ...describeWind(current),
  }
}

function buildDailyWeather(forecast: Answer, airHours: Answer[]): DirectWatchDailyWeather[] {
  // An empty value has to be caught here, because the formatter would turn it into the present
  // moment and so invent a sunrise.
  const stamp = (value: unknown) =>
    value ? formatDirectWatchPublicationTimestamp(value, forecast['utc_offset_seconds']) : ''
  return readRows(forecast['daily']).map(day => {
    // Hours belong to a day by the date in their text: "2026-03-11T05:00" gives "2026-03-11". Both
    // sides are in the clock of the place, so no conversion is needed.
    const hours = airHours.filter(({ time }) => String(time).split('T')[0] === day['time'])
    return {
      ...describeAir(findHighest(hours, 'european_aqi'), findHighest(hours, 'uv_index')),
      conditionCode: mapOpenMeteoCodeToXiaomi(day['weather_code']),
      sunrise: stamp(day['sunrise']),
      sunset: stamp(day['sunset']),
      temperatureMaxC: readWholeNumber(day['temperature_2m_max']) ?? 0,
      temperatureMinC: readWholeNumber(day['temperature_2m_min']) ?? 0,
    }
  })
}

/** From the hour that has just begun. */
function buildHourlyWeather(forecast: Answer, airHours: Answer[]): DirectWatchHourlyWeather[] {
  const hours = readRows(forecast['hourly'])
  const offset = readWholeNumber(forecast['utc_offset_seconds'])
  // At 08:30 UTC with an offset of -12600 seconds, the limit is 07:30 UTC, so the list begins with
  // the hour written as 04:00. An unreadable time parses to NaN, fails the comparison and is
  // passed over.
  const first = hours.findIndex(({ time }) => readPlaceTime(time, offset) >= Date.now() - HOUR_MS)
  // `findIndex` gives -1 if no hour is recent enough; the list then begins with its first row
  // instead of being cut from the end.
  const start = Math.max(0, first)
  return hours.slice(start, start + HOURS).map(hour => {
    // Rows are matched by the exact text of their time, not by position, so the air list may be
    // shorter or begin elsewhere.
    const air = airHours.find(({ time }) => time === hour['time'])
    return {
      ...describeAir(readWholeNumber(air?.['european_aqi']), readWholeNumber(air?.['uv_index'])),
      conditionCode: mapOpenMeteoCodeToXiaomi(hour['weather_code']),
      temperatureC: readWholeNumber(hour['temperature_2m']) ?? 0,
      ...describeWind(hour),
    }
  })
}

/** The service writes the clock of the place; without its offset, that of the phone is the best guess. */
function readPlaceTime(time: unknown, offsetSeconds: number | null): number {
  // The text is first read as if it were UTC, then moved by the offset: 05:00 with -12600 seconds
  // becomes 08:30 UTC.
  return offsetSeconds === null ? Date.parse(String(time)) : Date.parse(`${time}Z`) - offsetSeconds * 1000
}

/**
 * Current, daily and hourly weather all spread this in, so the label always comes from the same
 * rounded figure that is sent.
 */
const describeAir = (aqi: number | null, uvIndex: number | null) => ({
  aqi,
  aqiLabel: formatEuropeanAqiLabel(aqi),
  uvIndex,
})

/**
 * The speed must be in km/h: 11.9 reaches the limits 1 and 6 but not 12, which gives force 2.
 */
const describeWind = (weather: Answer) => ({
  windDirection: readWholeNumber(weather['wind_direction_10m']),
  windSpeedBeaufort: kmhToBeaufort(weather['wind_speed_10m']),
})

/**
 * Missing hours are left out before the comparison. With none left the result is null, as
 * `Math.max` of nothing would be -Infinity.
 */
function findHighest(hours: Answer[], name: string): number | null {
  const values = hours.map(hour => readWholeNumber(hour[name])).filter(value => value !== null)
  return values.length > 0 ? Math.max(...values) : null
}

/**
 * An empty record in place of anything else lets callers look up fields without checking first.
 */
const readRecord = (value: unknown): Answer => (isRecord(value) ? value : {})

/** The services send a column for each figure; a row is what they say of one day or hour. */
function readRows(value: unknown): Answer[] {
  // The `time` column is among these, so each row also carries its own time.
  const columns = Object.entries(readRecord(value))
  const times = readRecord(value)['time']
  // The times decide how many rows there are; without them, no figure could be placed.
  if (!Array.isArray(times)) return []
  // A column shorter than the times gives undefined in the later rows, and one that is no list
  // gives null. The readers treat both as missing.
  return times.map((_, row) =>
    Object.fromEntries(columns.map(([name, column]) => [name, Array.isArray(column) ? column[row] : null])),
  )
}
