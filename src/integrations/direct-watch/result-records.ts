import { normalizeDirectWatchActivityFile, normalizeDirectWatchDecryptedPacket } from './packet-record'
import {
  describeRecord,
  isTrue,
  normalizeBoolean,
  normalizeCount,
  normalizeIdText,
  normalizeListOf,
  normalizeNullableBoolean,
  normalizeNumber,
  normalizeOneOf,
  normalizeRecordOrNull,
  normalizeString,
  normalizeStringList,
} from './values'

/** What the native link answers, each record in the one form that the rest of the application reads. */

const normalizeBluetoothState = normalizeOneOf(['bonded', 'bonding', 'not-bonded'])
const normalizeDeviceType = normalizeOneOf(['le', 'dual', 'classic'])

export const normalizePayloadPreview = describeRecord(
  {
    byteLength: normalizeNumber,
    companyId: normalizeNumber,
    previewHex: normalizeString,
    uuid: normalizeString,
  },
  {},
)

export const normalizeDirectWatchDevice = describeRecord(
  {
    bondState: normalizeBluetoothState,
    bondStateCode: normalizeNumber,
    deviceType: normalizeDeviceType,
    deviceTypeCode: normalizeNumber,
    id: normalizeIdText,
    isConnectable: normalizeNullableBoolean,
    isLikelyWatch: isTrue,
    manufacturerData: normalizeListOf(normalizePayloadPreview),
    name: normalizeString,
    rssi: normalizeNumber,
    serviceData: normalizeListOf(normalizePayloadPreview),
    serviceUuids: normalizeStringList,
    txPowerLevel: normalizeNumber,
  },
  { id: '' },
)
export type DirectWatchDevice = ReturnType<typeof normalizeDirectWatchDevice>

export const normalizeDirectWatchCharacteristic = describeRecord(
  { name: normalizeString, properties: normalizeStringList, uuid: normalizeIdText },
  { uuid: '' },
)

export const normalizeDirectWatchService = describeRecord(
  {
    characteristics: normalizeListOf(normalizeDirectWatchCharacteristic),
    name: normalizeString,
    uuid: normalizeIdText,
  },
  { uuid: '' },
)

export const normalizeDirectWatchStandardReading = describeRecord(
  {
    error: normalizeString,
    kind: normalizeString,
    name: normalizeString,
    numericValue: normalizeNumber,
    rawHex: normalizeString,
    serviceUuid: normalizeString,
    status: normalizeString,
    textValue: normalizeString,
    uuid: normalizeIdText,
  },
  { uuid: '' },
)

export const normalizeDirectWatchInspection = describeRecord(
  {
    bondState: normalizeBluetoothState,
    bondStateCode: normalizeNumber,
    canReadBatteryLevel: normalizeBoolean,
    canReadDeviceInfo: normalizeBoolean,
    canSubscribeHeartRate: normalizeBoolean,
    deviceId: normalizeIdText,
    deviceName: normalizeString,
    deviceType: normalizeDeviceType,
    deviceTypeCode: normalizeNumber,
    hasBatteryService: normalizeBoolean,
    hasDeviceInfoService: normalizeBoolean,
    hasHeartRateService: normalizeBoolean,
    inspectedAt: normalizeString,
    proprietaryServiceCount: normalizeCount,
    serviceCount: normalizeCount,
    services: normalizeListOf(normalizeDirectWatchService),
    standardReadings: normalizeListOf(normalizeDirectWatchStandardReading),
    unknownServiceCount: normalizeCount,
  },
  { deviceId: '' },
)
export type DirectWatchInspection = ReturnType<typeof normalizeDirectWatchInspection>

export const normalizeDirectWatchPairing = describeRecord(
  {
    bondState: normalizeBluetoothState,
    bondStateCode: normalizeNumber,
    deviceId: normalizeIdText,
    deviceName: normalizeString,
    pairedAt: normalizeString,
    pairingStarted: isTrue,
    status: normalizeString,
  },
  { deviceId: '' },
)
export type DirectWatchPairing = ReturnType<typeof normalizeDirectWatchPairing>

/** One raw notification of the watch. */
export const normalizeDirectWatchSessionPacket = describeRecord(
  {
    byteLength: normalizeNumber,
    characteristicUuid: normalizeString,
    deviceId: normalizeString,
    deviceName: normalizeString,
    name: normalizeString,
    packetIndex: normalizeNumber,
    rawHex: normalizeString,
    receivedAt: normalizeString,
    serviceUuid: normalizeString,
  },
  {},
)
export type DirectWatchSessionPacket = ReturnType<typeof normalizeDirectWatchSessionPacket>

export const normalizeDirectWatchSubscribedCharacteristic = describeRecord(
  {
    error: normalizeString,
    name: normalizeString,
    properties: normalizeStringList,
    serviceUuid: normalizeString,
    status: normalizeString,
    uuid: normalizeIdText,
  },
  { uuid: '' },
)

export const normalizeDirectWatchSessionStatus = describeRecord(
  {
    connected: normalizeBoolean,
    deviceId: normalizeString,
    deviceName: normalizeString,
    lastPacket: normalizeRecordOrNull(normalizeDirectWatchSessionPacket),
    packetCount: normalizeCount,
    packets: normalizeListOf(normalizeDirectWatchSessionPacket),
    serviceCount: normalizeCount,
    startedAt: normalizeString,
    subscribed: normalizeListOf(normalizeDirectWatchSubscribedCharacteristic),
    subscribedCount: normalizeCount,
    updatedAt: normalizeString,
  },
  { connected: false, packets: [], subscribed: [] },
)
export type DirectWatchSessionStatus = ReturnType<typeof normalizeDirectWatchSessionStatus>

/** One file that was asked for. */
export const normalizeDirectWatchActivityFileProbeRequest = describeRecord(
  {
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
  },
  {},
)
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

/** One reading of the watch, and the answer to an acknowledgement of its files. */
export const normalizeDirectWatchClassicProbe = describeRecord(PROBE, {})
export type DirectWatchProbeResult = ReturnType<typeof normalizeDirectWatchClassicProbe>

export const normalizeDirectWatchServiceSyncResult = describeRecord(SERVICE_SYNC, {})
export type DirectWatchServiceSyncResult = ReturnType<typeof normalizeDirectWatchServiceSyncResult>

/** What the phone has read of the watch by itself. */
export const normalizeDirectWatchBackgroundSyncResult = describeRecord(BACKGROUND_SYNC, {})
export type DirectWatchBackgroundSyncResult = ReturnType<typeof normalizeDirectWatchBackgroundSyncResult>

export const normalizeDirectWatchBackgroundSyncStatus = describeRecord(
  {
    available: normalizeBoolean,
    dataUpdatedAt: normalizeString,
    deviceId: normalizeString,
    entryDate: normalizeString,
    message: normalizeString,
    reason: normalizeString,
    serviceMessage: normalizeString,
    serviceUpdatedAt: normalizeString,
    timeUpdatedAt: normalizeString,
    updatedAt: normalizeString,
    weatherUpdatedAt: normalizeString,
  },
  { available: false },
)
export type DirectWatchBackgroundSyncStatus = ReturnType<typeof normalizeDirectWatchBackgroundSyncStatus>

/** How far the phone lets an application work in the background. */
export const normalizeDirectWatchAndroidPowerStatus = normalizeRecordOrNull(
  describeRecord(
    {
      androidSdk: normalizeNumber,
      backgroundRestricted: normalizeNullableBoolean,
      canScheduleExactAlarms: normalizeNullableBoolean,
      exactAlarmRequired: normalizeNullableBoolean,
      ignoringBatteryOptimizations: normalizeNullableBoolean,
      isAggressiveBatteryVendor: normalizeNullableBoolean,
      manufacturer: normalizeString,
      model: normalizeString,
      needsBatteryUnrestricted: normalizeNullableBoolean,
      packageName: normalizeString,
      powerSaveMode: normalizeNullableBoolean,
    },
    {},
  ),
)
export type DirectWatchAndroidPowerStatus = NonNullable<
  ReturnType<typeof normalizeDirectWatchAndroidPowerStatus>
>

export const normalizeDirectWatchSyncServiceStatus = describeRecord(
  {
    androidPower: normalizeDirectWatchAndroidPowerStatus,
    backgroundSync: normalizeDirectWatchBackgroundSyncStatus,
    bridgeUntil: normalizeString,
    deviceId: normalizeString,
    deviceName: normalizeString,
    message: normalizeString,
    running: Boolean,
    updatedAt: normalizeString,
  },
  { running: false },
)
export type DirectWatchSyncServiceStatus = ReturnType<typeof normalizeDirectWatchSyncServiceStatus>

export const normalizeDirectWatchSyncCoordinatorRequest = describeRecord(
  {
    blockedReason: normalizeString,
    createdAt: normalizeString,
    deviceId: normalizeString,
    deviceName: normalizeString,
    entryDate: normalizeString,
    force: normalizeBoolean,
    id: normalizeString,
    reason: normalizeString,
    requested: normalizeBoolean,
    source: normalizeString,
    syncTypes: normalizeStringList,
  },
  { requested: false },
)
export type DirectWatchSyncRequest = ReturnType<typeof normalizeDirectWatchSyncCoordinatorRequest>

export const normalizeDirectWatchSyncCoordinatorStatus = describeRecord(
  {
    configured: normalizeBoolean,
    currentState: normalizeString,
    currentStateMessage: normalizeString,
    currentSyncTypes: normalizeStringList,
    deviceId: normalizeString,
    deviceName: normalizeString,
    enabled: normalizeBoolean,
    failureBackoffMs: normalizeNumber,
    hasAuthKey: normalizeBoolean,
    hasWeatherPayload: normalizeBoolean,
    intervalMs: normalizeNumber,
    lastBlockedReason: normalizeString,
    lastCompletedAt: normalizeString,
    lastEventAt: normalizeString,
    lastHandledAt: normalizeString,
    lastOutcome: normalizeString,
    lastReason: normalizeString,
    lastRequestedAt: normalizeString,
    lastSuccessfulAt: normalizeString,
    lastSyncTypes: normalizeStringList,
    nextAllowedAt: normalizeString,
    nextAllowedReason: normalizeString,
    pendingAgeMs: normalizeNumber,
    pendingCreatedAt: normalizeString,
    pendingEntryDate: normalizeString,
    pendingReason: normalizeString,
    pendingRequestId: normalizeString,
    pendingTtlMs: normalizeNumber,
    retryAfterMs: normalizeNumber,
  },
  { configured: false, enabled: false },
)
export type DirectWatchSyncCoordinatorStatus = ReturnType<typeof normalizeDirectWatchSyncCoordinatorStatus>
