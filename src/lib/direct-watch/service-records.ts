/*
 * Turns the untyped status values of background reads into records that the app can rely on. Each
 * normalizer maps field names to functions that clean one value, and each exported type is derived
 * from its normalizer, so a new field has to be added in one place only. The service status nests
 * the two records defined before it, which must therefore stay above it: their constants are read
 * while the module loads.
 */
import {
  createRecordNormalizer,
  normalizeBoolean,
  normalizeNullableBoolean,
  normalizeNumber,
  normalizeRecordOrNull,
  normalizeString,
  normalizeStringList,
} from './values'

/**
 * Status of the background reads, which the Android plugin makes without the app. Its sync coordinator
 * schedules them. Its sync service carries them out and keeps the Bluetooth connection open for a while
 * ("bridge").
 */

export const normalizeDirectWatchBackgroundSyncStatus = createRecordNormalizer(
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
 * Follows the normalizer: adding, removing or retyping a field there changes this type and is
 * checked wherever it is used.
 */
export type DirectWatchBackgroundSyncStatus = ReturnType<typeof normalizeDirectWatchBackgroundSyncStatus>

/** Android settings that can prevent background reads. */
export const normalizeDirectWatchAndroidPowerStatus = normalizeRecordOrNull(
  createRecordNormalizer({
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
 * The normalizer returns null for a value that is not a record. `NonNullable` removes this case,
 * so code with this type has already checked for null.
 */
export type DirectWatchAndroidPowerStatus = NonNullable<
  ReturnType<typeof normalizeDirectWatchAndroidPowerStatus>
>

/**
 * The nested parts differ if they are missing: `androidPower` becomes null, but `backgroundSync`
 * becomes a record with `available: false`, so its fields can be read without a null check.
 * `running` uses plain `Boolean`, so any truthy value counts: 1 becomes true, and so would the
 * string "false".
 */
export const normalizeDirectWatchSyncServiceStatus = createRecordNormalizer(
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

/**
 * A request to read the watch, with its reason and the day it concerns. A value that is not a
 * record becomes `requested: false`, so a missing request is not mistaken for a real one.
 */
export const normalizeDirectWatchSyncCoordinatorRequest = createRecordNormalizer(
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

/**
 * Combines the settings of the coordinator, the outcome of its last run, the pending request and
 * the time limits for the next one. Without a usable status it counts as neither configured nor
 * enabled. Fields ending in `Ms` are numbers, while the `At` fields stay strings and have to be
 * parsed before calculating with them.
 */
export const normalizeDirectWatchSyncCoordinatorStatus = createRecordNormalizer(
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
