import type {
  DirectWatchDevice,
  DirectWatchInspection,
  DirectWatchSessionPacket,
  DirectWatchSessionStatus,
} from '../lib/direct-watch/device-records'
import type {
  DirectWatchBackgroundSyncResult,
  DirectWatchProbeResult,
  DirectWatchServiceSyncResult,
} from '../lib/direct-watch/result-records'
import type {
  DirectWatchSyncCoordinatorStatus,
  DirectWatchSyncServiceStatus,
} from '../lib/direct-watch/service-records'
import type { DeviceHealthPayload, DeviceWorkoutsPayload } from './device-health'

/** What the app has learned about the connection to the watch since it was started. Never stored. */
export interface DirectWatchDiagnosticState {
  classicProbe: DirectWatchProbeResult | DirectWatchServiceSyncResult | DirectWatchBackgroundSyncResult | null
  devices: DirectWatchDevice[]
  inspectedDeviceId: string | null
  inspection: DirectWatchInspection | null
  /** The newest 8 packets, newest first. */
  packets: DirectWatchSessionPacket[]
  scannedAt: string | null
  session: DirectWatchSessionStatus | null
  syncCoordinatorStatus: DirectWatchSyncCoordinatorStatus | null
  /** Null until the status of the service has been requested. */
  serviceStatus: DirectWatchSyncServiceStatus | null
}

/** The data of one day, read from the watch. */
export interface DirectWatchDailySyncPayload {
  /**
   * Files that were read completely. The watch may delete them when the server has stored every day that uses
   * their data.
   */
  ackFileIds: string[]
  summary: DeviceHealthPayload
  workouts: DeviceWorkoutsPayload
  /** The record in the phone's cache that keeps the files until the server has stored the day. */
  rawCacheId?: string | null
}

export interface DirectWatchDayReadResult {
  payload: DirectWatchDailySyncPayload | null
  payloadError: Error | null
  /** True if the watch has no new data for this day, and the data of the day is already stored. */
  isUpToDate: boolean
  /** True if another sync is already reading the watch. */
  serviceBusy: boolean
  serviceOk: boolean
  serviceResult: DirectWatchBackgroundSyncResult | null
}
