import type { DirectWatchProbeResult } from '../src/integrations/direct-watch/result-records'
import type { PhoneMemory } from './secure-storage'
import { WristWatch } from './wrist-watch'

const PERMISSION = 'simulated-phone.bluetooth-permission'

/** The phone's Bluetooth, and the watches around it. */
export class Bluetooth {
  isOn = true
  /** What the user chooses when the phone asks for the permission. */
  choice: 'granted' | 'refused' = 'granted'
  /** The first is the athlete's own. */
  readonly watches: WristWatch[] = []

  constructor(private readonly memory: PhoneMemory) {
    this.addWatch()
  }

  /** As the phone's settings have it. */
  get permission(): 'not asked' | 'granted' | 'refused' {
    const stored = this.memory.getItem(PERMISSION)
    return stored === 'granted' || stored === 'refused' ? stored : 'not asked'
  }

  set permission(permission: 'not asked' | 'granted' | 'refused') {
    this.memory.setItem(PERMISSION, permission)
  }

  /** Another watch on the same wrist, with files of its own. */
  addWatch(wornDays = 30): WristWatch {
    const number = String(this.watches.length + 1).padStart(2, '0')
    const watch = new WristWatch(this.memory, `D4:22:CD:00:5E:${number}`, `Watch ${number}`, wornDays)
    this.watches.push(watch)
    return watch
  }

  find(deviceId: string): WristWatch | null {
    return this.watches.find(({ id }) => id.toLowerCase() === deviceId.toLowerCase()) ?? null
  }

  /** Opens the channel to a watch and shows it a key; only with `authKeyStatus` "valid" will it talk. */
  knock(deviceId: string, keyMark: string | null): DirectWatchProbeResult {
    const watch = this.find(deviceId)
    const greeting = { deviceId, deviceName: watch?.name ?? null, probedAt: new Date().toISOString() }
    const obstacle = this.#findObstacle(watch)
    if (obstacle) return { ...greeting, authKeyStatus: 'no-watch-nonce', connected: false, error: obstacle }

    const opened = {
      ...greeting,
      authStage: 'watch-nonce',
      connected: true,
      detectedProtocol: 'spp-v2',
      sentAuthStep1: true,
    }
    if (keyMark === null) return opened
    if (watch?.knows(keyMark)) {
      return { ...opened, authKeyStatus: 'valid', authStage: 'authenticated', sentAuthStep2: true }
    }
    const authKeyError = 'Ключ не от этих часов (auth).'
    return { ...opened, authKeyError, authKeyStatus: 'invalid', sentAuthStep2: true }
  }

  #findObstacle(watch: WristWatch | null): string | null {
    if (!this.isOn) return 'Bluetooth на телефоне выключен.'
    if (this.permission !== 'granted') return 'Нет разрешения на подключение к Bluetooth-устройствам.'
    if (!watch || watch.reach === 'away') return 'Часы вне зоны Bluetooth. Поднесите их к телефону.'
    return watch.reach === 'taken' ? 'SPP-канал занят другим приложением.' : null
  }
}
