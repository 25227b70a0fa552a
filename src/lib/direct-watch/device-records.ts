/*
 * Describes each kind of Bluetooth record as a table that pairs a field with its normalizing
 * function. Small tables are nested in larger ones through list normalizers, so an inspection
 * normalizes its services and these their characteristics. The constants are read while the module
 * loads, so a table must stand above those that use it. The exported types are derived from the
 * functions and follow each change of a table.
 */
import {
  createRecordNormalizer,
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

/**
 * Functions that normalize the Bluetooth data of nearby devices. The app can read this data without the
 * authentication key of a watch.
 */

export const normalizeBluetoothState = normalizeOneOf(['bonded', 'bonding', 'not-bonded'])
/**
 * Shared by the nearby device and the inspection, so a further device type is added once for both.
 */
const normalizeDeviceType = normalizeOneOf(['le', 'dual', 'classic'])

/**
 * One shape serves both manufacturerData and serviceData. In Bluetooth advertising the first is
 * identified by a company number and the second by a UUID, so code that reads a preview should not
 * expect both fields to be filled.
 */
export const normalizePayloadPreview = createRecordNormalizer({
  byteLength: normalizeNumber,
  companyId: normalizeNumber,
  previewHex: normalizeString,
  uuid: normalizeString,
})

/**
 * Signal strength and transmit power are dBm values that can be negative, so they use the plain
 * number function and not the one for counts. The state and type texts are normalized separately
 * from their numeric codes; neither is derived from the other.
 */
export const normalizeDirectWatchDevice = createRecordNormalizer(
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

/**
 * Must stay above normalizeDirectWatchService, which reads this constant while the module loads.
 * Moved below it, the import would fail with a ReferenceError.
 */
export const normalizeDirectWatchCharacteristic = createRecordNormalizer(
  { name: normalizeString, properties: normalizeStringList, uuid: normalizeIdText },
  { uuid: '' },
)

export const normalizeDirectWatchService = createRecordNormalizer(
  {
    characteristics: normalizeListOf(normalizeDirectWatchCharacteristic),
    name: normalizeString,
    uuid: normalizeIdText,
  },
  { uuid: '' },
)

/**
 * The number, the text and the raw hex of a reading are independent fields next to status and
 * error. Nothing here ensures that a record without an error has a value.
 */
export const normalizeDirectWatchStandardReading = createRecordNormalizer(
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

/**
 * The counts are taken from the input and not calculated from the lists, so serviceCount can
 * differ from services.length. The has and can flags are also separate: no flag is derived from
 * another or from the listed services.
 */
export const normalizeDirectWatchInspection = createRecordNormalizer(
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

/**
 * pairingStarted, status and bondState are normalized independently. A record can say that pairing
 * started while its bond state is still 'bonding'.
 */
export const normalizeDirectWatchPairing = createRecordNormalizer(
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

/** One Bluetooth notification from the watch, not decoded. */
export const normalizeDirectWatchSessionPacket = createRecordNormalizer({
  byteLength: normalizeNumber,
  characteristicUuid: normalizeString,
  deviceId: normalizeString,
  deviceName: normalizeString,
  name: normalizeString,
  packetIndex: normalizeNumber,
  rawHex: normalizeString,
  receivedAt: normalizeString,
  serviceUuid: normalizeString,
})
export type DirectWatchSessionPacket = ReturnType<typeof normalizeDirectWatchSessionPacket>

/**
 * Each entry has its own status and error, so its presence in the subscribed list does not by
 * itself show that the subscription works.
 */
export const normalizeDirectWatchSubscribedCharacteristic = createRecordNormalizer(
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

/** A session is a Bluetooth connection that stays open to receive notifications from the watch. */
export const normalizeDirectWatchSessionStatus = createRecordNormalizer(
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
/**
 * packetCount is normalized apart from packets, and lastPacket apart from both. Code that needs
 * the number of packets at hand should use packets.length, and must expect lastPacket to be null.
 */
export type DirectWatchSessionStatus = ReturnType<typeof normalizeDirectWatchSessionStatus>
