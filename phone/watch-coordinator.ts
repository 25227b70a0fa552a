import type { DirectWatchBackgroundSyncResult } from '../src/integrations/direct-watch/result-records'
import type {
  DirectWatchBackgroundSyncStatus,
  DirectWatchSyncCoordinatorStatus,
  DirectWatchSyncRequest,
} from '../src/integrations/direct-watch/service-records'
import type { DirectWatchWeatherPayload } from '../src/integrations/direct-watch/weather-record'
import { createId } from '../src/lib/ids'
import { answerAfter } from './answers'
import type { Bluetooth } from './bluetooth'
import { syncWatch } from './watch-service'

const MINUTE_MS = 60_000

interface CoordinatorConfig {
  deviceId: string | null
  deviceName: string | null
  keyMark: string | null
  enabled: boolean
  weather: DirectWatchWeatherPayload | null
}

interface Wish {
  reason: string
  force: boolean
  entryDate: string | null
}

/** Reads the watch while nobody looks, and keeps what it has read last until the application takes it over. */
export class WatchCoordinator {
  /** How long it is busy with the watch; `Infinity` when it never ends. */
  readingMs = 1000
  intervalMs = 10 * MINUTE_MS
  /** How long the service holds the link to the watch after a reading. */
  bridgeMs = 10 * MINUTE_MS
  result: DirectWatchBackgroundSyncResult | null = null
  bridgeUntil: string | null = null
  #config: CoordinatorConfig | null = null
  #underWay: { request: DirectWatchSyncRequest; config: CoordinatorConfig } | null = null
  /** Waits for the application to say that it has taken over the result. */
  #pending: DirectWatchSyncRequest | null = null
  #notes: DirectWatchSyncCoordinatorStatus = { configured: false, enabled: false }
  #books: Partial<DirectWatchBackgroundSyncStatus> = {}
  #clock: ReturnType<typeof setInterval> | undefined

  constructor(
    private readonly bluetooth: Bluetooth,
    private readonly raise: (request: DirectWatchSyncRequest) => void,
  ) {}

  get isReading(): boolean {
    return this.#underWay !== null
  }

  configure(config: CoordinatorConfig): void {
    if (config.deviceId !== this.#config?.deviceId) this.#books = {}
    this.#config = config
    // What held it back before says nothing about the new settings.
    this.#notes = { ...this.#notes, lastBlockedReason: null }
    if (!config.enabled) this.#underWay = null
    clearInterval(this.#clock)
    if (config.enabled) this.#clock = setInterval(() => this.start('service-timer'), this.intervalMs)
  }

  /** Begins to read the watch, by itself or because the application asks for it. */
  start(
    reason = 'service-timer',
    { force = false, entryDate = null }: Partial<Wish> = {},
  ): DirectWatchSyncRequest {
    const blockedReason = this.#findObstacle(force)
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
    this.#notes = { ...this.#notes, lastBlockedReason: blockedReason, lastReason: reason }
    if (config && blockedReason === null) {
      this.#notes = { ...this.#notes, lastRequestedAt: new Date().toISOString() }
      const underWay = { config, request }
      this.#underWay = underWay
      answerAfter(this.readingMs, () => this.#underWay === underWay && this.finish())
    }
    return request
  }

  /** Also called when the page is opened anew: the phone has gone on without it. */
  finish(): void {
    if (!this.#underWay) return
    const { config, request } = this.#underWay
    this.#underWay = null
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
    this.#books = {
      ...this.#books,
      deviceId: config.deviceId,
      entryDate: request.entryDate ?? null,
      reason: request.reason ?? null,
      updatedAt: savedAt,
      ...(syncedAt && { serviceUpdatedAt: syncedAt, timeUpdatedAt: syncedAt }),
      ...(sentActivityFileProbe && { dataUpdatedAt: syncedAt }),
      ...(sentWeatherCurrent && { weatherUpdatedAt: syncedAt }),
    }
    this.#notes = {
      ...this.#notes,
      lastCompletedAt: savedAt,
      ...(hasSucceeded && { lastSuccessfulAt: savedAt }),
    }
    // Whoever asks by hand waits for the result anyway.
    if (request.reason?.startsWith('manual')) return
    this.#pending = request
    this.raise(request)
  }

  /** Ends what is under way, and lets the watch go. */
  stop(): void {
    this.#underWay = null
    this.bridgeUntil = null
  }

  markHandled(requestId: string, outcome: string): void {
    if (this.#pending?.id === requestId) this.#pending = null
    this.#notes = { ...this.#notes, lastHandledAt: new Date().toISOString(), lastOutcome: outcome }
  }

  get status(): DirectWatchSyncCoordinatorStatus {
    const { deviceId, deviceName, enabled = false, keyMark, weather } = this.#config ?? {}
    const isWaiting = this.#findObstacle(false) === 'interval'
    return {
      ...this.#notes,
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

  /** What it has done for this watch so far, whether or not somebody has taken over the last result. */
  get background(): DirectWatchBackgroundSyncStatus {
    return { ...this.#books, available: this.result !== null }
  }

  get #nextAllowedMs(): number {
    return Date.parse(this.#notes.lastSuccessfulAt ?? '') + this.intervalMs
  }

  #findObstacle(force: boolean): string | null {
    const { deviceId, keyMark, enabled } = this.#config ?? {}
    if (!deviceId || !keyMark) return 'missing-config'
    if (!enabled) return 'disabled'
    if (this.isReading) return 'sync-in-progress'
    return !force && this.#nextAllowedMs > Date.now() ? 'interval' : null
  }
}
