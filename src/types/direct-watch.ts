import type { DeviceHealthPayload, DeviceWorkoutsPayload } from './device-health'

/** One raw notification of the watch. */
export interface DirectWatchSessionPacket {
  byteLength?: number | null
  characteristicUuid?: string | null
  deviceId?: string | null
  deviceName?: string | null
  name?: string | null
  /** Running number of the packet in its session. */
  packetIndex?: number | null
  rawHex?: string | null
  receivedAt?: string | null
  serviceUuid?: string | null
}

export interface DirectWatchSessionStatus {
  connected?: boolean
  deviceId?: string | null
  deviceName?: string | null
  lastPacket?: DirectWatchSessionPacket | null
  packetCount?: number
  packets: DirectWatchSessionPacket[]
  serviceCount?: number
  startedAt?: string | null
  subscribed: Record<string, unknown>[]
  subscribedCount?: number
  updatedAt?: string | null
}

/** What is known of the link to the watch in this run; never stored. */
export interface DirectWatchDiagnosticState {
  classicProbe: Record<string, unknown> | null
  devices: { id: string }[]
  inspectedDeviceId: string | null
  inspection: Record<string, unknown> | null
  /** The newest 8, newest first. */
  packets: DirectWatchSessionPacket[]
  scannedAt: string | null
  session: DirectWatchSessionStatus | null
  syncCoordinatorStatus: Record<string, unknown> | null
  serviceStatus: Record<string, unknown> | null
}

/** One day read from the watch. */
export interface DirectWatchDailySyncPayload {
  summary: DeviceHealthPayload
  workouts: DeviceWorkoutsPayload
  /** Where the phone keeps the files of the reading until the server has them. */
  rawCacheId: string | null
}

export interface DirectWatchDayReadResult {
  payload: DirectWatchDailySyncPayload | null
  payloadError: Error | null
  /** The watch is being read already. */
  serviceBusy: boolean
  serviceOk: boolean
  serviceResult: Record<string, unknown> | null
}
