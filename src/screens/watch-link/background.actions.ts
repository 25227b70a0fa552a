import {
  getDirectWatchBackgroundSyncResult,
  getDirectWatchSyncServiceStatus,
  isDirectWatchRuntime,
  markDirectWatchSyncRequestHandled,
  notifyDirectWatchAppVisible,
  requestDirectWatchCoordinatorSync,
} from '../../integrations/direct-watch/plugin'
import type { DirectWatchBackgroundSyncResult } from '../../integrations/direct-watch/result-records'
import type { DirectWatchSyncRequest } from '../../integrations/direct-watch/service-records'
import { todayValue } from '../../lib/dates'
import { countStoredDirectWatchWorkouts } from '../../lib/device-health/day/device-health-day'
import { buildDirectWatchActivitySyncDiagnostic } from '../../lib/direct-watch/results'
import { getErrorMessage } from '../../lib/friendly-error'
import { loadDirectWatchConfig } from '../../storage/direct-watch-config'
import type { DirectWatchConfig } from '../../types/device-health'
import type { DirectWatchDailySyncPayload } from '../../types/direct-watch'
import type { MobileApp } from '../app/mobile-app'
import { captureSignIn } from '../common/sign-in'
import {
  clearResult,
  getResultKey,
  isDirectWatchServiceSyncSuccessful,
  isResultOf,
} from './coordinator-result'
import {
  buildDay,
  buildOtherDays,
  countUnreadDays,
  describeActivity,
  READ_BUT_NOT_SAVED,
} from './day-reading'
import { captureLinkedWatch, type LinkedWatch } from './linked-watch'

const SECOND = 1000
const DIRECT_WATCH_AUTO_SYNC_START_DELAY_MS = 10 * SECOND
const DIRECT_WATCH_SECOND_TICK_MS = 30 * SECOND
const DIRECT_WATCH_AUTO_SYNC_TICK_MS = 60 * SECOND
const DIRECT_WATCH_BACKGROUND_RESULT_TICK_MS = 60 * SECOND
const DIRECT_WATCH_NATIVE_SYNC_RETRY_DELAY_MS = 15 * SECOND
/** What could not be worked in is not tried again at every tick. */
const FAILED_RESULT_PAUSE_MS = 3600 * SECOND
const NOT_WORKED_IN = 'Фоновая синхронизация часов сохранена, но не обработана.'

/** Takes over what the phone has read of the watch by itself. Nobody waits for any of it. */
export class WatchBackgroundActions {
  private isStarted = false
  private retryTimer: ReturnType<typeof setTimeout> | null = null
  private isEnsuringBridge = false
  /** The last result that could not be worked in. */
  private failed: { key: string; until: number; isCurrent: () => boolean } | null = null

  constructor(private readonly app: MobileApp) {}

  /** Called once: the timers live as long as the page, whoever is signed in. */
  startDirectWatchAutoSync(): void {
    if (!isDirectWatchRuntime() || this.isStarted) return
    this.isStarted = true
    const tick = () => this.tick()
    const takeOver = () => this.processDirectWatchBackgroundSyncResult()
    setTimeout(tick, DIRECT_WATCH_AUTO_SYNC_START_DELAY_MS)
    setTimeout(takeOver, DIRECT_WATCH_AUTO_SYNC_START_DELAY_MS + 2 * SECOND)
    setTimeout(tick, DIRECT_WATCH_SECOND_TICK_MS)
    setInterval(tick, DIRECT_WATCH_AUTO_SYNC_TICK_MS)
    setInterval(takeOver, DIRECT_WATCH_BACKGROUND_RESULT_TICK_MS)
    document.addEventListener('visibilitychange', () => {
      if (document.visibilityState === 'visible') tick()
    })
  }

  private tick(): void {
    const { consent, directWatch } = this.app
    if (!consent.hasHealthDataConsent()) {
      consent.disableHealthDataBackgroundSync()
      return
    }
    directWatch.service.refreshDirectWatchSyncService()
    const takingOver = this.processDirectWatchBackgroundSyncResult()
    // The phone's service takes it as a wish to read the watch.
    if (directWatch.service.isStopped) return
    notifyDirectWatchAppVisible()
      .then(async ({ lastBlockedReason }) => {
        if (lastBlockedReason !== 'interval') return
        // Two cannot speak to the watch at once.
        await takingOver
        await this.ensureDirectWatchServiceBridge()
      })
      .catch(() => {})
  }

  /** The phone asks the application to take over what it has read. */
  async handleDirectWatchNativeSyncRequest(request: DirectWatchSyncRequest): Promise<void> {
    const { app } = this
    const { deviceId, id, requested } = request
    if (requested !== true || !deviceId) return
    if (!app.consent.hasHealthDataConsent()) {
      await markHandled(id, 'consent-required')
      await app.consent.disableHealthDataBackgroundSync()
      return
    }
    if (app.directWatch.isBusy) {
      this.scheduleDirectWatchNativeSyncRetry(request)
      return
    }
    const { isCurrent } = captureSignIn(app)
    const isTakenOver = await this.processDirectWatchBackgroundSyncResult()
    const syncCoordinatorStatus = await markHandled(id, isTakenOver ? 'synced' : 'service-queued')
    if (syncCoordinatorStatus && isCurrent()) app.updateDirectWatchDiagnostic({ syncCoordinatorStatus })
  }

  /** One request waits at a time, for the sign-in under which it came. */
  private scheduleDirectWatchNativeSyncRetry(request: DirectWatchSyncRequest): void {
    if (this.retryTimer) return
    const { isCurrent } = captureSignIn(this.app)
    this.retryTimer = setTimeout(() => {
      this.retryTimer = null
      if (isCurrent()) this.handleDirectWatchNativeSyncRequest(request)
    }, DIRECT_WATCH_NATIVE_SYNC_RETRY_DELAY_MS)
  }

  /** True when a stored result was worked in and made room for the next. It rests while anything else is read. */
  async processDirectWatchBackgroundSyncResult(): Promise<boolean> {
    const { app } = this
    const { directWatch } = app
    if (!isDirectWatchRuntime() || app.state.session.user?.role !== 'athlete') return false
    if (!app.consent.hasHealthDataConsent()) {
      await app.consent.disableHealthDataBackgroundSync()
      return false
    }
    const watch = captureLinkedWatch(app)
    if (!watch || directWatch.isBusy) return false
    directWatch.directWatchNativeSyncInFlight = true
    try {
      const result = await getDirectWatchBackgroundSyncResult().catch(() => null)
      return result !== null && watch.isCurrent() && (await this.takeOver(watch, result))
    } finally {
      directWatch.directWatchNativeSyncInFlight = false
    }
  }

  private async takeOver(watch: LinkedWatch, result: DirectWatchBackgroundSyncResult): Promise<boolean> {
    if (!isResultOf(result, watch.deviceId) || this.hasFailedLately(result)) return false
    try {
      await this.workIn(watch, result)
    } catch (error) {
      this.failed = {
        key: getResultKey(result),
        until: Date.now() + FAILED_RESULT_PAUSE_MS,
        isCurrent: watch.isCurrent,
      }
      watch.note({
        lastActivitySyncDiagnostic: getErrorMessage(error, NOT_WORKED_IN),
        lastActivitySyncStatus: 'error',
        lastServiceUpdatedAt: new Date().toISOString(),
      })
      return false
    }
    if (!watch.isCurrent()) return false
    if (isDirectWatchServiceSyncSuccessful(result)) watch.note(describeService(result))
    const serviceStatus = await getDirectWatchSyncServiceStatus().catch(() => null)
    if (watch.isCurrent()) {
      this.app.updateDirectWatchDiagnostic({ classicProbe: result, ...(serviceStatus && { serviceStatus }) })
    }
    return true
  }

  private async workIn(watch: LinkedWatch, result: DirectWatchBackgroundSyncResult): Promise<void> {
    const { app } = this
    const { deviceId, isCurrent } = watch
    if (isWeatherOnly(result)) return clearResult(result)
    const payload = this.buildNewestDay(deviceId, result)
    watch.note({ unreadDays: countUnreadDays(app, result) })
    if (!payload) {
      // A failure is over when the watch was read, whether or not it had anything new.
      if (loadDirectWatchConfig().lastActivitySyncStatus === 'error') this.noteVerdict(watch, result, null)
      return clearResult(result)
    }

    const options = { reading: result, isCurrent, skipWeather: true }
    const outcome = await app.directWatch.delivery.submitDirectWatchSyncPayload(payload, options)
    if (!isCurrent()) return
    if (outcome === 'skipped') throw new Error(READ_BUT_NOT_SAVED)
    this.noteVerdict(watch, result, payload)
  }

  private noteVerdict(
    watch: LinkedWatch,
    result: DirectWatchBackgroundSyncResult,
    payload: DirectWatchDailySyncPayload | null,
  ): void {
    const { state } = this.app
    const entryDate = payload?.summary.entryDate ?? getResultDate(result)
    const known = countStoredDirectWatchWorkouts(state, state.session.user?.athleteId, entryDate)
    const held = payload ? known : (known ?? 0)
    watch.note(describeActivity(buildDirectWatchActivitySyncDiagnostic(payload, result, null, held)))
  }

  /** Shortly after midnight, or once today has been read by hand, only yesterday has something new. */
  private buildNewestDay(
    deviceId: string,
    result: DirectWatchBackgroundSyncResult,
  ): DirectWatchDailySyncPayload | null {
    const entryDate = getResultDate(result)
    const findOther = () => buildOtherDays(this.app, entryDate, deviceId, result).next().value ?? null
    try {
      return buildDay(this.app, entryDate, deviceId, result) ?? findOther()
    } catch (error) {
      const other = findOther()
      if (other) return other
      throw error
    }
  }

  private hasFailedLately(result: DirectWatchBackgroundSyncResult): boolean {
    const { failed } = this
    return failed?.key === getResultKey(result) && failed.until > Date.now() && failed.isCurrent()
  }

  /** Has the phone's service keep the watch at hand again when its own schedule holds it back. */
  private async ensureDirectWatchServiceBridge(): Promise<void> {
    const { directWatch } = this.app
    const watch = captureLinkedWatch(this.app)
    const isWanted = () => !directWatch.isBusy && !directWatch.service.isStopped && watch?.isCurrent()
    if (this.isEnsuringBridge || !this.app.consent.hasHealthDataConsent() || !isWanted()) return
    this.isEnsuringBridge = true
    try {
      const status = await getDirectWatchSyncServiceStatus().catch(() => null)
      if (!status?.running && isWanted()) await requestDirectWatchCoordinatorSync('app-visible', true)
    } catch {
      // The next tick asks again.
    } finally {
      this.isEnsuringBridge = false
    }
  }
}

/** A result without a request for a day is of the day on which it was stored. */
function getResultDate({ backgroundEntryDate, backgroundSavedAt }: DirectWatchBackgroundSyncResult): string {
  const savedAt = Date.parse(backgroundSavedAt ?? '')
  return backgroundEntryDate ?? todayValue(new Date(Number.isNaN(savedAt) ? Date.now() : savedAt))
}

function isWeatherOnly({ authKeyStatus, sentActivityFileProbe }: DirectWatchBackgroundSyncResult): boolean {
  return authKeyStatus === 'valid' && sentActivityFileProbe !== true
}

function describeService({
  backgroundSavedAt,
  syncedAt,
}: DirectWatchBackgroundSyncResult): Partial<DirectWatchConfig> {
  const now = new Date().toISOString()
  return {
    lastServiceError: null,
    lastServiceSyncedAt: syncedAt ?? now,
    lastServiceUpdatedAt: backgroundSavedAt ?? syncedAt ?? now,
  }
}

const markHandled = (requestId: string | null | undefined, outcome: string) =>
  markDirectWatchSyncRequestHandled(requestId ?? '', outcome).catch(() => null)
