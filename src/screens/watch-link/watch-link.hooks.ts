/*
 * Connects the controls of the watch panel to the watch actions of the app. Clicks and submitted
 * forms are found by their data attributes and passed on to the day, history, service and setup
 * actions. The stored configuration decides to which control the setup scrolls next, so the steps
 * after a change read it again.
 */
import { todayValue } from '../../lib/dates'
import { getErrorMessage } from '../../lib/friendly-error'
import { onEach, onSubmit } from '../../lib/hooks'
import { SHOW_DIRECT_WATCH_DIAGNOSTICS } from '../../settings'
import { loadDirectWatchConfig } from '../../storage/direct-watch-config'
import type { MobileApp } from '../app/mobile-app'
import { scrollToCenterAndFocus } from '../common/scroll-to'
import { bindWatchDiagnosticsHooks } from './diagnostics/diagnostics.hooks'

/** Binds the buttons and forms of the watch panel. */
export function bindWatchLinkHooks(app: MobileApp, root: HTMLElement): void {
  const { day, history, service, setup } = app.directWatch
  if (SHOW_DIRECT_WATCH_DIAGNOSTICS) bindWatchDiagnosticsHooks(app, root)
  // An empty date also falls back to today, which `??` would not do.
  onEach(root, 'data-direct-watch-sync', 'click', ({ dataset }) =>
    day.syncDirectWatch(dataset['directWatchSyncDate'] || todayValue()),
  )
  onEach(root, 'data-direct-watch-service-sync', 'click', () => service.syncDirectWatchServiceSettings())
  onEach(root, 'data-direct-watch-history-sync', 'click', () => history.syncDirectWatchHistory())
  onEach(root, 'data-direct-watch-service-status', 'click', () => service.refreshDirectWatchSyncService())
  onEach(root, 'data-direct-watch-service-stop', 'click', () => service.stopDirectWatchForegroundService())
  onEach(root, 'data-direct-watch-link', 'click', () => showNextSetupStep(root))
  onEach(root, 'data-direct-watch-scan', 'click', () => setup.scanDirectWatch())
  // A missing id becomes an empty string, for which `selectDirectWatchDevice` shows an error.
  onEach(root, 'data-direct-watch-select', 'click', ({ dataset }) =>
    setup.selectDirectWatchDevice(dataset['directWatchSelect'] ?? ''),
  )
  onEach(root, 'data-direct-watch-worn', 'click', ({ dataset }) =>
    setup.answerWatchOwnerQuestion(dataset['directWatchWorn'] === 'yes'),
  )
  onEach(root, 'data-direct-watch-worn-again', 'click', () => {
    setup.reopenOwnerQuestion()
    showNextSetupStep(root)
  })
  onSubmit(root, 'data-direct-watch-weather-form', form => setup.saveDirectWatchWeatherLocation(form))
  onSubmit(root, 'data-direct-watch-auth-key-form', form =>
    setup
      .saveDirectWatchAuthKey(form)
      .then(() => {
        const { authKeyHex, wearerAskedAt } = loadDirectWatchConfig()
        // Saving also resolves if the input was invalid, so the configuration is checked here.
        // Scrolls on only if a key is stored and the question about the owner is open.
        if (authKeyHex && wearerAskedAt) showNextSetupStep(root)
      })
      .catch(error => {
        app.update({ error: getErrorMessage(error, 'Не удалось сохранить ключ часов.'), message: null })
      }),
  )
}

/**
 * Scrolls to the control for the next step of the setup: find a watch, enter its key, then say whose records
 * are on it.
 */
function showNextSetupStep(root: HTMLElement): void {
  const { authKeyHex, deviceId } = loadDirectWatchConfig()
  // For example, a linked watch without a key leads to the key field.
  const attribute = !deviceId
    ? 'data-direct-watch-scan'
    : authKeyHex
      ? 'data-direct-watch-worn'
      : 'data-direct-watch-auth-key'
  scrollToCenterAndFocus(root.querySelector<HTMLElement>(`details [${attribute}]`))
}
