import type { DirectWatchBackgroundSyncResult } from '../src/lib/direct-watch/result-records'
import type {
  DirectWatchBackgroundSyncStatus,
  DirectWatchSyncCoordinatorStatus,
  DirectWatchSyncRequest,
} from '../src/lib/direct-watch/service-records'
import type { DirectWatchWeatherPayload } from '../src/lib/direct-watch/weather-record'
import { createId } from '../src/lib/ids'
import type { Bluetooth } from './bluetooth'
import { respondAfter } from './responses'
import { syncWatch } from './watch-service'

const MINUTE_MS = 60_000

interface CoordinatorConfig {
  deviceId: string | null
  deviceName: string | null
  keyMark: string | null
  enabled: boolean
  weather: DirectWatchWeatherPayload | null
}

interface SyncOptions {
  reason: string
  force: boolean
  entryDate: string | null
}

/** Reads the watch in the background. Keeps the last result until the app has processed it. */
export class WatchCoordinator {
  /** The duration of a device read. With `Infinity` it never ends. */
  readingMs = 1000
  intervalMs = 10 * MINUTE_MS
  /** How long the Bluetooth connection stays open after a device read. */
  bridgeMs = 10 * MINUTE_MS
  result: DirectWatchBackgroundSyncResult | null = null
  bridgeUntil: string | null = null
  #config: CoordinatorConfig | null = null
  #running: { request: DirectWatchSyncRequest; config: CoordinatorConfig } | null = null
  /** The request whose result the app has not marked as handled yet. */
  #pending: DirectWatchSyncRequest | null = null
  #status: DirectWatchSyncCoordinatorStatus = { configured: false, enabled: false }
  #backgroundStatus: Partial<DirectWatchBackgroundSyncStatus> = {}
  #timer: ReturnType<typeof setInterval> | undefined

  constructor(
    private readonly bluetooth: Bluetooth,
    private readonly notifyApp: (request: DirectWatchSyncRequest) => void,
  ) {}

  get isReading(): boolean {
    return this.#running !== null
  }

  configure(config: CoordinatorConfig): void {
    if (config.deviceId !== this.#config?.deviceId) this.#backgroundStatus = {}
    this.#config = config
    // Clears the last blocked reason, because it was about the old settings.
    this.#status = { ...this.#status, lastBlockedReason: null }
    if (!config.enabled) this.#running = null
    clearInterval(this.#timer)
    if (config.enabled) this.#timer = setInterval(() => this.start('service-timer'), this.intervalMs)
  }

  /** Starts a device read. If something prevents it, the returned request contains a `blockedReason`. */
  start(
    reason = 'service-timer',
    { force = false, entryDate = null }: Partial<SyncOptions> = {},
  ): DirectWatchSyncRequest {
    const blockedReason = this.#findBlockedReason(force)
    const config = this.#config
    const request: DirectWatchSyncRequest = {
      blockedReason,
      createdAt: new Date().toISOString(),
      deviceId: config?.deviceId ?? null,
      deviceName: config?.deviceName ?? null,
      entryDate,
      force,
      id: createId('watch-sync'),
      reason,
      requested: blockedReason === null,
      source: 'coordinator',
    }
    this.#status = { ...this.#status, lastBlockedReason: blockedReason, lastReason: reason }
    if (config && blockedReason === null) {
      this.#status = { ...this.#status, lastRequestedAt: new Date().toISOString() }
      const running = { config, request }
      this.#running = running
      respondAfter(this.readingMs, () => this.#running === running && this.finish())
    }
    return request
  }

  /**
   * Ends the running device read and stores its result. Also called when the app is loaded, because a real
   * phone continues without the app.
   */
  finish(): void {
    if (!this.#running) return
    const { config, request } = this.#running
    this.#running = null
    const result = syncWatch(this.bluetooth, {
      deviceId: config.deviceId ?? '',
      entryDate: request.entryDate ?? null,
      fetchActivity: request.reason !== 'manual-weather-sync',
      keyMark: config.keyMark,
      weather: config.weather,
    })
    const savedAt = new Date().toISOString()
    const hasSucceeded = result.authKeyStatus === 'valid'
    this.bridgeUntil = hasSucceeded ? new Date(Date.now() + this.bridgeMs).toISOString() : null
    this.result = {
      ...result,
      available: true,
      backgroundDeviceId: config.deviceId,
      backgroundEntryDate: request.entryDate ?? null,
      backgroundReason: request.reason ?? null,
      backgroundSavedAt: savedAt,
      bridgeUntil: this.bridgeUntil,
      keptBluetoothBridge: hasSucceeded,
    }
    const { sentActivityFileProbe, sentWeatherCurrent, syncedAt } = result
    this.#backgroundStatus = {
      ...this.#backgroundStatus,
      deviceId: config.deviceId,
      entryDate: request.entryDate ?? null,
      reason: request.reason ?? null,
      updatedAt: savedAt,
      ...(syncedAt && { serviceUpdatedAt: syncedAt, timeUpdatedAt: syncedAt }),
      ...(sentActivityFileProbe && { dataUpdatedAt: syncedAt }),
      ...(sentWeatherCurrent && { weatherUpdatedAt: syncedAt }),
    }
    this.#status = {
      ...this.#status,
      lastCompletedAt: savedAt,
      ...(hasSucceeded && { lastSuccessfulAt: savedAt }),
    }
    // Doesn't notify the app about a read that the user has started, because the app already waits for the
    // result.
    if (request.reason?.startsWith('manual')) return
    this.#pending = request
    this.notifyApp(request)
  }

  /** Cancels the running device read and closes the Bluetooth connection. */
  stop(): void {
    this.#running = null
    this.bridgeUntil = null
  }

  markHandled(requestId: string, outcome: string): void {
    if (this.#pending?.id === requestId) this.#pending = null
    this.#status = { ...this.#status, lastHandledAt: new Date().toISOString(), lastOutcome: outcome }
  }

  get status(): DirectWatchSyncCoordinatorStatus {
    const { deviceId, deviceName, enabled = false, keyMark, weather } = this.#config ?? {}
    const isWaiting = this.#findBlockedReason(false) === 'interval'
    return {
      ...this.#status,
      configured: Boolean(deviceId && keyMark),
      currentState: this.isReading ? 'activity-reading' : this.result?.error ? 'error' : 'waiting-next-sync',
      deviceId: deviceId ?? null,
      deviceName: deviceName ?? null,
      enabled,
      hasAuthKey: Boolean(keyMark),
      hasWeatherPayload: Boolean(weather),
      intervalMs: this.intervalMs,
      nextAllowedAt: isWaiting ? new Date(this.#nextAllowedMs).toISOString() : null,
      nextAllowedReason: isWaiting ? 'interval' : null,
      pendingCreatedAt: this.#pending?.createdAt ?? null,
      pendingEntryDate: this.#pending?.entryDate ?? null,
      pendingReason: this.#pending?.reason ?? null,
      pendingRequestId: this.#pending?.id ?? null,
    }
  }

  /** The times of the last updates of this watch. They stay after the app has processed the result. */
  get background(): DirectWatchBackgroundSyncStatus {
    return { ...this.#backgroundStatus, available: this.result !== null }
  }

  get #nextAllowedMs(): number {
    return Date.parse(this.#status.lastSuccessfulAt ?? '') + this.intervalMs
  }

  #findBlockedReason(force: boolean): string | null {
    const { deviceId, keyMark, enabled } = this.#config ?? {}
    if (!deviceId || !keyMark) return 'missing-config'
    if (!enabled) return 'disabled'
    if (this.isReading) return 'sync-in-progress'
    return !force && this.#nextAllowedMs > Date.now() ? 'interval' : null
  }
}
