// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ServerLine } from '../../../tests/app/server-line'
import {
  formatDirectWatchPublicationTimestamp,
  kmhToBeaufort,
  mapOpenMeteoCodeToXiaomi,
} from '../../lib/direct-watch/weather-values'
import { loadDirectWatchConfig } from '../../storage/direct-watch-config'
import type { DirectWatchConfig } from '../../types/device-health'
import {
  buildDirectWatchWeatherLocationPayload,
  fetchDirectWatchWeatherPayload,
  resolveDirectWatchWeatherLocation,
} from './weather'

/**
 * Method and address without the query, as the tests name a service when they set its answer or
 * look up its requests.
 */
const SEARCH = 'GET https://geocoding-api.open-meteo.com/v1/search'
const FORECAST = 'GET https://api.open-meteo.com/v1/forecast'
const AIR = 'GET https://air-quality-api.open-meteo.com/v1/air-quality'

let services: ServerLine
beforeEach(() => {
  // The clock stands still at a full second, which the comparisons with `Date.now()` need.
  // Timeouts are faked too, so the five-second limit can pass without waiting.
  vi.useFakeTimers({ now: new Date('2026-03-11T08:30:00Z'), toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  // A status of 500 makes `fetchFromWeatherService` return null without reading a body.
  services = new ServerLine(() => new Response(null, { status: 500 }))
  vi.stubGlobal('fetch', services.fetch)
})
// Puts back the real clock and `fetch`, so that no test inherits those of another.
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/**
 * Takes the other settings from the stored configuration and replaces only the location.
 */
const makeConfig = (
  weatherCity: string | null,
  weatherLatitude: number,
  weatherLongitude: number,
): DirectWatchConfig => ({
  ...loadDirectWatchConfig(),
  weatherCity,
  weatherLatitude,
  weatherLongitude,
})

/** A forecast for two days at a location with the time zone UTC-3:30, where it is 05:00 now. */
const hours = ['2026-03-11', '2026-03-12'].flatMap(day =>
  Array.from({ length: 24 }, (_, hour) => `${day}T${String(hour).padStart(2, '0')}:00`),
)
/**
 * Deliberately uneven: a number sent as text, an empty column, one that is null and some shorter
 * than their times. Each hourly temperature equals its index, so the result shows at which hour
 * the list began.
 */
const forecast = {
  utc_offset_seconds: -12_600,
  current: {
    time: '2026-03-11T05:00',
    temperature_2m: -2.5,
    relative_humidity_2m: '61.2',
    weather_code: 71,
    wind_speed_10m: 11.9,
    wind_direction_10m: null,
    pressure_msl: 1013.4,
  },
  hourly: {
    time: hours,
    temperature_2m: hours.map((_, index) => index),
    weather_code: [],
    wind_speed_10m: null,
  },
  daily: {
    time: ['2026-03-11', '2026-03-12'],
    weather_code: [3, 96],
    temperature_2m_max: [4.4],
    temperature_2m_min: [-3.6, 1],
    sunrise: ['2026-03-11T06:41', null],
    sunset: ['2026-03-11T18:20:30'],
  },
}
/**
 * Covers only the first eight hours of the first day, so the second day has no air quality at all.
 */
const air = {
  current: { european_aqi: 20.4, uv_index: null },
  hourly: { time: hours.slice(0, 8), european_aqi: [5, 101, null, 20.5, 60, 80, 12, 3], uv_index: [] },
}

it('converts weather and air quality to the format of the watch, with times of the location', async () => {
  services.answer(FORECAST, forecast)
  services.answer(AIR, air)
  const weather = await fetchDirectWatchWeatherPayload(makeConfig('abc', -33.9, 18.4))
  // The key follows from the name: 97 for "a", then 97 * 31 + 98 = 3105, then 3105 * 31 + 99 =
  // 96354. The temperature of -2.5 becomes -2 because `Math.round` takes halves upwards.
  expect(weather).toMatchObject({
    cityName: 'abc',
    locationKey: 'accu:96354',
    latitude: -33.9,
    publicationTimestamp: '2026-03-11T05:00:00-03:30',
    current: {
      aqi: 20,
      aqiLabel: 'Хорошо',
      conditionCode: 14,
      humidity: 61,
      pressureHpa: 1013.4,
      temperatureC: -2,
      uvIndex: null,
      windDirection: null,
      windSpeedBeaufort: 2,
    },
  })
  // The first day takes the highest of its hours, 101, which is past the last limit of 100. The
  // second has no maximum in its column and gets 0, while its null sunrise stays an empty text.
  expect(weather.daily).toMatchObject([
    {
      aqi: 101,
      aqiLabel: 'Опасно',
      conditionCode: 2,
      sunrise: '2026-03-11T06:41:00-03:30',
      sunset: '2026-03-11T18:20:30-03:30',
      temperatureMaxC: 4,
      temperatureMinC: -4,
    },
    { aqi: null, aqiLabel: 'Нет данных', conditionCode: 5, sunrise: '', sunset: '', temperatureMaxC: 0 },
  ])
  // 48 hours are sent and the list begins at index 4, so 44 remain and the limit of 24 applies.
  expect(weather.hourly).toHaveLength(24)
  // The hour written as 04:00 is 07:30 UTC, exactly one hour before now, and still counts. Its air
  // quality of 60 belongs to the lower label, as the limits are inclusive.
  expect(weather.hourly.slice(0, 4)).toMatchObject([
    { temperatureC: 4, aqi: 60, aqiLabel: 'Средне' },
    { temperatureC: 5, aqi: 80, aqiLabel: 'Плохо' },
    { temperatureC: 6, aqi: 12 },
    { temperatureC: 7, aqi: 3 },
  ])
  // With no request seen, the empty list makes the comparison fail with a readable difference
  // instead of a type error.
  expect(Object.fromEntries(services.seen(AIR)[0]?.query ?? [])).toEqual({
    latitude: '-33.9',
    longitude: '18.4',
    current: 'european_aqi,uv_index',
    hourly: 'european_aqi,uv_index',
    timezone: 'auto',
    forecast_days: '7',
  })
})

it('returns a forecast if the air quality service fails, but throws if the forecast service fails', async () => {
  const home = makeConfig(null, 0, 0)
  // None of the three parts is usable: a null temperature, a text in place of the days and an
  // empty list of hours. The response itself is a record, so this is empty weather and not an
  // error.
  services.answer(FORECAST, { current: { temperature_2m: null }, daily: 'none', hourly: { time: [] } })
  expect(await fetchDirectWatchWeatherPayload(home)).toMatchObject({ current: null, daily: [], hourly: [] })
  services.answer(AIR, air)
  // A refusal arrives as null and gets the text of the caller; a lost connection below keeps the
  // text of `fetchFromWeatherService`.
  services.refuse(FORECAST, 503)
  await expect(fetchDirectWatchWeatherPayload(home)).rejects.toThrow('Погодный сервис не ответил.')
  services.isConnected = false
  await expect(fetchDirectWatchWeatherPayload(home)).rejects.toThrow('нет связи с погодным сервисом')
})

it('throws if the services do not respond within five seconds', async () => {
  // Never answers and rejects only on the abort signal, so the test ends only if the timeout
  // really cancels the request.
  const keepSilent = (_address: string, { signal }: { signal: AbortSignal }) =>
    new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)))
  vi.stubGlobal('fetch', keepSilent)
  const text = 'погодный сервис не ответил за 5 секунд'
  // The expectations are attached before the clock moves. Otherwise the promises would reject
  // while nobody handles them.
  const ends = [
    expect(resolveDirectWatchWeatherLocation('Алматы')).rejects.toThrow(text),
    expect(fetchDirectWatchWeatherPayload(makeConfig(null, 0, 0))).rejects.toThrow(text),
  ]
  // The asynchronous variant also lets pending promises go on between timers, which the rejections
  // need to get through.
  await vi.advanceTimersByTimeAsync(5000)
  await Promise.all(ends)
})

it('builds a record with only the location, which is the default one without valid coordinates', () => {
  const { current, daily, locationKey, cityName, publicationTimestamp } =
    buildDirectWatchWeatherLocationPayload(makeConfig('Минск', 0, 0))
  expect([current, daily, locationKey, cityName]).toEqual([null, [], 'accu:242405', 'Chisinau'])
  // The timestamp has no milliseconds; the two are equal because the faked clock stands at a full
  // second.
  expect(Date.parse(publicationTimestamp)).toBe(Date.now())
  // The name of the default city alone is not enough for its fixed key; the coordinates must match
  // too.
  expect(buildDirectWatchWeatherLocationPayload(makeConfig('Chisinau', 47, 28)).locationKey).not.toBe(
    'accu:242405',
  )
})

// Each row holds the response, its status and the expected city or error. A latitude of 0 is valid
// but null is not. An empty record means that nothing was found, while a null body or a 503 means
// that the search itself failed.
it.each<[unknown, number, unknown]>([
  [
    { results: [{ name: 'Алматы', admin1: 'Алматы обл.', latitude: '43.2', longitude: 76.9 }] },
    200,
    'Алматы, Алматы обл.',
  ],
  [{ results: [{ name: 'Алматы', latitude: 0, longitude: 76.9 }] }, 200, 'Алматы'],
  [
    { results: [{ name: 'Алматы', latitude: null, longitude: 76.9 }] },
    200,
    new Error('Город для погоды не найден.'),
  ],
  [{ results: [null] }, 200, new Error('Город для погоды не найден.')],
  [{}, 200, new Error('Город для погоды не найден.')],
  [null, 200, new Error('Не удалось найти город для погоды.')],
  [{}, 503, new Error('Не удалось найти город для погоды.')],
])(
  'returns the city or throws for the geocoding response %o with status %i',
  async (answer, status, expected) => {
    services.answer(SEARCH, answer, status)
    // Turns a rejection into a value, so that the same lines check both the city and the error.
    const end = await resolveDirectWatchWeatherLocation(' Алматы & Ко ').catch(error => error)
    expect(end instanceof Error ? end : end.city).toEqual(expected)
    // The spaces around the name are gone, and the "&" has not split the query in two.
    expect(services.seen(SEARCH)[0]?.query.get('name')).toBe('Алматы & Ко')
  },
)

it('returns the default location for an empty city, without a request', async () => {
  expect(await resolveDirectWatchWeatherLocation('  ')).toMatchObject({
    city: 'Chisinau',
    country: 'Moldova',
  })
  // The empty text is handled before the network is touched.
  expect(services.requests).toEqual([])
})

it('converts wind speeds and weather codes to those of the watch', () => {
  // Both sides of the first and last limits: 0.9 is still force 0 and 1 is force 1; 117.9 is 11
  // and 118 is 12. An empty text is missing, not 0.
  expect([0.9, 1, 117.9, 118, null, ''].map(kmhToBeaufort)).toEqual([0, 1, 11, 12, null, null])
  // 4 is in no list of the table and null is no code, so both give 0, just as a clear sky does.
  expect([0, '2', 48, 57, 82, 99, 4, null].map(mapOpenMeteoCodeToXiaomi)).toEqual([0, 1, 18, 19, 9, 5, 0, 0])
})

it('adds the UTC offset of the location to a timestamp, or that of the phone if it is unknown', () => {
  expect(formatDirectWatchPublicationTimestamp('2026-03-11T05:00', 7200)).toBe('2026-03-11T05:00:00+02:00')
  // Half an hour west has an hour part of 0, so the sign has to come from the seconds and not from
  // the hours.
  expect(formatDirectWatchPublicationTimestamp('2026-03-11T05:00', -1800)).toBe('2026-03-11T05:00:00-00:30')
  const here = formatDirectWatchPublicationTimestamp('2026-03-11T05:00', null)
  // Compared with how this machine reads the same text, so the test holds in whatever time zone it
  // runs.
  expect([here.slice(0, 19), Date.parse(here)]).toEqual([
    '2026-03-11T05:00:00',
    Date.parse('2026-03-11T05:00'),
  ])
})
