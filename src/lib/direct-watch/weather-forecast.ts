/** Converts the responses of the weather services to the format of the watch. */
import { isRecord } from '../guards'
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
  readRoundedNumber,
  readWeatherNumber,
} from './weather-values'

type WeatherResponse = Record<string, unknown>

const FORECAST_HOURS = 24
const HOUR_MS = 3_600_000

/**
 * Converts a weather forecast to the format of the watch. `air` is the response of the air quality service,
 * or null if it is not available.
 */
export function buildDirectWatchForecast(
  forecast: WeatherResponse,
  air: WeatherResponse | null,
): Pick<DirectWatchWeatherPayload, 'current' | 'daily' | 'hourly' | 'publicationTimestamp'> {
  // A missing section becomes an empty record, so the builders below can read its fields without
  // checks and get null values.
  const current = readRecordOrEmpty(forecast['current'])
  const airHours = toRows(air?.['hourly'])
  return {
    current: buildCurrentWeather(current, readRecordOrEmpty(air?.['current'])),
    daily: buildDailyWeather(forecast, airHours),
    hourly: buildHourlyWeather(forecast, airHours),
    publicationTimestamp: formatDirectWatchPublicationTimestamp(
      current['time'],
      forecast['utc_offset_seconds'],
    ),
  }
}

/**
 * Returns null without a temperature, the one reading that `DirectWatchCurrentWeather` requires
 * from the service. Other missing readings stay null.
 */
function buildCurrentWeather(
  current: WeatherResponse,
  air: WeatherResponse,
): DirectWatchCurrentWeather | null {
  const temperatureC = readRoundedNumber(current['temperature_2m'])
  if (temperatureC === null) return null
  return {
    ...buildAirQuality(readRoundedNumber(air['european_aqi']), readRoundedNumber(air['uv_index'])),
    conditionCode: mapOpenMeteoCodeToXiaomi(current['weather_code']),
    humidity: readRoundedNumber(current['relative_humidity_2m']),
    pressureHpa: readWeatherNumber(current['pressure_msl']),
    temperatureC,
    ...buildWind(current),
  }
}

function buildDailyWeather(
  forecast: WeatherResponse,
  airHours: WeatherResponse[],
): DirectWatchDailyWeather[] {
  // The formatter would replace a missing value by the current time, so an absent sunrise or
  // sunset becomes an empty text instead.
  const formatSunTime = (value: unknown) =>
    value ? formatDirectWatchPublicationTimestamp(value, forecast['utc_offset_seconds']) : ''
  return toRows(forecast['daily']).map(day => {
    // The air values come per hour, so a day takes the highest of its hours. "2026-03-11T08:00"
    // belongs to the day "2026-03-11"; both are local dates of the weather location.
    const hours = airHours.filter(({ time }) => String(time).split('T')[0] === day['time'])
    return {
      ...buildAirQuality(findHighestValue(hours, 'european_aqi'), findHighestValue(hours, 'uv_index')),
      conditionCode: mapOpenMeteoCodeToXiaomi(day['weather_code']),
      sunrise: formatSunTime(day['sunrise']),
      sunset: formatSunTime(day['sunset']),
      temperatureMaxC: readRoundedNumber(day['temperature_2m_max']) ?? 0,
      temperatureMinC: readRoundedNumber(day['temperature_2m_min']) ?? 0,
    }
  })
}

/** Returns the forecast for 24 hours, starting with the current one. */
function buildHourlyWeather(
  forecast: WeatherResponse,
  airHours: WeatherResponse[],
): DirectWatchHourlyWeather[] {
  const hours = toRows(forecast['hourly'])
  const offset = readRoundedNumber(forecast['utc_offset_seconds'])
  // Finds the hour that is still running: at 14:30 the limit is 13:30, so 14:00 is the first
  // match. An unreadable time gives NaN, which does not match.
  const first = hours.findIndex(({ time }) => parseLocalTimeMs(time, offset) >= Date.now() - HOUR_MS)
  // `findIndex` returns -1 without a match, which `slice` would count from the end of the list.
  const start = Math.max(0, first)
  return hours.slice(start, start + FORECAST_HOURS).map(hour => {
    // Matches by the time text and not by position, so the two responses may start at different
    // hours. Without a match the air values are null.
    const air = airHours.find(({ time }) => time === hour['time'])
    return {
      ...buildAirQuality(readRoundedNumber(air?.['european_aqi']), readRoundedNumber(air?.['uv_index'])),
      conditionCode: mapOpenMeteoCodeToXiaomi(hour['weather_code']),
      temperatureC: readRoundedNumber(hour['temperature_2m']) ?? 0,
      ...buildWind(hour),
    }
  })
}

/** Parses a time of the weather location. Without a UTC offset assumes the time zone of the phone. */
function parseLocalTimeMs(time: unknown, offsetSeconds: number | null): number {
  // Reads the local time as if it were UTC and then subtracts the offset: 08:00 with 18000 seconds
  // becomes 03:00 UTC.
  return offsetSeconds === null ? Date.parse(String(time)) : Date.parse(`${time}Z`) - offsetSeconds * 1000
}

const buildAirQuality = (aqi: number | null, uvIndex: number | null) => ({
  aqi,
  aqiLabel: formatEuropeanAqiLabel(aqi),
  uvIndex,
})

/**
 * The speed is expected in km/h: 15 reaches the limits 1, 6 and 12, which gives force 3.
 */
const buildWind = (weather: WeatherResponse) => ({
  windDirection: readRoundedNumber(weather['wind_direction_10m']),
  windSpeedBeaufort: kmhToBeaufort(weather['wind_speed_10m']),
})

/**
 * Returns null if no hour has a value, because `Math.max` without arguments would return
 * -Infinity.
 */
function findHighestValue(hours: WeatherResponse[], name: string): number | null {
  const values = hours.map(hour => readRoundedNumber(hour[name])).filter(value => value !== null)
  return values.length > 0 ? Math.max(...values) : null
}

const readRecordOrEmpty = (value: unknown): WeatherResponse => (isRecord(value) ? value : {})

/** Converts an object with one array per field to a list with one object per day or hour. */
function toRows(value: unknown): WeatherResponse[] {
  // For example, `{ time: [a, b], uv_index: [1, 2] }` becomes `[{ time: a, uv_index: 1 }, { time:
  // b, uv_index: 2 }]`. The `time` array sets the number of rows; without it the list is empty.
  const columns = Object.entries(readRecordOrEmpty(value))
  const times = readRecordOrEmpty(value)['time']
  if (!Array.isArray(times)) return []
  return times.map((_, row) =>
    Object.fromEntries(columns.map(([name, column]) => [name, Array.isArray(column) ? column[row] : null])),
  )
}
