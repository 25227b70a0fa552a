/**
 * Weather data in the format of the watch: its own condition codes, whole degrees, times with a UTC offset.
 */
export interface DirectWatchWeatherPayload {
  altitude: number
  cityName: string
  /**
   * Null if the service sent no current temperature.
   */
  current: DirectWatchCurrentWeather | null
  daily: DirectWatchDailyWeather[]
  /**
   * At most 24 entries when built by `buildDirectWatchForecast`.
   */
  hourly: DirectWatchHourlyWeather[]
  isCurrentLocation: boolean
  latitude: number
  locationKey: string
  locationName: string
  longitude: number
  publicationTimestamp: string
}

interface AirQuality {
  aqi: number | null
  /**
   * Derived from `aqi`; also has a text if that is null.
   */
  aqiLabel: string
  /**
   * An unknown weather code becomes 0, the same as clear sky.
   */
  conditionCode: number
  uvIndex: number | null
}

export interface DirectWatchCurrentWeather extends AirQuality {
  humidity: number | null
  pressureHpa: number | null
  temperatureC: number
  windDirection: number | null
  windSpeedBeaufort: number | null
}

export interface DirectWatchDailyWeather extends AirQuality {
  /**
   * Has a UTC offset, or is empty if the service sent no time.
   */
  sunrise: string
  sunset: string
  temperatureMaxC: number
  temperatureMinC: number
}

export interface DirectWatchHourlyWeather extends AirQuality {
  /**
   * Not nullable, so the forecast builder fills in 0 for a missing value.
   */
  temperatureC: number
  windDirection: number | null
  windSpeedBeaufort: number | null
}
