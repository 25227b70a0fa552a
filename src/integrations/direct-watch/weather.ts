/*
 * Finds the place for the weather and builds the record that the watch receives. A city text is
 * turned into coordinates by the geocoding search; a stored configuration is turned into a place,
 * for which the forecast and the air quality are fetched together. The forecast is required and
 * the air quality is optional. The location fields are built the same way with or without weather,
 * so the key of a place does not depend on whether the fetch succeeded.
 */
import { normalizeString } from '../../lib/direct-watch/values'
import { buildDirectWatchForecast } from '../../lib/direct-watch/weather-forecast'
import {
  DEFAULT_WEATHER_LOCATION,
  type DirectWatchWeatherLocation,
  getDirectWatchWeatherLocation,
} from '../../lib/direct-watch/weather-place'
import type { DirectWatchWeatherPayload } from '../../lib/direct-watch/weather-record'
import {
  formatDirectWatchPublicationTimestamp,
  readWeatherNumber,
} from '../../lib/direct-watch/weather-values'
import { isRecord } from '../../lib/guards'
import { WEATHER_ORIGINS } from '../../settings'
import type { DirectWatchConfig } from '../../types/device-health'
import { fetchFromWeatherService } from './weather-service'

/**
 * Used only when the name and both coordinates are those of the default location; other places get
 * a calculated key.
 */
const DEFAULT_WEATHER_LOCATION_KEY = 'accu:242405'
/**
 * Asked for the present and for the hours, since the hourly values also provide the highest value
 * of each day.
 */
const AIR_QUALITY_FIELDS = 'european_aqi,uv_index'

/**
 * Finds the coordinates of a city. Returns the default location for an empty text. Throws with a text for the
 * user if the city is not found.
 */
export async function resolveDirectWatchWeatherLocation(query: string): Promise<DirectWatchWeatherLocation> {
  const name = query.trim()
  if (!name) return DEFAULT_WEATHER_LOCATION
  const address = `${WEATHER_ORIGINS.geocoding}/v1/search`
  const response = await fetchFromWeatherService(address, {
    name,
    count: '1',
    language: 'ru',
    format: 'json',
  })
  // Null means a refusal or an unreadable response. A timeout or a lost connection has already
  // thrown its own text.
  if (!response) throw new Error('Не удалось найти город для погоды.')

  // A missing or empty result list and a first entry that is no record all end as an empty place,
  // and so as a city that was not found.
  const [found] = Array.isArray(response['results']) ? response['results'] : []
  const place = isRecord(found) ? found : {}
  const latitude = readWeatherNumber(place['latitude'])
  const longitude = readWeatherNumber(place['longitude'])
  // Compared with null because 0 is a real coordinate, on the equator or the prime meridian.
  if (latitude === null || longitude === null) throw new Error('Город для погоды не найден.')
  // Joins only the parts that are there, so a city without a region gets no trailing comma.
  const city = [place['name'], place['admin1']].map(normalizeString).filter(part => part !== null)
  return { city: city.join(', '), country: normalizeString(place['country']), latitude, longitude }
}

/**
 * Fetches the weather for the configured location. If only the air quality service fails, leaves out its
 * values.
 */
export async function fetchDirectWatchWeatherPayload(
  config: DirectWatchConfig,
): Promise<DirectWatchWeatherPayload> {
  const place = getDirectWatchWeatherLocation(config)
  const coordinates = { latitude: String(place.latitude), longitude: String(place.longitude) }
  // With `auto`, both services write times in the clock of the place. The forecast code relies on
  // this when it matches air hours to forecast hours by their text.
  const forecastOptions = { timezone: 'auto', forecast_days: '7' }
  // Both requests run at the same time. Only the one for air quality catches its error; without
  // that, its failure would reject the whole `Promise.all` and lose a good forecast.
  const [forecast, air] = await Promise.all([
    fetchFromWeatherService(`${WEATHER_ORIGINS.forecast}/v1/forecast`, {
      ...coordinates,
      current:
        'temperature_2m,relative_humidity_2m,weather_code,wind_speed_10m,wind_direction_10m,pressure_msl',
      hourly: 'temperature_2m,weather_code,wind_speed_10m,wind_direction_10m',
      daily: 'weather_code,temperature_2m_max,temperature_2m_min,sunrise,sunset',
      ...forecastOptions,
    }),
    fetchFromWeatherService(`${WEATHER_ORIGINS.airQuality}/v1/air-quality`, {
      ...coordinates,
      current: AIR_QUALITY_FIELDS,
      hourly: AIR_QUALITY_FIELDS,
      ...forecastOptions,
    }).catch(() => null),
  ])
  if (!forecast) throw new Error('Погодный сервис не ответил.')

  return { ...buildLocationFields(place), ...buildDirectWatchForecast(forecast, air) }
}

/** Returns a record with the location but without weather, for when the weather can't be fetched. */
export function buildDirectWatchWeatherLocationPayload(config: DirectWatchConfig): DirectWatchWeatherPayload {
  // With neither a time nor an offset, the timestamp is the present moment by the phone's clock.
  return {
    ...buildLocationFields(getDirectWatchWeatherLocation(config)),
    current: null,
    daily: [],
    hourly: [],
    publicationTimestamp: formatDirectWatchPublicationTimestamp(null, null),
  }
}

/**
 * Altitude and `isCurrentLocation` are the same for every place; only the name, the coordinates
 * and the key vary.
 */
function buildLocationFields(place: DirectWatchWeatherLocation) {
  const { city, latitude, longitude } = place
  return {
    altitude: 0,
    cityName: city,
    isCurrentLocation: true,
    latitude,
    longitude,
    locationKey: buildDirectWatchLocationKey(place),
    locationName: city,
  }
}

/**
 * Returns a key with a number calculated from the name of the city. The watch tells locations apart by this
 * number.
 */
function buildDirectWatchLocationKey({ city, latitude, longitude }: DirectWatchWeatherLocation): string {
  const home = DEFAULT_WEATHER_LOCATION
  if (city === home.city && latitude === home.latitude && longitude === home.longitude) {
    return DEFAULT_WEATHER_LOCATION_KEY
  }
  // `Math.imul` and `| 0` keep the sum within 32 bits, so the same name gives the same number on
  // each run. It may be negative, hence `Math.abs`; the remainder keeps it below 1,000,000. The
  // coordinates play no part. Changing this calculation would give cities other keys than before.
  let hash = 0
  for (let i = 0; i < city.length; i += 1) hash = (Math.imul(31, hash) + city.charCodeAt(i)) | 0
  return `accu:${Math.abs(hash) % 1_000_000}`
}
