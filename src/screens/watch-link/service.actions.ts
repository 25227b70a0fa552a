import {
  configureDirectWatchSyncCoordinator,
  getDirectWatchSyncServiceStatus,
  isDirectWatchRuntime,
  stopDirectWatchSyncService,
} from '../../integrations/direct-watch/plugin'
import { buildDirectWatchWeatherLocationPayload } from '../../integrations/direct-watch/weather'
import { formatDirectWatchCoordinatorReason } from '../../lib/direct-watch/coordinator-texts'
import {
  DIRECT_WATCH_SYNC_ALREADY_RUNNING_MESSAGE,
  formatDirectWatchServiceSyncMessage,
  isDirectWatchSyncAlreadyRunningMessage,
} from '../../lib/direct-watch/results'
import type { DirectWatchSyncServiceStatus } from '../../lib/direct-watch/service-records'
import { isDirectWatchLinked } from '../../lib/direct-watch/status'
import { formatDirectWatchWeatherSource } from '../../lib/direct-watch/weather-place'
import { getErrorMessage } from '../../lib/friendly-error'
import { loadDirectWatchConfig } from '../../storage/direct-watch-config'
import type { DirectWatchConfig } from '../../types/device-health'
import type { MobileApp } from '../app/mobile-app'
import { DeviceReadOperation, type DeviceReadOutcome } from '../common/device-read'
import { captureSignIn } from '../common/sign-in'
import { captureLinkedWatch, type LinkedWatch, requireLinkedWatch } from './linked-watch'
import {
  BUSY_SYNC,
  buildServicePatch,
  type DirectWatchServiceSyncOptions,
  FAILED_SYNC,
  getServiceSyncOutcome,
  runServiceSync,
  type ServiceResponse,
  type ServiceSyncOutcome,
} from './service-exchange'

const DIRECT_WATCH_SERVICE_STATUS_SETTLE_MS = 8000
const STOPPED = {
  lastServiceBridgeUntil: null,
  lastServiceError: null,
  lastServiceStatus: 'stopped',
} as const

/** Starts and stops the phone's sync service, and shows its status. */
export class WatchServiceActions {
  private stoppedWatch: LinkedWatch | null = null

  constructor(private readonly app: MobileApp) {}

  /**
   * True if the athlete has stopped the sync service. The app then starts it again only after the athlete has
   * started a sync.
   */
  get isStoppedByUser(): boolean {
    return this.stoppedWatch?.isCurrent() === true
  }

  /** Allows the app to start the service automatically again. Call this when the athlete starts a sync. */
  clearStopped(): void {
    this.stoppedWatch = null
  }

  /**
   * Tells the phone which watch it may read in the background. Without consent to health data, it may read
   * none.
   */
  async syncDirectWatchNativeCoordinatorConfig(
    config: DirectWatchConfig = loadDirectWatchConfig(),
  ): Promise<void> {
    if (!isDirectWatchRuntime()) return
    const { app } = this
    const { isCurrent } = captureSignIn(app)
    const { authKeyHex, deviceId, deviceName } = config
    const healthDataConsentGranted = app.consent.hasHealthDataConsent()
    const enabled = healthDataConsentGranted && isDirectWatchLinked(config)
    const weather = enabled ? buildDirectWatchWeatherLocationPayload(config) : null
    const input = { authKeyHex, deviceId, deviceName, enabled, healthDataConsentGranted, weather }
    // Ignores an error, because the next service sync sends this configuration again.
    const syncCoordinatorStatus = await configureDirectWatchSyncCoordinator(input).catch(() => null)
    if (syncCoordinatorStatus && isCurrent()) app.updateDirectWatchDiagnostic({ syncCoordinatorStatus })
  }

  /**
   * Sends the time and the weather to the watch. Also downloads its files, unless `options` is
   * `WEATHER_ONLY`. Does nothing if another service sync is running.
   */
  async syncDirectWatchServiceSettings(
    options: DirectWatchServiceSyncOptions = {},
  ): Promise<ServiceSyncOutcome> {
    const { app } = this
    const { directWatch } = app
    const isSilent = options.silent === true
    const notAthleteMessage = 'Служебная синхронизация выполняется на телефоне спортсмена.'
    const watch = requireLinkedWatch(app, { notAthleteMessage, isSilent })
    if (!watch) {
      if (!app.consent.hasHealthDataConsent()) await app.consent.disableHealthDataBackgroundSync()
      return FAILED_SYNC
    }
    if (directWatch.directWatchServiceSyncInFlight) {
      if (!isSilent) app.update({ error: null, message: DIRECT_WATCH_SYNC_ALREADY_RUNNING_MESSAGE })
      return BUSY_SYNC
    }

    if (!isSilent) this.clearStopped()
    const reading = new DeviceReadOperation(app, isSilent, watch.isCurrent)
    directWatch.directWatchServiceSyncInFlight = true
    try {
      reading.begin('Передаю задачу фоновой синхронизации часов...')
      const { outcome, status } = await this.runSync(watch, options)
      reading.end(status)
      return outcome
    } finally {
      directWatch.directWatchServiceSyncInFlight = false
      reading.releaseLock()
    }
  }

  private async runSync(
    watch: LinkedWatch,
    options: DirectWatchServiceSyncOptions,
  ): Promise<{ outcome: ServiceSyncOutcome; status: DeviceReadOutcome }> {
    try {
      const response = await runServiceSync(watch, options)
      if (!response) return { outcome: FAILED_SYNC, status: {} }
      const outcome = getServiceSyncOutcome(response)
      this.applyResponse(watch, response, outcome)
      return { outcome, status: getStatusMessage(response, outcome) }
    } catch (error) {
      const isBusy = isDirectWatchSyncAlreadyRunningMessage(error)
      const text = isBusy
        ? null
        : getErrorMessage(error, 'Не удалось выполнить служебную синхронизацию часов.')
      watch.updateConfig({
        lastServiceError: text,
        lastServiceStatus: isBusy ? 'running' : 'error',
        lastServiceUpdatedAt: new Date().toISOString(),
      })
      return isBusy
        ? { outcome: BUSY_SYNC, status: { message: DIRECT_WATCH_SYNC_ALREADY_RUNNING_MESSAGE } }
        : { outcome: { ...FAILED_SYNC, error: text }, status: { error: text } }
    }
  }

  private applyResponse(watch: LinkedWatch, response: ServiceResponse, outcome: ServiceSyncOutcome): void {
    const { result, coordinatorStatus, serviceStatus } = response
    const servicePatch = buildServicePatch(response, outcome)
    watch.updateConfig(servicePatch)
    this.app.updateDirectWatchDiagnostic({
      ...(result && {
        classicProbe: { ...result, sentActivityFileProbe: result.sentActivityFileProbe ?? false },
      }),
      ...(coordinatorStatus && { syncCoordinatorStatus: coordinatorStatus }),
      serviceStatus,
    })
    // Loads the status again after 8 seconds, because the service usually stops some seconds after the sync.
    if (outcome.isOk && servicePatch.lastServiceStatus === 'running') {
      setTimeout(() => {
        if (watch.isCurrent()) this.refreshDirectWatchSyncService()
      }, DIRECT_WATCH_SERVICE_STATUS_SETTLE_MS)
    }
  }

  async refreshDirectWatchSyncService(): Promise<void> {
    const { isCurrent } = captureSignIn(this.app)
    try {
      const status = await getDirectWatchSyncServiceStatus()
      if (isCurrent()) this.applyServiceStatus(status)
    } catch (error) {
      const text = getErrorMessage(error, 'Не удалось обновить статус сервиса часов.')
      if (isCurrent()) this.app.updateInBackground({ error: text })
    }
  }

  async stopDirectWatchForegroundService(): Promise<void> {
    const reading = new DeviceReadOperation(this.app, false, captureSignIn(this.app).isCurrent)
    this.stoppedWatch = captureLinkedWatch(this.app)
    reading.begin('Останавливаю служебный режим часов...')
    try {
      const status = await stopDirectWatchSyncService()
      if (reading.isCurrent()) {
        this.applyServiceStatus(status, STOPPED)
        // Removes the status of the planned background reads, because they are cancelled.
        this.app.updateDirectWatchDiagnostic({ syncCoordinatorStatus: null })
      }
      reading.end({ message: 'Служебный режим часов остановлен.' })
    } catch (error) {
      this.clearStopped()
      reading.end({ error: getErrorMessage(error, 'Не удалось остановить служебный режим часов.') })
    } finally {
      reading.releaseLock()
    }
  }

  /**
   * Stores and shows the status of the sync service. Doesn't store the device name, because the service may
   * still be connected to a watch that was linked before.
   */
  private applyServiceStatus(
    serviceStatus: DirectWatchSyncServiceStatus,
    patch: Partial<DirectWatchConfig> = {},
  ): void {
    const { bridgeUntil = null, running, updatedAt } = serviceStatus
    captureLinkedWatch(this.app)?.updateConfig({
      lastServiceBridgeUntil: running ? bridgeUntil : null,
      ...(running && { lastServiceError: null }),
      lastServiceStatus: running ? 'running' : 'stopped',
      lastServiceUpdatedAt: updatedAt ?? new Date().toISOString(),
      ...patch,
    })
    this.app.updateDirectWatchDiagnostic({ serviceStatus })
  }
}

function getStatusMessage(
  { result, weatherError }: ServiceResponse,
  { error, isBusy, isOk }: ServiceSyncOutcome,
): DeviceReadOutcome {
  if (error !== null) return { error: formatDirectWatchCoordinatorReason(error) }
  if (isBusy && !isOk) return { message: DIRECT_WATCH_SYNC_ALREADY_RUNNING_MESSAGE }
  if (!result) {
    return { message: 'Фоновая синхронизация часов запущена. Данные появятся после завершения очереди.' }
  }
  const place = formatDirectWatchWeatherSource(loadDirectWatchConfig())
  return { message: formatDirectWatchServiceSyncMessage(result, place, weatherError) }
}
