/*
 * Gives fixed shapes to the status of the phone's sync service, its background reads, its power
 * settings, and the requests and state of the sync coordinator. Field tables are turned into
 * functions by `describeRecord`, and the exported types follow from what those functions return.
 * The service status nests the background and power records, so these two must be declared before
 * it. Moments stay text and are not parsed here, while durations ending in `Ms` go through the
 * number normalizer.
 */
import {
  describeRecord,
  normalizeBoolean,
  normalizeNullableBoolean,
  normalizeNumber,
  normalizeRecordOrNull,
  normalizeString,
  normalizeStringList,
} from './values'

/** How the phone's own service stands, which reads the watch while nobody looks. */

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
/**
 * Also the type of `backgroundSync` inside the service status, so a change to its table reaches
 * both.
 */
export type DirectWatchBackgroundSyncStatus = ReturnType<typeof normalizeDirectWatchBackgroundSyncStatus>

/** How far the phone lets an application work in the background. */
export const normalizeDirectWatchAndroidPowerStatus = normalizeRecordOrNull(
  describeRecord({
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
  }),
)
/**
 * The normalizer can answer null when there is no power record. `NonNullable` takes that case out,
 * so this type describes only a record that is present; the `androidPower` field itself still has
 * to be checked for null.
 */
export type DirectWatchAndroidPowerStatus = NonNullable<
  ReturnType<typeof normalizeDirectWatchAndroidPowerStatus>
>

/**
 * `running` uses plain `Boolean`, so a missing value, null or 0 becomes false and the field is
 * never null. `androidPower` may be null, as its normalizer allows that.
 */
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
/**
 * Holds two separate device fields, `deviceId` here and the one within `backgroundSync`; nothing
 * in this table makes them agree.
 */
export type DirectWatchSyncServiceStatus = ReturnType<typeof normalizeDirectWatchSyncServiceStatus>

/**
 * `requested` is given false beside the table, as `running` is above, so the absence of a request
 * reads as a plain no. `force` has no such entry and depends on its normalizer alone.
 */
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
/**
 * The name leaves out "Coordinator", unlike the function it is derived from.
 */
export type DirectWatchSyncRequest = ReturnType<typeof normalizeDirectWatchSyncCoordinatorRequest>

/**
 * `configured` and `enabled` are given false beside the table, so a status without them does not
 * read as a coordinator that is set up. The `last`, `next` and `pending` groups are independent
 * fields: normalizing does not check that they fit together.
 */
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
/**
 * Moments such as `nextAllowedAt` are text or null in this type, so parse them before comparing
 * them with the clock or adding `retryAfterMs`.
 */
export type DirectWatchSyncCoordinatorStatus = ReturnType<typeof normalizeDirectWatchSyncCoordinatorStatus>
