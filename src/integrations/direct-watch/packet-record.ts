/*
 * Turns tables of field names and normalizers into functions that yield the records of the watch:
 * files, samples, GPS points and the packets that carry them. Each exported type is the return
 * type of its function, so a field added to a table appears in the type as well, and the two
 * cannot drift apart. The packet comes last because its table takes the other three functions as
 * values while the module loads; moved above them, it would fail on constants not yet initialized.
 * The limits for pulse, percent and figures are shared by samples, days and workouts.
 */
import {
  describeRecord,
  normalizeBoolean,
  normalizeListOf,
  normalizeMomentText,
  normalizeNullableBoolean,
  normalizeNumber,
  normalizeRecordOrNull,
  normalizeString,
  normalizeUpTo,
} from './values'

/**
 * One limit serves the pulse of a single sample and the average, highest, lowest and resting pulse
 * of a day, so changing it moves them all. The live `heartRate` of the watch goes through
 * `normalizeNumber` instead.
 */
const normalizePulse = normalizeUpTo(300)
/**
 * Used for blood oxygen, in samples and in the figures of a day. Scores such as `sleepScore` take
 * the wider `normalizeFigure`.
 */
const normalizePercent = normalizeUpTo(100)
/**
 * A common ceiling for steps, meters, seconds, minutes and the like, wide enough for long efforts:
 * a workout of 24 hours has 86,400 seconds.
 */
const normalizeFigure = normalizeUpTo(1_000_000)

/** A file on the watch. `subtype` is the sport in a workout file; `timezone` counts quarter hours from UTC. */
export const normalizeDirectWatchActivityFile = describeRecord(
  {
    detailType: normalizeNumber,
    idHex: normalizeString,
    kind: normalizeString,
    subtype: normalizeNumber,
    timestamp: normalizeString,
    timezone: normalizeNumber,
    type: normalizeNumber,
    version: normalizeNumber,
  },
  {},
)
/**
 * What a file holds follows from three numbers together: type, subtype and detailType of 0, 0, 0
 * mean the minutes of a day, and 0, 0, 1 its totals. A subtype of 8 or 3 stands for sleep, but a
 * workout (type 1) can bear the same number. A `timezone` of 4 is one hour, so `readStart` takes
 * 3,600,000 ms off midnight UTC.
 */
export type DirectWatchActivityFile = ReturnType<typeof normalizeDirectWatchActivityFile>

/**
 * `sampleTime` decides which day a sample belongs to; one whose time yields no date is left out of
 * the grouping by day. A stress of 0 still counts as a reading there, while a pulse of 0 does not.
 */
export const normalizeDirectWatchActivitySample = describeRecord(
  {
    heartRate: normalizePulse,
    sampleTime: normalizeMomentText,
    spo2: normalizePercent,
    steps: normalizeFigure,
    stress: normalizeFigure,
  },
  {},
)
export type DirectWatchActivitySample = ReturnType<typeof normalizeDirectWatchActivitySample>

/**
 * The number of points weighs in when copies of a file compete: 1,200 of them add 120,000 to the
 * score of a packet, unless it has a higher sample count.
 */
export const normalizeDirectWatchWorkoutGpsSample = describeRecord(
  {
    distanceMeters: normalizeFigure,
    hdop: normalizeFigure,
    latitude: normalizeFigure,
    longitude: normalizeFigure,
    sampleTime: normalizeMomentText,
    speedMetersPerSecond: normalizeFigure,
  },
  {},
)
export type DirectWatchWorkoutGpsSample = ReturnType<typeof normalizeDirectWatchWorkoutGpsSample>

/** One decrypted packet of the watch; a downloaded file is a packet that names its file and holds what is in it. */
export const normalizeDirectWatchDecryptedPacket = describeRecord(
  {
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
    // The day
    activityCalories: normalizeFigure,
    activityHeartRateAvg: normalizePulse,
    activityHeartRateMax: normalizePulse,
    activityHeartRateMin: normalizePulse,
    activityHeartRateResting: normalizePulse,
    activitySampleCount: normalizeFigure,
    activitySpo2Avg: normalizePercent,
    activitySpo2Max: normalizePercent,
    activitySpo2Min: normalizePercent,
    activitySteps: normalizeFigure,
    activityStressAvg: normalizeFigure,
    activityStressMax: normalizeFigure,
    activityStressMin: normalizeFigure,
    activityTrainingLoadDay: normalizeFigure,
    activityTrainingLoadWeek: normalizeFigure,
    activityVitality: normalizeFigure,
    activitySamples: normalizeListOf(normalizeDirectWatchActivitySample),
    // The workout
    activityWorkoutType: normalizeString,
    activityWorkoutTypeCode: normalizeFigure,
    activityWorkoutStartTime: normalizeMomentText,
    activityWorkoutEndTime: normalizeMomentText,
    activityWorkoutDurationMinutes: normalizeFigure,
    activityWorkoutDistanceMeters: normalizeFigure,
    activityWorkoutSteps: normalizeFigure,
    activityWorkoutAltitudeAvgMeters: normalizeFigure,
    activityWorkoutAltitudeMaxMeters: normalizeFigure,
    activityWorkoutAltitudeMinMeters: normalizeFigure,
    activityWorkoutElevationGainMeters: normalizeFigure,
    activityWorkoutElevationLossMeters: normalizeFigure,
    activityWorkoutCadenceAvg: normalizeFigure,
    activityWorkoutCadenceMax: normalizeFigure,
    activityWorkoutStepRateAvg: normalizeFigure,
    activityWorkoutStepRateMax: normalizeFigure,
    activityWorkoutStepLengthAvgCm: normalizeFigure,
    activityWorkoutPaceAvgSecondsPerKm: normalizeFigure,
    activityWorkoutPaceMaxSecondsPerKm: normalizeFigure,
    activityWorkoutPaceMinSecondsPerKm: normalizeFigure,
    activityWorkoutSpeedAvgKmh: normalizeFigure,
    activityWorkoutSpeedMaxKmh: normalizeFigure,
    activityWorkoutHeartRateZoneWarmUpSeconds: normalizeFigure,
    activityWorkoutHeartRateZoneFatBurnSeconds: normalizeFigure,
    activityWorkoutHeartRateZoneAerobicSeconds: normalizeFigure,
    activityWorkoutHeartRateZoneAnaerobicSeconds: normalizeFigure,
    activityWorkoutHeartRateZoneExtremeSeconds: normalizeFigure,
    activityWorkoutJumps: normalizeFigure,
    activityWorkoutJumpRateAvg: normalizeFigure,
    activityWorkoutJumpRateMax: normalizeFigure,
    activityWorkoutLaps: normalizeFigure,
    activityWorkoutStrokes: normalizeFigure,
    activityWorkoutStrokeRateAvg: normalizeFigure,
    activityWorkoutSwimStyle: normalizeFigure,
    activityWorkoutSwolfAvg: normalizeFigure,
    activityWorkoutLoad: normalizeFigure,
    activityWorkoutTrainingEffectAerobic: normalizeFigure,
    activityWorkoutTrainingEffectAnaerobic: normalizeFigure,
    activityWorkoutRecoveryTimeHours: normalizeFigure,
    activityWorkoutVitalityGain: normalizeFigure,
    activityWorkoutVo2Max: normalizeFigure,
    activityWorkoutGpsSampleCount: normalizeFigure,
    activityWorkoutGpsSamples: normalizeListOf(normalizeDirectWatchWorkoutGpsSample),
    // The night
    sleepStartTime: normalizeMomentText,
    sleepEndTime: normalizeMomentText,
    sleepDurationMinutes: normalizeFigure,
    sleepDeepMinutes: normalizeFigure,
    sleepLightMinutes: normalizeFigure,
    sleepRemMinutes: normalizeFigure,
    sleepAwakeMinutes: normalizeFigure,
    sleepScore: normalizeFigure,
    sleepStageCount: normalizeFigure,
    sleepIsAwake: normalizeNullableBoolean,
    // The watch itself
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
  },
  {},
)
/**
 * Fields may be absent, so readers fall back on defaults or optional chaining. `activityFile`
 * names the file whose content the packet holds, whereas `activityFiles` lists files without their
 * content. Whoever shortens `activitySamples` must lower `activitySampleCount` too, as
 * `cutMinutes` does, because the score takes the larger of the two.
 */
export type DirectWatchDecryptedPacket = ReturnType<typeof normalizeDirectWatchDecryptedPacket>
