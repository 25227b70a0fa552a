import { isDirectWatchRuntime } from '../../integrations/direct-watch/plugin'
import { createAppState } from '../common/state'
import { listenToDirectWatch } from '../watch-link/direct-watch-events'
import { MobileApp } from './mobile-app'
import { listenToPage } from './page-events'
import { loadStoredState } from './stored-state'

/**
 * Brings the application to life, once in the life of the page, as soon as the protected store is open. Nothing
 * runs in between, so every listener and timer finds a complete application.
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
    // Stored data that cannot be drawn is replaced by the server's, and what waits for the server still gets there.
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
  // The full refresh must see the server as it is after the waiting writes.
  app.queue.tryFlushQueue({ silent: true }).finally(() => app.refresh.refreshData(true))
  app.reads.refreshTrainingData()
}
