import type { DirectWatchDevice } from '../src/integrations/direct-watch/device-records'
import type { DirectWatchProbeResult } from '../src/integrations/direct-watch/result-records'
import type {
  DirectWatchAndroidPowerStatus,
  DirectWatchSyncServiceStatus,
} from '../src/integrations/direct-watch/service-records'
import type { DirectWatchWeatherPayload } from '../src/integrations/direct-watch/weather-record'
import { todayValue } from '../src/lib/dates'
import { markKey } from '../src/lib/direct-watch/key-mark'
import { answerAfter } from './answers'
import { Bluetooth } from './bluetooth'
import { PluginEvents } from './plugin-events'
import type { PhoneMemory } from './secure-storage'
import { WatchCoordinator } from './watch-coordinator'
import { readFiles } from './watch-reading'
import { syncWatch } from './watch-service'
import { bondWatch, inspectWatch, WatchSession } from './watch-session'
import type { WristWatch } from './wrist-watch'

interface WatchOptions {
  deviceId: string
  authKeyHex?: string | null
}

interface ReadingOptions extends WatchOptions {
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

const SLEEP = [3, 8]

/** The native link to a watch. It keeps no key, only the mark by which the watch knows its own. */
export class DirectWatch extends PluginEvents {
  /** How long the phone thinks about each answer; `Infinity` when it never gives one. */
  delayMs = 0
  /** How far the phone lets the application work in the background. */
  androidPower: DirectWatchAndroidPowerStatus = {
    androidSdk: 34,
    backgroundRestricted: false,
    powerSaveMode: false,
  }
  readonly bluetooth: Bluetooth
  readonly coordinator: WatchCoordinator
  readonly session = new WatchSession((name, event) => this.emit(name, event))

  constructor(memory: PhoneMemory) {
    super()
    this.bluetooth = new Bluetooth(memory)
    this.coordinator = new WatchCoordinator(this.bluetooth, request =>
      this.emit('directWatchSyncRequested', request),
    )
  }

  /** The athlete's own watch. */
  get watch(): WristWatch {
    const [watch] = this.bluetooth.watches
    if (!watch) throw new Error('This phone knows no watch')
    return watch
  }

  /** The page is loaded anew; the phone has gone on meanwhile. */
  resume(): void {
    this.coordinator.finish()
  }

  isAvailable() {
    return this.#answer(() => ({ available: true, bluetoothEnabled: this.bluetooth.isOn }))
  }

  requestAuthorization() {
    return this.#answer(() => {
      const { bluetooth } = this
      if (bluetooth.permission === 'not asked') bluetooth.permission = bluetooth.choice
      return { granted: bluetooth.permission === 'granted' }
    })
  }

  scanDevices() {
    return this.#answer(() => {
      const watches = this.bluetooth.watches.filter(({ reach }) => reach !== 'away').map(describeDevice)
      const earphones = { id: '5C:11:EE:70:01:02', isLikelyWatch: false, name: 'Наушники', rssi: -48 }
      return { devices: [earphones, ...watches], scannedAt: new Date().toISOString() }
    })
  }

  inspectDevice({ deviceId }: WatchOptions) {
    return this.#exchange(() => inspectWatch(this.#reach(deviceId)))
  }

  pairDevice({ deviceId }: WatchOptions) {
    return this.#exchange(() => bondWatch(this.#reach(deviceId), true))
  }

  /** The phone forgets the watch, also one that is out of reach. */
  unpairDevice({ deviceId }: WatchOptions) {
    return this.#answer(() => bondWatch(this.bluetooth.find(deviceId) ?? this.#reach(deviceId), false))
  }

  startSession({ deviceId }: WatchOptions) {
    return this.#exchange(() => this.session.start(this.#reach(deviceId)))
  }

  stopSession() {
    return this.#answer(() => this.session.stop())
  }

  getSessionStatus() {
    return this.#answer(() => this.session.status)
  }

  probeClassicSession(options: ReadingOptions) {
    return this.#exchange(() => {
      const {
        deviceId,
        authStep1,
        postAuthProbe,
        entryDate = todayValue(),
        includeHistory,
        includeSleep,
      } = options
      const greeting = this.bluetooth.knock(deviceId, authStep1 ? markOf(options) : null)
      if (!authStep1) return { ...greeting, authStage: null, sentAuthStep1: false }
      const watch = this.bluetooth.find(deviceId)
      if (!postAuthProbe || greeting.authKeyStatus !== 'valid' || !watch) return greeting
      const files = watch
        .filesBetween(entryDate, entryDate)
        .filter(({ about }) => includeSleep || !SLEEP.includes(about.subtype ?? 0))
      // A whole month takes half an hour to fetch: of the other days the watch only names its files.
      return { ...greeting, ...readFiles(watch, files, includeHistory ? watch.files : files) }
    })
  }

  ackActivityFiles(options: WatchOptions & { fileIds: string[] }) {
    return this.#exchange((): DirectWatchProbeResult => {
      const greeting = this.bluetooth.knock(options.deviceId, markOf(options))
      const watch = this.bluetooth.find(options.deviceId)
      if (greeting.authKeyStatus !== 'valid' || !watch) return greeting
      const { confirmation } = watch
      const half = options.fileIds.filter((_, index) => index % 2 === 0)
      const asked = confirmation === 'of half' ? half : options.fileIds
      const confirmed = confirmation === 'none' ? [] : watch.forget(asked)
      if (confirmation === 'not heard') throw new Error('Связь с часами прервалась.')
      return {
        ...greeting,
        activityFileAckCount: confirmed.length,
        activityFileAckIds: confirmed,
        sentActivityFileAck: true,
      }
    })
  }

  syncService(options: ServiceOptions) {
    return this.#exchange(() =>
      syncWatch(this.bluetooth, {
        deviceId: options.deviceId,
        entryDate: options.entryDate ?? null,
        fetchActivity: options.fetchActivity ?? false,
        keyMark: markOf(options),
        weather: options.weather ?? null,
      }),
    )
  }

  getBackgroundSyncResult() {
    return this.#answer(() => this.coordinator.result ?? { available: false })
  }

  clearBackgroundSyncResult() {
    return this.#answer(() => {
      this.coordinator.result = null
      return this.coordinator.background
    })
  }

  getSyncServiceStatus() {
    return this.#answer(() => this.#describeService())
  }

  stopSyncService() {
    return this.#answer(() => {
      this.coordinator.stop()
      return this.#describeService()
    })
  }

  configureSyncCoordinator({
    deviceId,
    deviceName,
    enabled,
    weather = null,
    authKeyHex,
  }: CoordinatorOptions) {
    return this.#answer(() => {
      this.coordinator.configure({ deviceId, deviceName, enabled, keyMark: markOf({ authKeyHex }), weather })
      return this.coordinator.status
    })
  }

  getSyncCoordinatorStatus() {
    return this.#answer(() => this.coordinator.status)
  }

  notifyAppVisible() {
    return this.#answer(() => {
      this.coordinator.start('app-visible')
      return this.coordinator.status
    })
  }

  requestCoordinatorSync(wish: { reason: string; force: boolean; entryDate?: string }) {
    return this.#answer(() => this.coordinator.start(wish.reason, wish))
  }

  markSyncRequestHandled({ requestId, outcome }: { requestId: string; outcome: string }) {
    return this.#answer(() => {
      this.coordinator.markHandled(requestId, outcome)
      return this.coordinator.status
    })
  }

  #describeService(): DirectWatchSyncServiceStatus {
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

  #reach(deviceId: string): WristWatch {
    const { error } = this.bluetooth.knock(deviceId, null)
    const watch = this.bluetooth.find(deviceId)
    if (!watch || error) throw new Error(error ?? 'Таких часов рядом нет.')
    return watch
  }

  #answer<Answer>(give: () => Answer): Promise<Answer> {
    return answerAfter(this.delayMs, give)
  }

  /** A watch talks to one at a time. */
  async #exchange<Answer>(talk: () => Answer): Promise<Answer> {
    if (this.coordinator.isReading) throw new Error('Часы заняты: текущий Bluetooth-обмен ещё не закончен.')
    return this.#answer(talk)
  }
}

function markOf({ authKeyHex }: { authKeyHex?: string | null }): string | null {
  return authKeyHex ? markKey(authKeyHex) : null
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
