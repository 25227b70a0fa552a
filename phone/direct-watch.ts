/*
 * Answers the app's calls to the watch plugin and sends it events. Calls that need the watch's
 * single connection are refused while the coordinator reads in the background; the others only
 * wait for the configured delay. Most work is delegated: `Bluetooth` decides whether a connection
 * and a key are accepted, `WatchSession` holds the live session and `WatchCoordinator` the
 * background reads and their result. Keys are hashed before they reach any of these.
 */
import { todayValue } from '../src/lib/dates'
import type { DirectWatchDevice } from '../src/lib/direct-watch/device-records'
import { hashWatchKey } from '../src/lib/direct-watch/key-hash'
import type { DirectWatchProbeResult } from '../src/lib/direct-watch/result-records'
import type {
  DirectWatchAndroidPowerStatus,
  DirectWatchSyncServiceStatus,
} from '../src/lib/direct-watch/service-records'
import type { DirectWatchWeatherPayload } from '../src/lib/direct-watch/weather-record'
import { Bluetooth } from './bluetooth'
import { buildFileProbe } from './device-read'
import { PluginEvents } from './plugin-events'
import { respondAfter } from './responses'
import type { PhoneMemory } from './secure-storage'
import { WatchCoordinator } from './watch-coordinator'
import { syncWatch } from './watch-service'
import { inspectWatch, setWatchBonded, WatchSession } from './watch-session'
import type { WristWatch } from './wrist-watch'

interface WatchOptions {
  deviceId: string
  authKeyHex?: string | null
}

/**
 * Without `authStep1` the probe only connects, and without `postAuthProbe` it stops after checking
 * the key. A missing `entryDate` means today.
 */
interface ProbeOptions extends WatchOptions {
  authStep1: boolean
  postAuthProbe: boolean
  entryDate?: string
  includeHistory: boolean
  includeSleep: boolean
}

interface ServiceOptions extends WatchOptions {
  entryDate?: string
  fetchActivity?: boolean
  weather?: DirectWatchWeatherPayload
}

interface CoordinatorOptions {
  authKeyHex: string | null
  deviceId: string | null
  deviceName: string | null
  enabled: boolean
  weather?: DirectWatchWeatherPayload | null
}

/**
 * A probe leaves out files with these subtypes unless `includeSleep` is set.
 */
const SLEEP_SUBTYPES = [3, 8]

/**
 * The simulated plugin `DirectWatch`, which connects to a watch. Stores only a short hash of the watch's key.
 */
export class DirectWatch extends PluginEvents {
  /** The delay of each response. With `Infinity` the plugin never responds. */
  delayMs = 0
  /** The Android settings that can prevent background reads. */
  androidPower: DirectWatchAndroidPowerStatus = {
    androidSdk: 34,
    backgroundRestricted: false,
    powerSaveMode: false,
  }
  readonly bluetooth: Bluetooth
  readonly coordinator: WatchCoordinator
  /**
   * The arrow function looks up `emit` only when an event occurs, and it keeps `this` bound to the
   * plugin.
   */
  readonly session = new WatchSession((name, event) => this.emit(name, event))

  constructor(memory: PhoneMemory) {
    super()
    this.bluetooth = new Bluetooth(memory)
    // Needs `bluetooth`, so it has to be created after it. That is why neither is set in a field
    // initializer, which would run before the constructor has stored `memory` in a `Bluetooth`.
    this.coordinator = new WatchCoordinator(this.bluetooth, request =>
      this.emit('directWatchSyncRequested', request),
    )
  }

  /** The first watch, which belongs to the athlete. */
  get watch(): WristWatch {
    const [watch] = this.bluetooth.watches
    // `Bluetooth` adds a watch in its constructor, so this happens only if the list has been
    // emptied.
    if (!watch) throw new Error('This phone knows no watch')
    return watch
  }

  /** Called when the app is loaded. Finishes a background read that started before. */
  resume(): void {
    this.coordinator.finish()
  }

  isAvailable() {
    return this.#respond(() => ({ available: true, bluetoothEnabled: this.bluetooth.isOn }))
  }

  requestAuthorization() {
    return this.#respond(() => {
      const { bluetooth } = this
      // Only the first request applies the user's `choice`. After that the stored permission
      // counts, so a later change of `choice` has no effect until the permission is "not asked"
      // again.
      if (bluetooth.permission === 'not asked') bluetooth.permission = bluetooth.choice
      return { granted: bluetooth.permission === 'granted' }
    })
  }

  scanDevices() {
    return this.#respond(() => {
      // A watch that another app has taken still appears in the scan, although connecting to it
      // fails. Earphones come first, so the app can't simply pick the first device.
      const watches = this.bluetooth.watches.filter(({ reach }) => reach !== 'away').map(describeDevice)
      const earphones = { id: '5C:11:EE:70:01:02', isLikelyWatch: false, name: 'Наушники', rssi: -48 }
      return { devices: [earphones, ...watches], scannedAt: new Date().toISOString() }
    })
  }

  inspectDevice({ deviceId }: WatchOptions) {
    return this.#useWatch(() => inspectWatch(this.#requireWatch(deviceId)))
  }

  pairDevice({ deviceId }: WatchOptions) {
    return this.#useWatch(() => setWatchBonded(this.#requireWatch(deviceId), true))
  }

  /** Also works for a watch that is not nearby. */
  unpairDevice({ deviceId }: WatchOptions) {
    // Looks the watch up without connecting, so distance doesn't matter. `#requireWatch` runs only
    // for an unknown id, and then it throws the reason.
    return this.#respond(() =>
      setWatchBonded(this.bluetooth.find(deviceId) ?? this.#requireWatch(deviceId), false),
    )
  }

  startSession({ deviceId }: WatchOptions) {
    return this.#useWatch(() => this.session.start(this.#requireWatch(deviceId)))
  }

  /**
   * Uses `#respond`, like the status below, so a session can be stopped and queried even while the
   * coordinator is reading.
   */
  stopSession() {
    return this.#respond(() => this.session.stop())
  }

  getSessionStatus() {
    return this.#respond(() => this.session.status)
  }

  probeClassicSession(options: ProbeOptions) {
    return this.#useWatch(() => {
      const {
        deviceId,
        authStep1,
        postAuthProbe,
        entryDate = todayValue(),
        includeHistory,
        includeSleep,
      } = options
      // A null key mark opens the connection without authentication. This happens without
      // `authStep1`, and also with it if the app passes no key; in that case the result has no
      // `authKeyStatus` and the probe ends below.
      const connection = this.bluetooth.connect(deviceId, authStep1 ? getKeyMark(options) : null)
      // `connect` reports the first authentication step as sent for every open connection, so
      // these fields have to be overridden here.
      if (!authStep1) return { ...connection, authStage: null, sentAuthStep1: false }
      const watch = this.bluetooth.find(deviceId)
      if (!postAuthProbe || connection.authKeyStatus !== 'valid' || !watch) return connection
      // The same date at both ends selects one day. A file without a subtype counts as 0 and is
      // kept.
      const files = watch
        .filesBetween(entryDate, entryDate)
        .filter(({ about }) => includeSleep || !SLEEP_SUBTYPES.includes(about.subtype ?? 0))
      // Lists the files of all days but downloads only those of one day. A whole month would take half an
      // hour.
      return { ...connection, ...buildFileProbe(watch, files, includeHistory ? watch.files : files) }
    })
  }

  /**
   * Tells the watch which files the app has saved, so that it can forget them. `confirmation` of
   * the watch decides what it does with that message and what the app hears about it.
   */
  ackActivityFiles(options: WatchOptions & { fileIds: string[] }) {
    return this.#useWatch((): DirectWatchProbeResult => {
      const connection = this.bluetooth.connect(options.deviceId, getKeyMark(options))
      const watch = this.bluetooth.find(options.deviceId)
      if (connection.authKeyStatus !== 'valid' || !watch) return connection
      const { confirmation } = watch
      // Takes every second id starting with the first: of three ids, the first and the third.
      const half = options.fileIds.filter((_, index) => index % 2 === 0)
      const acknowledgedIds = confirmation === 'of half' ? half : options.fileIds
      // With "none" the watch forgets nothing and the app gets an empty list.
      const confirmed = confirmation === 'none' ? [] : watch.forget(acknowledgedIds)
      // Has to come after `forget`: with "not heard" the watch has already dropped the files, but
      // the app sees only a lost connection.
      if (confirmation === 'not heard') throw new Error('Связь с часами прервалась.')
      return {
        ...connection,
        activityFileAckCount: confirmed.length,
        activityFileAckIds: confirmed,
        sentActivityFileAck: true,
      }
    })
  }

  syncService(options: ServiceOptions) {
    return this.#useWatch(() =>
      syncWatch(this.bluetooth, {
        deviceId: options.deviceId,
        entryDate: options.entryDate ?? null,
        fetchActivity: options.fetchActivity ?? false,
        keyMark: getKeyMark(options),
        weather: options.weather ?? null,
      }),
    )
  }

  /**
   * Reading doesn't remove the result, so the app gets the same one again until it calls
   * `clearBackgroundSyncResult` or the coordinator changes it.
   */
  getBackgroundSyncResult() {
    return this.#respond(() => this.coordinator.result ?? { available: false })
  }

  clearBackgroundSyncResult() {
    return this.#respond(() => {
      this.coordinator.result = null
      return this.coordinator.background
    })
  }

  getSyncServiceStatus() {
    return this.#respond(() => this.#getServiceStatus())
  }

  stopSyncService() {
    return this.#respond(() => {
      this.coordinator.stop()
      return this.#getServiceStatus()
    })
  }

  /**
   * Passes the hash of the key on, not the key. A missing key becomes null, and so does missing
   * weather.
   */
  configureSyncCoordinator({
    deviceId,
    deviceName,
    enabled,
    weather = null,
    authKeyHex,
  }: CoordinatorOptions) {
    return this.#respond(() => {
      this.coordinator.configure({
        deviceId,
        deviceName,
        enabled,
        keyMark: getKeyMark({ authKeyHex }),
        weather,
      })
      return this.coordinator.status
    })
  }

  getSyncCoordinatorStatus() {
    return this.#respond(() => this.coordinator.status)
  }

  /**
   * Drops what `start` returns and answers with the coordinator's status, unlike
   * `requestCoordinatorSync`, which returns the outcome of `start` itself.
   */
  notifyAppVisible() {
    return this.#respond(() => {
      this.coordinator.start('app-visible')
      return this.coordinator.status
    })
  }

  requestCoordinatorSync(wish: { reason: string; force: boolean; entryDate?: string }) {
    return this.#respond(() => this.coordinator.start(wish.reason, wish))
  }

  markSyncRequestHandled({ requestId, outcome }: { requestId: string; outcome: string }) {
    return this.#respond(() => {
      this.coordinator.markHandled(requestId, outcome)
      return this.coordinator.status
    })
  }

  /**
   * Calculates `running` anew on each call: it is true only while `bridgeUntil` lies in the
   * future. Without `bridgeUntil` the parsed time is NaN, and a comparison with NaN is false.
   */
  #getServiceStatus(): DirectWatchSyncServiceStatus {
    const { background, bridgeUntil, status } = this.coordinator
    return {
      androidPower: this.androidPower,
      backgroundSync: background,
      bridgeUntil,
      deviceId: status.deviceId ?? null,
      deviceName: status.deviceName ?? null,
      running: Date.parse(bridgeUntil ?? '') > Date.now(),
      updatedAt: new Date().toISOString(),
    }
  }

  /**
   * Tries a connection without a key and throws its error, so the caller gets the first reason
   * that applies: Bluetooth off, no permission, out of reach or taken. `connect` already reports
   * an unknown id, so the check for `watch` mainly satisfies the type.
   */
  #requireWatch(deviceId: string): WristWatch {
    const { error } = this.bluetooth.connect(deviceId, null)
    const watch = this.bluetooth.find(deviceId)
    if (!watch || error) throw new Error(error ?? 'Таких часов рядом нет.')
    return watch
  }

  /**
   * Reads `delayMs` at the time of the call, so a change affects only later calls.
   */
  #respond<Answer>(getResponse: () => Answer): Promise<Answer> {
    return respondAfter(this.delayMs, getResponse)
  }

  /**
   * Like `#respond`, but throws while the coordinator is reading the watch, because the watch accepts only
   * one connection.
   */
  async #useWatch<Answer>(getResponse: () => Answer): Promise<Answer> {
    // Checked before the delay, so the refusal comes at once even if `delayMs` is `Infinity`. It
    // isn't checked again when the delay is over.
    if (this.coordinator.isReading) throw new Error('Часы заняты: текущий Bluetooth-обмен ещё не закончен.')
    return this.#respond(getResponse)
  }
}

/**
 * Null means that there is no key, and `connect` then skips authentication instead of rejecting
 * the key.
 */
function getKeyMark({ authKeyHex }: { authKeyHex?: string | null }): string | null {
  return authKeyHex ? hashWatchKey(authKeyHex) : null
}

function describeDevice({ id, isBonded, name }: WristWatch): Partial<DirectWatchDevice> {
  return {
    bondState: isBonded ? 'bonded' : 'not-bonded',
    deviceType: 'dual',
    id,
    isConnectable: true,
    isLikelyWatch: true,
    name,
    rssi: -61,
  }
}
