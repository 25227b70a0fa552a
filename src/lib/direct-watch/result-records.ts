import type { DirectWatchDailySyncPayload } from '../../types/direct-watch'
import { normalizeBluetoothState, normalizeDirectWatchSessionPacket } from './device-records'
import { normalizeDirectWatchActivityFile, normalizeDirectWatchDecryptedPacket } from './packet-record'
import {
  createRecordNormalizer,
  normalizeBoolean,
  normalizeCount,
  normalizeListOf,
  normalizeNullableBoolean,
  normalizeNumber,
  normalizeRecordOrNull,
  normalizeString,
  normalizeStringList,
} from './values'

/**
 * Results of device reads. In a device read the phone connects to the watch, authenticates and can download
 * files. Its result is called a probe.
 */

/** The download of one file and its outcome. */
export const normalizeDirectWatchActivityFileProbeRequest = createRecordNormalizer({
  activityFile: normalizeRecordOrNull(normalizeDirectWatchActivityFile),
  chunkNumber: normalizeNumber,
  chunkTotal: normalizeNumber,
  crcValid: normalizeNullableBoolean,
  detailType: normalizeNumber,
  durationMs: normalizeNumber,
  error: normalizeString,
  idHex: normalizeString,
  kind: normalizeString,
  payloadBytes: normalizeNumber,
  parsed: normalizeNullableBoolean,
  sequenceNumber: normalizeNumber,
  status: normalizeString,
  subtype: normalizeNumber,
  timestamp: normalizeString,
  type: normalizeNumber,
  version: normalizeNumber,
})
export type DirectWatchActivityFileProbeRequest = ReturnType<
  typeof normalizeDirectWatchActivityFileProbeRequest
>

const PROBE = {
  authStage: normalizeString,
  authKeyError: normalizeString,
  authKeyStatus: normalizeString,
  activityFileProbeCompletedCount: normalizeNumber,
  activityFileProbeCount: normalizeNumber,
  activityFileProbeFailedCount: normalizeNumber,
  activityFileProbeRequests: normalizeListOf(normalizeDirectWatchActivityFileProbeRequest),
  activityFileAckCount: normalizeNumber,
  activityFileAckIds: normalizeStringList,
  authStatus: normalizeNumber,
  authSubtype: normalizeNumber,
  bondState: normalizeBluetoothState,
  bondStateCode: normalizeNumber,
  connected: normalizeBoolean,
  decryptedPackets: normalizeListOf(normalizeDirectWatchDecryptedPacket),
  detectedProtocol: normalizeString,
  deviceId: normalizeString,
  deviceName: normalizeString,
  error: normalizeString,
  packetCount: normalizeCount,
  packetType: normalizeString,
  packets: normalizeListOf(normalizeDirectWatchSessionPacket),
  probedAt: normalizeString,
  rawHex: normalizeString,
  phoneNonceHex: normalizeString,
  sentAuthStep1: normalizeBoolean,
  sentAuthStep2: normalizeBoolean,
  sentActivityFileProbe: normalizeBoolean,
  sentActivityFileAck: normalizeBoolean,
  sentPostAuthProbe: normalizeBoolean,
  sentSessionConfig: normalizeBoolean,
  sentVersionRequest: normalizeBoolean,
  versionHex: normalizeString,
  watchHmacHex: normalizeString,
  watchNonceHex: normalizeString,
}

const SERVICE_SYNC = {
  ...PROBE,
  sentServiceSync: normalizeBoolean,
  sentTime: normalizeBoolean,
  sentPhoneLocation: normalizeBoolean,
  sentWeatherCurrent: normalizeBoolean,
  sentWeatherDaily: normalizeBoolean,
  sentWeatherHourly: normalizeBoolean,
  sentWeatherLocation: normalizeBoolean,
  sentWeatherLocationsRead: normalizeBoolean,
  sentWeatherLocationsOrder: normalizeBoolean,
  sentWeatherPrefsRead: normalizeBoolean,
  sentWeatherPrefs: normalizeBoolean,
  bridgeUntil: normalizeString,
  keepAliveMs: normalizeNumber,
  keptBluetoothBridge: normalizeBoolean,
  serviceCommands: normalizeStringList,
  syncedAt: normalizeString,
}

const BACKGROUND_SYNC = {
  ...SERVICE_SYNC,
  available: normalizeBoolean,
  backgroundAvailable: normalizeBoolean,
  backgroundDeviceId: normalizeString,
  backgroundEntryDate: normalizeString,
  backgroundReason: normalizeString,
  backgroundSavedAt: normalizeString,
}

/** The result of a device read that the app started, or of an acknowledgement of files. */
export const normalizeDirectWatchClassicProbe = createRecordNormalizer(PROBE)
export type DirectWatchProbeResult = ReturnType<typeof normalizeDirectWatchClassicProbe>

/** The result of a device read in which the watch can also receive the time and the weather. */
export const normalizeDirectWatchServiceSyncResult = createRecordNormalizer(SERVICE_SYNC)
export type DirectWatchServiceSyncResult = ReturnType<typeof normalizeDirectWatchServiceSyncResult>

/** The result of a background read. */
export const normalizeDirectWatchBackgroundSyncResult = createRecordNormalizer(BACKGROUND_SYNC)
export type DirectWatchBackgroundSyncResult = ReturnType<typeof normalizeDirectWatchBackgroundSyncResult>

/** The result of reading one day. */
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
