import { isDirectWatchRuntime } from '../../integrations/direct-watch/plugin'
import { createAppState } from '../common/state'
import { listenToDirectWatch } from '../watch-link/direct-watch-events'
import { MobileApp } from './mobile-app'
import { listenToPage } from './page-events'
import { loadStoredState } from './stored-state'

/**
 * Starts the app. Call this only one time, when the protected storage is open. Nothing is asynchronous here,
 * so every listener and timer finds a complete app.
 */
export function bootstrapMobileApp(root: HTMLElement): void {
  const app = new MobileApp(root, createAppState(loadStoredState()))
  if (isDirectWatchRuntime()) listenToDirectWatch(app)
  listenToPage(app)

  if (!app.consent.hasHealthDataConsent()) app.consent.disableHealthDataBackgroundSync()
  app.directWatch.background.startDirectWatchAutoSync()
  app.deviceHealth.startHealthSyncReliabilityLifecycle()
  app.live.startLiveDataRefreshLifecycle()
  app.diaryViewport.startAthleteDiaryViewportLifecycle()

  try {
    app.render()
  } finally {
    // Also runs if the first render fails because of invalid stored data: the pending writes are sent, and
    // the server's data replaces the stored data.
    startWatchSourceAutoDetectionLifecycle(app)
    if (app.state.session.user && navigator.onLine) startServerWork(app)
  }
}

function startWatchSourceAutoDetectionLifecycle(app: MobileApp): void {
  setTimeout(() => app.deviceHealth.refreshWatchSourceResolution())
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'visible') app.deviceHealth.refreshWatchSourceResolution()
  })
}

function startServerWork(app: MobileApp): void {
  app.push.connectPush()
  // Flushes the queue first, so that the refreshed data contains the pending writes.
  app.queue.tryFlushQueue({ silent: true }).finally(() => app.refresh.refreshData(true))
  app.reads.refreshTrainingData()
}
