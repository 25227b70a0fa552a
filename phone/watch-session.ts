/*
 * Plays the Bluetooth side of a watch: what an inspection finds, how pairing changes the bond, and
 * a live heart rate session. The session holds the connected watch and the packets received since
 * its start. A measurement is stored and emitted as an event only between start and stop, and the
 * status is computed from these fields whenever it is read.
 */
import type {
  DirectWatchInspection,
  DirectWatchPairing,
  DirectWatchSessionPacket,
  DirectWatchSessionStatus,
} from '../src/lib/direct-watch/device-records'
import type { WristWatch } from './wrist-watch'

/** Services and characteristics with the ids of the Bluetooth standard. */
const HEART_RATE_SERVICE = '0000180d-0000-1000-8000-00805f9b34fb'
const BATTERY_SERVICE = '0000180f-0000-1000-8000-00805f9b34fb'
const HEART_RATE_CHARACTERISTIC = {
  name: 'Heart Rate Measurement',
  properties: ['notify'],
  uuid: '00002a37-0000-1000-8000-00805f9b34fb',
}
const BATTERY_LEVEL_CHARACTERISTIC = {
  name: 'Battery Level',
  properties: ['read'],
  uuid: '00002a19-0000-1000-8000-00805f9b34fb',
}

export function inspectWatch(watch: WristWatch): DirectWatchInspection {
  // The same services and reading are reported for any watch; only bond, id and name differ. The
  // raw value 4c is hexadecimal for 76.
  return {
    bondState: watch.isBonded ? 'bonded' : 'not-bonded',
    canReadBatteryLevel: true,
    canReadDeviceInfo: false,
    canSubscribeHeartRate: true,
    deviceId: watch.id,
    deviceName: watch.name,
    hasBatteryService: true,
    hasHeartRateService: true,
    inspectedAt: new Date().toISOString(),
    proprietaryServiceCount: 1,
    serviceCount: 3,
    services: [
      { characteristics: [HEART_RATE_CHARACTERISTIC], name: 'Heart Rate', uuid: HEART_RATE_SERVICE },
      { characteristics: [BATTERY_LEVEL_CHARACTERISTIC], name: 'Battery', uuid: BATTERY_SERVICE },
      { characteristics: [], name: 'Unknown', uuid: '0000fe95-0000-1000-8000-00805f9b34fb' },
    ],
    standardReadings: [
      { ...BATTERY_LEVEL_CHARACTERISTIC, kind: 'battery', numericValue: 76, rawHex: '4c', status: 'read' },
    ],
  }
}

export function setWatchBonded(watch: WristWatch, isBonded: boolean): DirectWatchPairing {
  // Read before the bond is overwritten, because only the old value tells "unpaired" from
  // "already-unpaired". Pairing a bonded watch again still reports "paired".
  const wasBonded = watch.isBonded
  watch.isBonded = isBonded
  return {
    bondState: isBonded ? 'bonded' : 'not-bonded',
    deviceId: watch.id,
    deviceName: watch.name,
    pairingStarted: isBonded,
    status: isBonded ? 'paired' : wasBonded ? 'unpaired' : 'already-unpaired',
  }
}

/** A Bluetooth connection that stays open and receives the heart rate from the watch. */
export class WatchSession {
  #watch: WristWatch | null = null
  #packets: DirectWatchSessionPacket[] = []
  #startedAt: string | null = null

  constructor(private readonly emit: (name: string, event: object) => void) {}

  get status(): DirectWatchSessionStatus {
    const watch = this.#watch
    // `packets` is the session's own array, not a copy, so a status returned earlier also shows
    // packets that arrive later.
    return {
      connected: watch !== null,
      deviceId: watch?.id ?? null,
      deviceName: watch?.name ?? null,
      lastPacket: this.#packets.at(-1) ?? null,
      packetCount: this.#packets.length,
      packets: this.#packets,
      serviceCount: watch ? 3 : 0,
      startedAt: this.#startedAt,
      subscribed: watch
        ? [{ ...HEART_RATE_CHARACTERISTIC, serviceUuid: HEART_RATE_SERVICE, status: 'subscribed' }]
        : [],
      subscribedCount: watch ? 1 : 0,
      updatedAt: new Date().toISOString(),
    }
  }

  start(watch: WristWatch): DirectWatchSessionStatus {
    this.#watch = watch
    // A new array instead of emptying the old one, so statuses from the previous session keep
    // their packets.
    this.#packets = []
    this.#startedAt = new Date().toISOString()
    // Needs the watch to be set, otherwise the first packet would be dropped. The returned status
    // therefore already counts one packet.
    this.notify(64)
    return this.status
  }

  stop(): DirectWatchSessionStatus {
    // Packets and start time stay, so the status after the stop still shows what was received.
    this.#watch = null
    this.emit('directWatchSession', this.status)
    return this.status
  }

  /** Simulates a heart rate measurement of the watch. */
  notify(pulse: number): void {
    if (!this.#watch) return
    // The first byte, 00, is the flags byte of the Bluetooth standard and announces a pulse of one
    // byte: 64 becomes 0040. The pulse must be a whole number from 0 to 255 to fit the two bytes.
    const packet: DirectWatchSessionPacket = {
      byteLength: 2,
      characteristicUuid: HEART_RATE_CHARACTERISTIC.uuid,
      deviceId: this.#watch.id,
      deviceName: this.#watch.name,
      name: HEART_RATE_CHARACTERISTIC.name,
      packetIndex: this.#packets.length + 1,
      rawHex: `00${pulse.toString(16).padStart(2, '0')}`,
      receivedAt: new Date().toISOString(),
      serviceUuid: HEART_RATE_SERVICE,
    }
    // Stored before the event, so a listener that reads the status finds this packet as the last
    // one.
    this.#packets.push(packet)
    this.emit('directWatchPacket', packet)
  }
}
