import type { MobileApp } from '../app/mobile-app'
import { DeviceReading } from '../common/device-reading'
import { HistoryRun } from './history-run'
import { requireLinkedWatch } from './linked-watch'
import { WEATHER_ONLY } from './service-exchange'

/** Brings in the last thirty days that the watch still holds. */
export class WatchHistoryActions {
  constructor(private readonly app: MobileApp) {}

  async syncDirectWatchHistory(): Promise<void> {
    const { app } = this
    const { directWatch } = app
    if (directWatch.directWatchHistorySyncInFlight) {
      app.update({ message: 'Первая синхронизация истории уже выполняется.' })
      return
    }
    const watch = requireLinkedWatch(app, {
      notAthlete: 'Историю часов загружает спортсмен в своём Android-приложении.',
      noKey: 'Сначала сохраните ключ часов.',
    })
    if (!watch) return

    const reading = new DeviceReading(app, false, watch.isCurrent)
    const run = new HistoryRun(app, watch, reading)
    directWatch.service.resume()
    directWatch.directWatchHistorySyncInFlight = true
    try {
      reading.end(await run.carryOut())
    } finally {
      directWatch.directWatchHistorySyncInFlight = false
      reading.leave()
    }
    if (!run.hasNews || !watch.isCurrent()) return
    await directWatch.service.syncDirectWatchServiceSettings(WEATHER_ONLY)
  }
}
