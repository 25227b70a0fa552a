import type { DirectWatchServiceSyncResult } from '../src/integrations/direct-watch/result-records'
import type { DirectWatchWeatherPayload } from '../src/integrations/direct-watch/weather-record'
import { addDays, todayValue } from '../src/lib/dates'
import type { Bluetooth } from './bluetooth'
import { readFiles } from './watch-reading'

export interface ServiceSync {
  deviceId: string
  keyMark: string | null
  weather: DirectWatchWeatherPayload | null
  /** Whether it fetches files too: of this day, or of yesterday and today. */
  fetchActivity: boolean
  entryDate: string | null
}

/** Sets the watch's clock, shows it the weather, and fetches what it has recorded. */
export function syncWatch(bluetooth: Bluetooth, sync: ServiceSync): DirectWatchServiceSyncResult {
  const greeting = bluetooth.knock(sync.deviceId, sync.keyMark)
  const watch = bluetooth.find(sync.deviceId)
  if (greeting.authKeyStatus !== 'valid' || !watch) return greeting

  const { weather, entryDate } = sync
  if (weather) watch.weather = weather
  const today = todayValue()
  return {
    ...greeting,
    ...(sync.fetchActivity &&
      readFiles(
        watch,
        watch.filesBetween(entryDate ?? addDays(today, -1), entryDate ?? today),
        // It names everything that it holds.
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
