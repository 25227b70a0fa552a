/*
 * Turns what a watch reading, a service sync or a background sync returns into records with known
 * fields. Tables pair field names with normalizers, and `describeRecord` makes one function of
 * each table. The three result tables build on each other by spreading: the service sync has the
 * fields of a reading, and the background sync has those of both. Types are derived from the
 * functions, so a table is the one place to change a field. The tables are evaluated when the
 * module loads, so what a table uses must be declared above it.
 */
import { normalizeBluetoothState, normalizeDirectWatchSessionPacket } from './device-records'
import { normalizeDirectWatchActivityFile, normalizeDirectWatchDecryptedPacket } from './packet-record'
import {
  describeRecord,
  normalizeBoolean,
  normalizeCount,
  normalizeListOf,
  normalizeNullableBoolean,
  normalizeNumber,
  normalizeRecordOrNull,
  normalizeString,
  normalizeStringList,
} from './values'

/** What a reading of the watch answers, in the one form that the rest of the application reads. */

/** One file that was asked for. */
export const normalizeDirectWatchActivityFileProbeRequest = describeRecord({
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
/**
 * `idHex` can be null here, unlike in `DirectWatchRawCacheFile`, where it falls back to an empty
 * text. Check it before using it as a key.
 */
export type DirectWatchActivityFileProbeRequest = ReturnType<
  typeof normalizeDirectWatchActivityFileProbeRequest
>

/**
 * The base for all three results: a field added, renamed or removed here changes the service and
 * background types too. Lists of nested records go through `normalizeListOf` with the normalizer
 * of their elements, so the shape of a packet or request is set by that normalizer and not here.
 */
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

/**
 * The spread comes first, so a field named again below it would replace the normalizer from
 * `PROBE` for this result and for the background one. At present no name occurs twice.
 */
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

/**
 * Takes in `PROBE` by way of `SERVICE_SYNC`. The reading's own `deviceId` stays beside
 * `backgroundDeviceId`, so the two can differ and must not be swapped.
 */
const BACKGROUND_SYNC = {
  ...SERVICE_SYNC,
  available: normalizeBoolean,
  backgroundAvailable: normalizeBoolean,
  backgroundDeviceId: normalizeString,
  backgroundEntryDate: normalizeString,
  backgroundReason: normalizeString,
  backgroundSavedAt: normalizeString,
}

/** One reading of the watch, and the answer to an acknowledgement of its files. */
export const normalizeDirectWatchClassicProbe = describeRecord(PROBE)
/**
 * Input of `collectDirectWatchRawCacheFiles`, which picks the files of one day from it.
 */
export type DirectWatchProbeResult = ReturnType<typeof normalizeDirectWatchClassicProbe>

/**
 * Code that needs only the fields of a reading can take this result as well, because its table
 * contains all of `PROBE`.
 */
export const normalizeDirectWatchServiceSyncResult = describeRecord(SERVICE_SYNC)
export type DirectWatchServiceSyncResult = ReturnType<typeof normalizeDirectWatchServiceSyncResult>

/** What the phone has read of the watch by itself. */
export const normalizeDirectWatchBackgroundSyncResult = describeRecord(BACKGROUND_SYNC)
/**
 * The widest of the three types: it can be passed where a probe or a service sync result is
 * expected, but not the other way round.
 */
export type DirectWatchBackgroundSyncResult = ReturnType<typeof normalizeDirectWatchBackgroundSyncResult>
