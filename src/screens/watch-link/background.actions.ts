import {
  getDirectWatchBackgroundSyncResult,
  getDirectWatchSyncServiceStatus,
  isDirectWatchRuntime,
  markDirectWatchSyncRequestHandled,
  notifyDirectWatchAppVisible,
  requestDirectWatchCoordinatorSync,
} from '../../integrations/direct-watch/plugin'
import { todayValue } from '../../lib/dates'
import { countStoredDirectWatchWorkouts } from '../../lib/device-health/day/device-health-day'
import type { DirectWatchBackgroundSyncResult } from '../../lib/direct-watch/result-records'
import { buildDirectWatchActivitySyncDiagnostic } from '../../lib/direct-watch/results'
import type { DirectWatchSyncRequest } from '../../lib/direct-watch/service-records'
import { getErrorMessage } from '../../lib/friendly-error'
import { loadDirectWatchConfig } from '../../storage/direct-watch-config'
import type { DirectWatchConfig } from '../../types/device-health'
import type { DirectWatchDailySyncPayload } from '../../types/direct-watch'
import type { MobileApp } from '../app/mobile-app'
import { captureSignIn } from '../common/sign-in'
import {
  deleteBackgroundResult,
  getBackgroundResultKey,
  isDirectWatchServiceSyncSuccessful,
  isResultOfWatch,
} from './background-result'
import {
  buildActivityPatch,
  buildDayPayload,
  buildOtherDayPayloads,
  countMissedDays,
  READ_BUT_NOT_SAVED_MESSAGE,
} from './day-payloads'
import { captureLinkedWatch, type LinkedWatch } from './linked-watch'

const SECOND = 1000
const DIRECT_WATCH_AUTO_SYNC_START_DELAY_MS = 10 * SECOND
const DIRECT_WATCH_SECOND_TICK_MS = 30 * SECOND
const DIRECT_WATCH_AUTO_SYNC_TICK_MS = 60 * SECOND
const DIRECT_WATCH_BACKGROUND_RESULT_TICK_MS = 60 * SECOND
const DIRECT_WATCH_NATIVE_SYNC_RETRY_DELAY_MS = 15 * SECOND
const FAILED_RESULT_RETRY_DELAY_MS = 3600 * SECOND
const NOT_PROCESSED_MESSAGE = 'Фоновая синхронизация часов сохранена, но не обработана.'

/** Processes the results of background reads: device reads that the phone makes without the app. */
export class WatchBackgroundActions {
  private isStarted = false
  private retryTimer: ReturnType<typeof setTimeout> | null = null
  private isEnsuringBridge = false
  /** The last result that could not be processed. The app skips it until `until`. */
  private lastFailure: { key: string; until: number; isCurrent: () => boolean } | null = null

  constructor(private readonly app: MobileApp) {}

  /**
   * Starts the timers that request background reads and process their results. The timers keep running when
   * another user signs in, so further calls do nothing.
   */
  startDirectWatchAutoSync(): void {
    if (!isDirectWatchRuntime() || this.isStarted) return
    this.isStarted = true
    const tick = () => this.tick()
    const processResult = () => this.processDirectWatchBackgroundSyncResult()
    setTimeout(tick, DIRECT_WATCH_AUTO_SYNC_START_DELAY_MS)
    setTimeout(processResult, DIRECT_WATCH_AUTO_SYNC_START_DELAY_MS + 2 * SECOND)
    setTimeout(tick, DIRECT_WATCH_SECOND_TICK_MS)
    setInterval(tick, DIRECT_WATCH_AUTO_SYNC_TICK_MS)
    setInterval(processResult, DIRECT_WATCH_BACKGROUND_RESULT_TICK_MS)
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
    const processing = this.processDirectWatchBackgroundSyncResult()
    // Doesn't report to the phone that the app is visible if the athlete has stopped the sync service,
    // because this report can start a background read.
    if (directWatch.service.isStoppedByUser) return
    notifyDirectWatchAppVisible()
      .then(async ({ lastBlockedReason }) => {
        if (lastBlockedReason !== 'interval') return
        // Waits until the stored result is processed. Before that, the watch counts as busy, and
        // `ensureDirectWatchServiceBridge` would do nothing.
        await processing
        await this.ensureDirectWatchServiceBridge()
      })
      .catch(() => {})
  }

  /**
   * Handles a request of the phone to process the result of a background read. If another operation uses the
   * watch, tries again after 15 seconds. Without consent to health data, turns off the background sync
   * instead.
   */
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
    const isProcessed = await this.processDirectWatchBackgroundSyncResult()
    const syncCoordinatorStatus = await markHandled(id, isProcessed ? 'synced' : 'service-queued')
    if (syncCoordinatorStatus && isCurrent()) app.updateDirectWatchDiagnostic({ syncCoordinatorStatus })
  }

  /**
   * Handles the request again after 15 seconds, unless another user has signed in. Ignores further requests
   * until then.
   */
  private scheduleDirectWatchNativeSyncRetry(request: DirectWatchSyncRequest): void {
    if (this.retryTimer) return
    const { isCurrent } = captureSignIn(this.app)
    this.retryTimer = setTimeout(() => {
      this.retryTimer = null
      if (isCurrent()) this.handleDirectWatchNativeSyncRequest(request)
    }, DIRECT_WATCH_NATIVE_SYNC_RETRY_DELAY_MS)
  }

  /**
   * Sends the data of the last background read to the server and deletes the stored result. Returns false if
   * there is no result, if it can't be processed, or while another operation uses the watch. Without consent
   * to health data, turns off the background sync instead.
   */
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
      return result !== null && watch.isCurrent() && (await this.processResult(watch, result))
    } finally {
      directWatch.directWatchNativeSyncInFlight = false
    }
  }

  /**
   * Sends the data of the result to the server and shows the outcome. Returns false if the result comes from
   * another watch or can't be processed. In the second case, skips this result for an hour.
   */
  private async processResult(watch: LinkedWatch, result: DirectWatchBackgroundSyncResult): Promise<boolean> {
    if (!isResultOfWatch(result, watch.deviceId) || this.hasFailedRecently(result)) return false
    try {
      await this.deliverResult(watch, result)
    } catch (error) {
      this.lastFailure = {
        key: getBackgroundResultKey(result),
        until: Date.now() + FAILED_RESULT_RETRY_DELAY_MS,
        isCurrent: watch.isCurrent,
      }
      watch.updateConfig({
        lastActivitySyncDiagnostic: getErrorMessage(error, NOT_PROCESSED_MESSAGE),
        lastActivitySyncStatus: 'error',
        lastServiceUpdatedAt: new Date().toISOString(),
      })
      return false
    }
    if (!watch.isCurrent()) return false
    if (isDirectWatchServiceSyncSuccessful(result)) watch.updateConfig(buildBackgroundSyncPatch(result))
    const serviceStatus = await getDirectWatchSyncServiceStatus().catch(() => null)
    if (watch.isCurrent()) {
      this.app.updateDirectWatchDiagnostic({ classicProbe: result, ...(serviceStatus && { serviceStatus }) })
    }
    return true
  }

  /**
   * Sends or queues the data of the result, then deletes the stored result. Throws if the data is incomplete,
   * or can be neither sent nor queued.
   */
  private async deliverResult(watch: LinkedWatch, result: DirectWatchBackgroundSyncResult): Promise<void> {
    const { app } = this
    const { deviceId, isCurrent } = watch
    if (isWeatherOnly(result)) return deleteBackgroundResult(result)
    const payload = this.buildNewestDayPayload(deviceId, result)
    watch.updateConfig({ unreadDays: countMissedDays(app, result) })
    if (!payload) {
      // Replaces an earlier error, because the watch could be read this time, although it had no new data.
      if (loadDirectWatchConfig().lastActivitySyncStatus === 'error')
        this.saveReadOutcome(watch, result, null)
      return deleteBackgroundResult(result)
    }

    const options = { probe: result, isCurrent, skipWeather: true }
    const outcome = await app.directWatch.delivery.submitDirectWatchSyncPayload(payload, options)
    if (!isCurrent()) return
    if (outcome === 'skipped') throw new Error(READ_BUT_NOT_SAVED_MESSAGE)
    this.saveReadOutcome(watch, result, payload)
  }

  private saveReadOutcome(
    watch: LinkedWatch,
    result: DirectWatchBackgroundSyncResult,
    payload: DirectWatchDailySyncPayload | null,
  ): void {
    const { state } = this.app
    const entryDate = payload?.summary.entryDate ?? getResultDate(result)
    const storedCount = countStoredDirectWatchWorkouts(state, state.session.user?.athleteId, entryDate)
    const knownWorkoutCount = payload ? storedCount : (storedCount ?? 0)
    watch.updateConfig(
      buildActivityPatch(buildDirectWatchActivitySyncDiagnostic(payload, result, null, knownWorkoutCount)),
    )
  }

  /**
   * Builds the payload for the date of the result. If the result has no new or complete data for this date,
   * builds the payload for the newest other date. This happens shortly after midnight, and after the user has
   * synced today by hand.
   */
  private buildNewestDayPayload(
    deviceId: string,
    result: DirectWatchBackgroundSyncResult,
  ): DirectWatchDailySyncPayload | null {
    const entryDate = getResultDate(result)
    const buildOther = () => buildOtherDayPayloads(this.app, entryDate, deviceId, result).next().value ?? null
    try {
      return buildDayPayload(this.app, entryDate, deviceId, result) ?? buildOther()
    } catch (error) {
      const other = buildOther()
      if (other) return other
      throw error
    }
  }

  private hasFailedRecently(result: DirectWatchBackgroundSyncResult): boolean {
    const { lastFailure } = this
    return (
      lastFailure?.key === getBackgroundResultKey(result) &&
      lastFailure.until > Date.now() &&
      lastFailure.isCurrent()
    )
  }

  /**
   * Requests a background read if the sync service is not running. The service then keeps the Bluetooth
   * connection to the watch open for a while.
   */
  private async ensureDirectWatchServiceBridge(): Promise<void> {
    const { directWatch } = this.app
    const watch = captureLinkedWatch(this.app)
    const isWanted = () => !directWatch.isBusy && !directWatch.service.isStoppedByUser && watch?.isCurrent()
    if (this.isEnsuringBridge || !this.app.consent.hasHealthDataConsent() || !isWanted()) return
    this.isEnsuringBridge = true
    try {
      const status = await getDirectWatchSyncServiceStatus().catch(() => null)
      if (!status?.running && isWanted()) await requestDirectWatchCoordinatorSync('app-visible', true)
    } catch {
      // Ignores the error, because `tick` tries again a minute later.
    } finally {
      this.isEnsuringBridge = false
    }
  }
}

/**
 * Returns the date for which the watch was read. If the result contains none, returns the date on which it
 * was stored.
 */
function getResultDate({ backgroundEntryDate, backgroundSavedAt }: DirectWatchBackgroundSyncResult): string {
  const savedAt = Date.parse(backgroundSavedAt ?? '')
  return backgroundEntryDate ?? todayValue(new Date(Number.isNaN(savedAt) ? Date.now() : savedAt))
}

function isWeatherOnly({ authKeyStatus, sentActivityFileProbe }: DirectWatchBackgroundSyncResult): boolean {
  return authKeyStatus === 'valid' && sentActivityFileProbe !== true
}

function buildBackgroundSyncPatch({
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
