import {
  DEFAULT_WEATHER_LOCATION,
  type DirectWatchWeatherLocation,
  getDirectWatchWeatherLocation,
} from '../../lib/direct-watch/weather-place'
import { isRecord } from '../../lib/guards'
import { WEATHER_ORIGINS } from '../../settings'
import type { DirectWatchConfig } from '../../types/device-health'
import { normalizeString } from './values'
import { buildDirectWatchForecast } from './weather-forecast'
import type { DirectWatchWeatherPayload } from './weather-record'
import { askWeatherService } from './weather-service'
import { formatDirectWatchPublicationTimestamp, readWeatherNumber } from './weather-values'

const DEFAULT_WEATHER_LOCATION_KEY = 'accu:242405'
const AIR = 'european_aqi,uv_index'

/** The place for a city that somebody has typed; the default one for an empty field. */
export async function resolveDirectWatchWeatherLocation(query: string): Promise<DirectWatchWeatherLocation> {
  const name = query.trim()
  if (!name) return DEFAULT_WEATHER_LOCATION
  const address = `${WEATHER_ORIGINS.geocoding}/v1/search`
  const answer = await askWeatherService(address, { name, count: '1', language: 'ru', format: 'json' })
  if (!answer) throw new Error('Не удалось найти город для погоды.')

  const [found] = Array.isArray(answer['results']) ? answer['results'] : []
  const place = isRecord(found) ? found : {}
  const latitude = readWeatherNumber(place['latitude'])
  const longitude = readWeatherNumber(place['longitude'])
  if (latitude === null || longitude === null) throw new Error('Город для погоды не найден.')
  const city = [place['name'], place['admin1']].map(normalizeString).filter(part => part !== null)
  return { city: city.join(', '), country: normalizeString(place['country']), latitude, longitude }
}

/** Today's weather and the forecast, as the watch takes them; without the air quality when that service is silent. */
export async function fetchDirectWatchWeatherPayload(
  config: DirectWatchConfig,
): Promise<DirectWatchWeatherPayload> {
  const place = getDirectWatchWeatherLocation(config)
  const where = { latitude: String(place.latitude), longitude: String(place.longitude) }
  const days = { timezone: 'auto', forecast_days: '7' }
  const [forecast, air] = await Promise.all([
    askWeatherService(`${WEATHER_ORIGINS.forecast}/v1/forecast`, {
      ...where,
      current:
        'temperature_2m,relative_humidity_2m,weather_code,wind_speed_10m,wind_direction_10m,pressure_msl',
      hourly: 'temperature_2m,weather_code,wind_speed_10m,wind_direction_10m',
      daily: 'weather_code,temperature_2m_max,temperature_2m_min,sunrise,sunset',
      ...days,
    }),
    askWeatherService(`${WEATHER_ORIGINS.airQuality}/v1/air-quality`, {
      ...where,
      current: AIR,
      hourly: AIR,
      ...days,
    }).catch(() => null),
  ])
  if (!forecast) throw new Error('Погодный сервис не ответил.')

  return { ...describePlace(place), ...buildDirectWatchForecast(forecast, air) }
}

/** Tells the watch where it is, for a moment without network. */
export function buildDirectWatchWeatherLocationPayload(config: DirectWatchConfig): DirectWatchWeatherPayload {
  return {
    ...describePlace(getDirectWatchWeatherLocation(config)),
    current: null,
    daily: [],
    hourly: [],
    publicationTimestamp: formatDirectWatchPublicationTimestamp(null, null),
  }
}

function describePlace(place: DirectWatchWeatherLocation) {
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

/** The watch tells places apart by a number alone. */
function buildDirectWatchLocationKey({ city, latitude, longitude }: DirectWatchWeatherLocation): string {
  const home = DEFAULT_WEATHER_LOCATION
  if (city === home.city && latitude === home.latitude && longitude === home.longitude) {
    return DEFAULT_WEATHER_LOCATION_KEY
  }
  let hash = 0
  for (let i = 0; i < city.length; i += 1) hash = (Math.imul(31, hash) + city.charCodeAt(i)) | 0
  return `accu:${Math.abs(hash) % 1_000_000}`
}
