/*
 * Describes each kind of record as a table that assigns a normalizer to every field.
 * `createRecordNormalizer` turns a table into a function, and the exported type is derived from
 * what that function returns, so a field and its type are declared in one place. The packet table
 * nests the three smaller records, one of them both as a single value and as a list. The
 * normalizers are constants that are read while the module loads, so each has to be defined above
 * the tables that use it.
 */
import {
  createRecordNormalizer,
  normalizeBoolean,
  normalizeListOf,
  normalizeNullableBoolean,
  normalizeNumber,
  normalizeNumberUpTo,
  normalizeRecordOrNull,
  normalizeString,
  normalizeTimestampText,
} from './values'

/**
 * Used for the heart rates of samples and for the daily average, maximum, minimum and resting
 * values. The freestyle parser accepts bytes from 1 to 254, so its values are within this limit.
 * The packet's own `heartRate`, which belongs to the status of the watch, uses `normalizeNumber`
 * instead.
 */
const normalizeHeartRate = normalizeNumberUpTo(300)
/**
 * Covers the blood oxygen of a sample and the three daily oxygen values. `batteryLevel` doesn't
 * use it.
 */
const normalizePercent = normalizeNumberUpTo(100)
/**
 * One wide limit shared by quantities with different units, such as steps, meters, seconds,
 * coordinates and scores. It therefore says nothing about the plausible range of a particular
 * field.
 */
const normalizeLimitedNumber = normalizeNumberUpTo(1_000_000)

/**
 * An activity file: data that the watch stores until the server has it, such as the totals or the samples of
 * a day, a night, or a part of a workout. A workout file has `type` 1, and its sport as `subtype`. `timezone`
 * is the offset from UTC in quarter hours.
 */
export const normalizeDirectWatchActivityFile = createRecordNormalizer({
  detailType: normalizeNumber,
  idHex: normalizeString,
  kind: normalizeString,
  subtype: normalizeNumber,
  timestamp: normalizeString,
  timezone: normalizeNumber,
  type: normalizeNumber,
  version: normalizeNumber,
})
/**
 * Code that reads this type has to expect missing values. `getFileKey` builds a substitute key if
 * there is no `idHex`, and a packet whose file has no `timestamp` is dropped before complete
 * packets are collected. The freestyle parser also needs the timestamp, because it is the time of
 * the first record.
 */
export type DirectWatchActivityFile = ReturnType<typeof normalizeDirectWatchActivityFile>

/**
 * Each sample carries its own time, so readers don't have to know the interval, which is a second
 * in freestyle files and a minute in others. In a freestyle file that starts at 10:00:00, record
 * 90 gets the time 10:01:30. Records without a valid heart rate are skipped, so neighbors in the
 * list can be more than one interval apart.
 */
export const normalizeDirectWatchActivitySample = createRecordNormalizer({
  heartRate: normalizeHeartRate,
  sampleTime: normalizeTimestampText,
  spo2: normalizePercent,
  steps: normalizeLimitedNumber,
  stress: normalizeLimitedNumber,
})
/**
 * The freestyle parser creates objects of this type itself and sets `spo2`, `steps` and `stress`
 * to null. A new field in the table above has to be considered there as well.
 */
export type DirectWatchActivitySample = ReturnType<typeof normalizeDirectWatchActivitySample>

/**
 * The speed is in meters per second, whereas the average and maximum speeds of a workout are in
 * kilometers per hour. A sample with 3 corresponds to 10.8 there, so the values must be converted
 * before they are compared.
 */
export const normalizeDirectWatchWorkoutGpsSample = createRecordNormalizer({
  distanceMeters: normalizeLimitedNumber,
  hdop: normalizeLimitedNumber,
  latitude: normalizeLimitedNumber,
  longitude: normalizeLimitedNumber,
  sampleTime: normalizeTimestampText,
  speedMetersPerSecond: normalizeLimitedNumber,
})
/**
 * The number of these samples helps to choose between copies of a file. The score takes the
 * largest of the stored counts and list lengths, not their sum: 600 activity samples and 550 GPS
 * samples add 600 * 100 = 60,000 points.
 */
export type DirectWatchWorkoutGpsSample = ReturnType<typeof normalizeDirectWatchWorkoutGpsSample>

/**
 * One decrypted message of the watch. If it contains a downloaded file, `activityFile` describes the file,
 * and the other fields contain its data.
 */
export const normalizeDirectWatchDecryptedPacket = createRecordNormalizer({
  // Framing and command
  channel: normalizeString,
  commandType: normalizeNumber,
  commandSubtype: normalizeNumber,
  commandStatus: normalizeNumber,
  sequenceNumber: normalizeNumber,
  label: normalizeString,
  rawHex: normalizeString,
  byteLength: normalizeNumber,
  // The transfer of a file
  activityFile: normalizeRecordOrNull(normalizeDirectWatchActivityFile),
  activityFiles: normalizeListOf(normalizeDirectWatchActivityFile),
  activityFileCount: normalizeNumber,
  activityFileIdsHex: normalizeString,
  activityFileKind: normalizeString,
  activityFileCrcValid: normalizeBoolean,
  activityFileParsed: normalizeNullableBoolean,
  activityFilePayloadBytes: normalizeNumber,
  activityFilePadding: normalizeNumber,
  activityFileRawHex: normalizeString,
  activityChunkNumber: normalizeNumber,
  activityChunkTotal: normalizeNumber,
  activityChunkPayloadBytes: normalizeNumber,
  // Totals and samples of a day
  activityCalories: normalizeLimitedNumber,
  activityHeartRateAvg: normalizeHeartRate,
  activityHeartRateMax: normalizeHeartRate,
  activityHeartRateMin: normalizeHeartRate,
  activityHeartRateResting: normalizeHeartRate,
  activitySampleCount: normalizeLimitedNumber,
  activitySpo2Avg: normalizePercent,
  activitySpo2Max: normalizePercent,
  activitySpo2Min: normalizePercent,
  activitySteps: normalizeLimitedNumber,
  activityStressAvg: normalizeLimitedNumber,
  activityStressMax: normalizeLimitedNumber,
  activityStressMin: normalizeLimitedNumber,
  activityTrainingLoadDay: normalizeLimitedNumber,
  activityTrainingLoadWeek: normalizeLimitedNumber,
  activityVitality: normalizeLimitedNumber,
  activitySamples: normalizeListOf(normalizeDirectWatchActivitySample),
  // Workout
  activityWorkoutType: normalizeString,
  activityWorkoutTypeCode: normalizeLimitedNumber,
  activityWorkoutStartTime: normalizeTimestampText,
  activityWorkoutEndTime: normalizeTimestampText,
  activityWorkoutDurationMinutes: normalizeLimitedNumber,
  activityWorkoutDistanceMeters: normalizeLimitedNumber,
  activityWorkoutSteps: normalizeLimitedNumber,
  activityWorkoutAltitudeAvgMeters: normalizeLimitedNumber,
  activityWorkoutAltitudeMaxMeters: normalizeLimitedNumber,
  activityWorkoutAltitudeMinMeters: normalizeLimitedNumber,
  activityWorkoutElevationGainMeters: normalizeLimitedNumber,
  activityWorkoutElevationLossMeters: normalizeLimitedNumber,
  activityWorkoutCadenceAvg: normalizeLimitedNumber,
  activityWorkoutCadenceMax: normalizeLimitedNumber,
  activityWorkoutStepRateAvg: normalizeLimitedNumber,
  activityWorkoutStepRateMax: normalizeLimitedNumber,
  activityWorkoutStepLengthAvgCm: normalizeLimitedNumber,
  activityWorkoutPaceAvgSecondsPerKm: normalizeLimitedNumber,
  activityWorkoutPaceMaxSecondsPerKm: normalizeLimitedNumber,
  activityWorkoutPaceMinSecondsPerKm: normalizeLimitedNumber,
  activityWorkoutSpeedAvgKmh: normalizeLimitedNumber,
  activityWorkoutSpeedMaxKmh: normalizeLimitedNumber,
  activityWorkoutHeartRateZoneWarmUpSeconds: normalizeLimitedNumber,
  activityWorkoutHeartRateZoneFatBurnSeconds: normalizeLimitedNumber,
  activityWorkoutHeartRateZoneAerobicSeconds: normalizeLimitedNumber,
  activityWorkoutHeartRateZoneAnaerobicSeconds: normalizeLimitedNumber,
  activityWorkoutHeartRateZoneExtremeSeconds: normalizeLimitedNumber,
  activityWorkoutJumps: normalizeLimitedNumber,
  activityWorkoutJumpRateAvg: normalizeLimitedNumber,
  activityWorkoutJumpRateMax: normalizeLimitedNumber,
  activityWorkoutLaps: normalizeLimitedNumber,
  activityWorkoutStrokes: normalizeLimitedNumber,
  activityWorkoutStrokeRateAvg: normalizeLimitedNumber,
  activityWorkoutSwimStyle: normalizeLimitedNumber,
  activityWorkoutSwolfAvg: normalizeLimitedNumber,
  activityWorkoutLoad: normalizeLimitedNumber,
  activityWorkoutTrainingEffectAerobic: normalizeLimitedNumber,
  activityWorkoutTrainingEffectAnaerobic: normalizeLimitedNumber,
  activityWorkoutRecoveryTimeHours: normalizeLimitedNumber,
  activityWorkoutVitalityGain: normalizeLimitedNumber,
  activityWorkoutVo2Max: normalizeLimitedNumber,
  activityWorkoutGpsSampleCount: normalizeLimitedNumber,
  activityWorkoutGpsSamples: normalizeListOf(normalizeDirectWatchWorkoutGpsSample),
  // Sleep
  sleepStartTime: normalizeTimestampText,
  sleepEndTime: normalizeTimestampText,
  sleepDurationMinutes: normalizeLimitedNumber,
  sleepDeepMinutes: normalizeLimitedNumber,
  sleepLightMinutes: normalizeLimitedNumber,
  sleepRemMinutes: normalizeLimitedNumber,
  sleepAwakeMinutes: normalizeLimitedNumber,
  sleepScore: normalizeLimitedNumber,
  sleepStageCount: normalizeLimitedNumber,
  sleepIsAwake: normalizeNullableBoolean,
  // Status of the watch
  batteryLevel: normalizeNumber,
  batteryState: normalizeNumber,
  isCharging: normalizeBoolean,
  isWorn: normalizeBoolean,
  isUserAsleep: normalizeBoolean,
  heartRate: normalizeNumber,
  heartRateDisabled: normalizeBoolean,
  heartRateInterval: normalizeNumber,
  steps: normalizeNumber,
  calories: normalizeNumber,
  deviceModel: normalizeString,
  firmware: normalizeString,
  serialNumber: normalizeString,
})
/**
 * `activityFileCrcValid` has three meaningful states. Only true makes a packet complete, so a
 * missing value counts as incomplete when packets are selected. The freestyle parser, however,
 * cuts the last four bytes off `activityFileRawHex` unless the value is false. Several summary
 * fields are also listed by name in `SUMMARY_FIELDS`, where each one that is filled adds 10,000
 * points to the score, so a renamed field has to be changed there too.
 */
export type DirectWatchDecryptedPacket = ReturnType<typeof normalizeDirectWatchDecryptedPacket>
