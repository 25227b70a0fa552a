import { addDays, todayValue } from '../src/lib/dates'
import type { DirectWatchServiceSyncResult } from '../src/lib/direct-watch/result-records'
import type { DirectWatchWeatherPayload } from '../src/lib/direct-watch/weather-record'
import type { Bluetooth } from './bluetooth'
import { buildFileProbe } from './device-read'

export interface ServiceSync {
  deviceId: string
  keyMark: string | null
  weather: DirectWatchWeatherPayload | null
  /** True to download files too: those of `entryDate`, or of yesterday and today if it is null. */
  fetchActivity: boolean
  entryDate: string | null
}

/** Sends the time and the weather to the watch. Downloads its files only with `fetchActivity`. */
export function syncWatch(bluetooth: Bluetooth, sync: ServiceSync): DirectWatchServiceSyncResult {
  const connection = bluetooth.connect(sync.deviceId, sync.keyMark)
  const watch = bluetooth.find(sync.deviceId)
  if (connection.authKeyStatus !== 'valid' || !watch) return connection

  const { weather, entryDate } = sync
  if (weather) watch.weather = weather
  const today = todayValue()
  return {
    ...connection,
    ...(sync.fetchActivity &&
      buildFileProbe(
        watch,
        watch.filesBetween(entryDate ?? addDays(today, -1), entryDate ?? today),
        // Lists all files of the watch, not only the downloaded ones.
        watch.files,
      )),
    sentServiceSync: true,
    sentTime: true,
    sentWeatherCurrent: Boolean(weather?.current),
    sentWeatherDaily: Boolean(weather?.daily.length),
    sentWeatherHourly: Boolean(weather?.hourly.length),
    sentWeatherLocation: weather !== null,
    syncedAt: new Date().toISOString(),
  }
}
