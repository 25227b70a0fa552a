import {
  configureDirectWatchSyncCoordinator,
  getDirectWatchSyncServiceStatus,
  isDirectWatchRuntime,
  stopDirectWatchSyncService,
} from '../../integrations/direct-watch/plugin'
import type { DirectWatchSyncServiceStatus } from '../../integrations/direct-watch/service-records'
import { buildDirectWatchWeatherLocationPayload } from '../../integrations/direct-watch/weather'
import { formatDirectWatchCoordinatorReason } from '../../lib/direct-watch/coordinator-texts'
import {
  DIRECT_WATCH_SYNC_ALREADY_RUNNING_MESSAGE,
  formatDirectWatchServiceSyncMessage,
  isDirectWatchSyncAlreadyRunningMessage,
} from '../../lib/direct-watch/results'
import { isDirectWatchLinked } from '../../lib/direct-watch/status'
import { formatDirectWatchWeatherSource } from '../../lib/direct-watch/weather-place'
import { getErrorMessage } from '../../lib/friendly-error'
import { loadDirectWatchConfig } from '../../storage/direct-watch-config'
import type { DirectWatchConfig } from '../../types/device-health'
import type { MobileApp } from '../app/mobile-app'
import { DeviceReading, type ReadingEnd } from '../common/device-reading'
import { captureSignIn } from '../common/sign-in'
import { captureLinkedWatch, type LinkedWatch, requireLinkedWatch } from './linked-watch'
import {
  askService,
  BUSY,
  type DirectWatchServiceSyncOptions,
  describeLink,
  FAILED,
  judgeAnswer,
  type ServiceAnswer,
  type ServiceSync,
} from './service-exchange'

const DIRECT_WATCH_SERVICE_STATUS_SETTLE_MS = 8000
const STOPPED = {
  lastServiceBridgeUntil: null,
  lastServiceError: null,
  lastServiceStatus: 'stopped',
} as const

/** Has the phone's own service speak to the watch, and follows how that service stands. */
export class WatchServiceActions {
  private stopped: LinkedWatch | null = null

  constructor(private readonly app: MobileApp) {}

  /** The athlete has stopped the service: nothing starts it by itself until they ask for the watch again. */
  get isStopped(): boolean {
    return this.stopped?.isCurrent() === true
  }

  /** For whatever an athlete asks of the watch. */
  resume(): void {
    this.stopped = null
  }

  /** Tells the phone which watch it may read by itself: none without the athlete's consent. */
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
    // The next exchange with the watch tells it again.
    const syncCoordinatorStatus = await configureDirectWatchSyncCoordinator(input).catch(() => null)
    if (syncCoordinatorStatus && isCurrent()) app.updateDirectWatchDiagnostic({ syncCoordinatorStatus })
  }

  /** Time and weather for the watch, and with `fetchActivity` a day's files from it; one exchange at a time. */
  async syncDirectWatchServiceSettings(options: DirectWatchServiceSyncOptions = {}): Promise<ServiceSync> {
    const { app } = this
    const { directWatch } = app
    const isSilent = options.silent === true
    const notAthlete = 'Служебная синхронизация выполняется на телефоне спортсмена.'
    const watch = requireLinkedWatch(app, { notAthlete, isSilent })
    if (!watch) {
      if (!app.consent.hasHealthDataConsent()) await app.consent.disableHealthDataBackgroundSync()
      return FAILED
    }
    if (directWatch.directWatchServiceSyncInFlight) {
      if (!isSilent) app.update({ error: null, message: DIRECT_WATCH_SYNC_ALREADY_RUNNING_MESSAGE })
      return BUSY
    }

    if (!isSilent) this.resume()
    const reading = new DeviceReading(app, isSilent, watch.isCurrent)
    directWatch.directWatchServiceSyncInFlight = true
    try {
      reading.begin('Передаю задачу фоновой синхронизации часов...')
      const { sync, said } = await this.exchange(watch, options)
      reading.end(said)
      return sync
    } finally {
      directWatch.directWatchServiceSyncInFlight = false
      reading.leave()
    }
  }

  private async exchange(
    watch: LinkedWatch,
    options: DirectWatchServiceSyncOptions,
  ): Promise<{ sync: ServiceSync; said: ReadingEnd }> {
    try {
      const answer = await askService(watch, options)
      if (!answer) return { sync: FAILED, said: {} }
      const sync = judgeAnswer(answer)
      this.enter(watch, answer, sync)
      return { sync, said: describeEnd(answer, sync) }
    } catch (error) {
      const isBusy = isDirectWatchSyncAlreadyRunningMessage(error)
      const text = isBusy
        ? null
        : getErrorMessage(error, 'Не удалось выполнить служебную синхронизацию часов.')
      watch.note({
        lastServiceError: text,
        lastServiceStatus: isBusy ? 'running' : 'error',
        lastServiceUpdatedAt: new Date().toISOString(),
      })
      return isBusy
        ? { sync: BUSY, said: { message: DIRECT_WATCH_SYNC_ALREADY_RUNNING_MESSAGE } }
        : { sync: { ...FAILED, error: text }, said: { error: text } }
    }
  }

  private enter(watch: LinkedWatch, answer: ServiceAnswer, sync: ServiceSync): void {
    const { result, coordinatorStatus, serviceStatus } = answer
    const link = describeLink(answer, sync)
    watch.note(link)
    this.app.updateDirectWatchDiagnostic({
      ...(result && {
        classicProbe: { ...result, sentActivityFileProbe: result.sentActivityFileProbe ?? false },
      }),
      ...(coordinatorStatus && { syncCoordinatorStatus: coordinatorStatus }),
      serviceStatus,
    })
    // The service ends some seconds after its work.
    if (sync.isOk && link.lastServiceStatus === 'running') {
      setTimeout(() => {
        if (watch.isCurrent()) this.refreshDirectWatchSyncService()
      }, DIRECT_WATCH_SERVICE_STATUS_SETTLE_MS)
    }
  }

  async refreshDirectWatchSyncService(): Promise<void> {
    const { isCurrent } = captureSignIn(this.app)
    try {
      const status = await getDirectWatchSyncServiceStatus()
      if (isCurrent()) this.enterStatus(status)
    } catch (error) {
      const text = getErrorMessage(error, 'Не удалось обновить статус сервиса часов.')
      if (isCurrent()) this.app.updateInBackground({ error: text })
    }
  }

  async stopDirectWatchForegroundService(): Promise<void> {
    const reading = new DeviceReading(this.app, false, captureSignIn(this.app).isCurrent)
    this.stopped = captureLinkedWatch(this.app)
    reading.begin('Останавливаю служебный режим часов...')
    try {
      const status = await stopDirectWatchSyncService()
      if (reading.isCurrent()) {
        this.enterStatus(status, STOPPED)
        // What it has planned does not come any more.
        this.app.updateDirectWatchDiagnostic({ syncCoordinatorStatus: null })
      }
      reading.end({ message: 'Служебный режим часов остановлен.' })
    } catch (error) {
      this.resume()
      reading.end({ error: getErrorMessage(error, 'Не удалось остановить служебный режим часов.') })
    } finally {
      reading.leave()
    }
  }

  /** The service may still speak to a watch that was linked before: that one stays out of the present link. */
  private enterStatus(
    serviceStatus: DirectWatchSyncServiceStatus,
    patch: Partial<DirectWatchConfig> = {},
  ): void {
    const { bridgeUntil = null, running, updatedAt } = serviceStatus
    captureLinkedWatch(this.app)?.note({
      lastServiceBridgeUntil: running ? bridgeUntil : null,
      ...(running && { lastServiceError: null }),
      lastServiceStatus: running ? 'running' : 'stopped',
      lastServiceUpdatedAt: updatedAt ?? new Date().toISOString(),
      ...patch,
    })
    this.app.updateDirectWatchDiagnostic({ serviceStatus })
  }
}

function describeEnd(
  { result, weatherError }: ServiceAnswer,
  { error, isBusy, isOk }: ServiceSync,
): ReadingEnd {
  if (error !== null) return { error: formatDirectWatchCoordinatorReason(error) }
  if (isBusy && !isOk) return { message: DIRECT_WATCH_SYNC_ALREADY_RUNNING_MESSAGE }
  if (!result) {
    return { message: 'Фоновая синхронизация часов запущена. Данные появятся после завершения очереди.' }
  }
  const place = formatDirectWatchWeatherSource(loadDirectWatchConfig())
  return { message: formatDirectWatchServiceSyncMessage(result, place, weatherError) }
}
