import type { DirectWatchConfig } from '../../types/device-health'

/** The location for which the watch shows the weather. */
export interface DirectWatchWeatherLocation {
  city: string
  country: string | null
  latitude: number
  longitude: number
}

export const DEFAULT_WEATHER_LOCATION: DirectWatchWeatherLocation = {
  city: 'Chisinau',
  country: 'Moldova',
  latitude: 47.0105,
  longitude: 28.8638,
}
const PHONE_LOCATION = 'Геолокация телефона'

type Coordinates = Pick<DirectWatchConfig, 'weatherLatitude' | 'weatherLongitude'>
type SavedCoordinates = { [Name in keyof Coordinates]: number }

/**
 * True if a location is stored. Two coordinates of 0 do not count, because an empty form is stored like this.
 */
export function hasDirectWatchSavedWeatherLocation<Config extends Coordinates>(
  config: Config,
): config is Config & SavedCoordinates {
  const { weatherLatitude, weatherLongitude } = config
  return (
    weatherLatitude !== null && weatherLongitude !== null && (weatherLatitude !== 0 || weatherLongitude !== 0)
  )
}

export function getDirectWatchWeatherLocation(config: DirectWatchConfig): DirectWatchWeatherLocation {
  if (!hasDirectWatchSavedWeatherLocation(config)) return DEFAULT_WEATHER_LOCATION
  return {
    city: config.weatherCity ?? DEFAULT_WEATHER_LOCATION.city,
    country: null,
    latitude: config.weatherLatitude,
    longitude: config.weatherLongitude,
  }
}

export function formatDirectWatchWeatherSource(config: DirectWatchConfig): string {
  return hasDirectWatchSavedWeatherLocation(config)
    ? getDirectWatchWeatherLocation(config).city
    : PHONE_LOCATION
}

/** Returns a text such as "Погода обновлена для Минск." (weather updated for Minsk). */
export function formatDirectWatchWeatherSent(source: string): string {
  return source === PHONE_LOCATION
    ? 'Погода обновлена по геолокации телефона.'
    : `Погода обновлена для ${source}.`
}

/** Returns the city that the athlete has entered, or an empty text. */
export function getDirectWatchWeatherFallbackCity(config: DirectWatchConfig): string {
  return config.weatherCity ?? ''
}
