import type { DirectWatchProbeResult } from '../src/lib/direct-watch/result-records'
import type { PhoneMemory } from './secure-storage'
import { WristWatch } from './wrist-watch'

const PERMISSION_KEY = 'simulated-phone.bluetooth-permission'

/** The Bluetooth of the phone and the watches nearby. */
export class Bluetooth {
  isOn = true
  /** The user's answer to the permission request. */
  choice: 'granted' | 'refused' = 'granted'
  /** The first watch belongs to the athlete. */
  readonly watches: WristWatch[] = []

  constructor(private readonly memory: PhoneMemory) {
    this.addWatch()
  }

  /** The permission in the phone's settings. */
  get permission(): 'not asked' | 'granted' | 'refused' {
    const stored = this.memory.getItem(PERMISSION_KEY)
    return stored === 'granted' || stored === 'refused' ? stored : 'not asked'
  }

  set permission(permission: 'not asked' | 'granted' | 'refused') {
    this.memory.setItem(PERMISSION_KEY, permission)
  }

  /** Adds another watch of the same athlete, with its own files. */
  addWatch(wornDays = 30): WristWatch {
    const number = String(this.watches.length + 1).padStart(2, '0')
    const watch = new WristWatch(this.memory, `D4:22:CD:00:5E:${number}`, `Watch ${number}`, wornDays)
    this.watches.push(watch)
    return watch
  }

  find(deviceId: string): WristWatch | null {
    return this.watches.find(({ id }) => id.toLowerCase() === deviceId.toLowerCase()) ?? null
  }

  /**
   * Connects to a watch. With `keyMark`, the hash of a key, also authenticates: the watch only sends data if
   * `authKeyStatus` is "valid".
   */
  connect(deviceId: string, keyMark: string | null): DirectWatchProbeResult {
    const watch = this.find(deviceId)
    const connection = { deviceId, deviceName: watch?.name ?? null, probedAt: new Date().toISOString() }
    const error = this.#findConnectionError(watch)
    if (error) return { ...connection, authKeyStatus: 'no-watch-nonce', connected: false, error }

    const openConnection = {
      ...connection,
      authStage: 'watch-nonce',
      connected: true,
      detectedProtocol: 'spp-v2',
      sentAuthStep1: true,
    }
    if (keyMark === null) return openConnection
    if (watch?.hasKey(keyMark)) {
      return { ...openConnection, authKeyStatus: 'valid', authStage: 'authenticated', sentAuthStep2: true }
    }
    const authKeyError = 'Ключ не от этих часов (auth).'
    return { ...openConnection, authKeyError, authKeyStatus: 'invalid', sentAuthStep2: true }
  }

  #findConnectionError(watch: WristWatch | null): string | null {
    if (!this.isOn) return 'Bluetooth на телефоне выключен.'
    if (this.permission !== 'granted') return 'Нет разрешения на подключение к Bluetooth-устройствам.'
    if (!watch || watch.reach === 'away') return 'Часы вне зоны Bluetooth. Поднесите их к телефону.'
    return watch.reach === 'taken' ? 'SPP-канал занят другим приложением.' : null
  }
}
