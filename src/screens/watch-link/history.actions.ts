import type { MobileApp } from '../app/mobile-app'
import { DeviceReadOperation } from '../common/device-read'
import { HistoryRun } from './history-run'
import { requireLinkedWatch } from './linked-watch'
import { WEATHER_ONLY } from './service-exchange'

/** Starts the history sync, which reads the last 30 days from the watch. */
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
      notAthleteMessage: 'Историю часов загружает спортсмен в своём Android-приложении.',
      noKeyMessage: 'Сначала сохраните ключ часов.',
    })
    if (!watch) return

    const reading = new DeviceReadOperation(app, false, watch.isCurrent)
    const run = new HistoryRun(app, watch, reading)
    directWatch.service.clearStopped()
    directWatch.directWatchHistorySyncInFlight = true
    try {
      reading.end(await run.run())
    } finally {
      directWatch.directWatchHistorySyncInFlight = false
      reading.releaseLock()
    }
    if (!run.hasNewData || !watch.isCurrent()) return
    await directWatch.service.syncDirectWatchServiceSettings(WEATHER_ONLY)
  }
}
