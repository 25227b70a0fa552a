import type {
  DirectWatchDevice,
  DirectWatchInspection,
  DirectWatchSessionPacket,
  DirectWatchSessionStatus,
} from '../integrations/direct-watch/device-records'
import type {
  DirectWatchBackgroundSyncResult,
  DirectWatchProbeResult,
  DirectWatchServiceSyncResult,
} from '../integrations/direct-watch/result-records'
import type {
  DirectWatchSyncCoordinatorStatus,
  DirectWatchSyncServiceStatus,
} from '../integrations/direct-watch/service-records'
import type { DeviceHealthPayload, DeviceWorkoutsPayload } from './device-health'

/** What is known of the link to the watch in this run; never stored. */
export interface DirectWatchDiagnosticState {
  classicProbe: DirectWatchProbeResult | DirectWatchServiceSyncResult | DirectWatchBackgroundSyncResult | null
  devices: DirectWatchDevice[]
  inspectedDeviceId: string | null
  inspection: DirectWatchInspection | null
  /** The newest 8, newest first. */
  packets: DirectWatchSessionPacket[]
  scannedAt: string | null
  session: DirectWatchSessionStatus | null
  syncCoordinatorStatus: DirectWatchSyncCoordinatorStatus | null
  /** Null while nobody has asked the service. */
  serviceStatus: DirectWatchSyncServiceStatus | null
}

/** One day read from the watch. */
export interface DirectWatchDailySyncPayload {
  /** Whole files of this day: the watch may forget them once the server holds every day that they feed. */
  ackFileIds: string[]
  summary: DeviceHealthPayload
  workouts: DeviceWorkoutsPayload
  /** Where the phone keeps the files of the reading until the server has them. */
  rawCacheId?: string | null
}

export interface DirectWatchDayReadResult {
  payload: DirectWatchDailySyncPayload | null
  payloadError: Error | null
  /** The watch was read and has nothing new of a day that the phone holds. */
  isUpToDate: boolean
  /** The watch is being read already. */
  serviceBusy: boolean
  serviceOk: boolean
  serviceResult: DirectWatchBackgroundSyncResult | null
}
