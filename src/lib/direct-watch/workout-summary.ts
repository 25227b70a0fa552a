/*
 * Maps the workout fields of one watch packet to a flat record for the raw payload of a workout.
 * Values that the packet lacks become null, so the record has the same keys for every workout.
 * Average pace and average speed are special: if the watch didn't send them, they are calculated
 * from the distance and duration that the caller has already determined. The two calculations are
 * exported and return null instead of an implausible result.
 */
import type { DeviceWorkout, RawHealthPayload } from '../../types/device-health'
import { normalizeIsoString } from '../timestamp-utils'
import type { DirectWatchDecryptedPacket } from './packet-record'
import { isMeaningfulDirectWatchNumber } from './values'

/**
 * These values come from the finished workout, so they can be fallbacks calculated from samples or
 * files and not values of the summary packet.
 */
type Totals = Pick<DeviceWorkout, 'distanceMeters' | 'durationMinutes' | 'workoutType'>

/** Returns the workout summary of the watch, with the field names that the workout screens use. */
export function buildDirectWatchWorkoutSummaryRecord(
  summary: DirectWatchDecryptedPacket,
  { distanceMeters, durationMinutes, workoutType }: Totals,
): RawHealthPayload {
  // `??` keeps a measured 0 and replaces only missing values. `durationMinutes` in the record is
  // the value of the watch itself, or null. The duration passed by the caller serves only to
  // derive pace and speed, so the two can differ.
  return {
    altitudeAvgMeters: summary.activityWorkoutAltitudeAvgMeters ?? null,
    altitudeMaxMeters: summary.activityWorkoutAltitudeMaxMeters ?? null,
    altitudeMinMeters: summary.activityWorkoutAltitudeMinMeters ?? null,
    cadenceAvg: summary.activityWorkoutCadenceAvg ?? null,
    cadenceMax: summary.activityWorkoutCadenceMax ?? null,
    distanceMeters,
    durationMinutes: summary.activityWorkoutDurationMinutes ?? null,
    elevationGainMeters: summary.activityWorkoutElevationGainMeters ?? null,
    elevationLossMeters: summary.activityWorkoutElevationLossMeters ?? null,
    endTime: normalizeIsoString(summary.activityWorkoutEndTime),
    heartRateZonesSeconds: {
      aerobic: summary.activityWorkoutHeartRateZoneAerobicSeconds ?? null,
      anaerobic: summary.activityWorkoutHeartRateZoneAnaerobicSeconds ?? null,
      extreme: summary.activityWorkoutHeartRateZoneExtremeSeconds ?? null,
      fatBurn: summary.activityWorkoutHeartRateZoneFatBurnSeconds ?? null,
      warmUp: summary.activityWorkoutHeartRateZoneWarmUpSeconds ?? null,
    },
    jumpRateAvg: summary.activityWorkoutJumpRateAvg ?? null,
    jumpRateMax: summary.activityWorkoutJumpRateMax ?? null,
    jumps: summary.activityWorkoutJumps ?? null,
    laps: summary.activityWorkoutLaps ?? null,
    paceAvgSecondsPerKm:
      summary.activityWorkoutPaceAvgSecondsPerKm ??
      deriveDirectWatchWorkoutPaceSecondsPerKm(distanceMeters, durationMinutes),
    paceMaxSecondsPerKm: summary.activityWorkoutPaceMaxSecondsPerKm ?? null,
    paceMinSecondsPerKm: summary.activityWorkoutPaceMinSecondsPerKm ?? null,
    recoveryTimeHours: summary.activityWorkoutRecoveryTimeHours ?? null,
    speedAvgKmh:
      summary.activityWorkoutSpeedAvgKmh ?? deriveDirectWatchWorkoutSpeedKmh(distanceMeters, durationMinutes),
    speedMaxKmh: summary.activityWorkoutSpeedMaxKmh ?? null,
    startTime: normalizeIsoString(summary.activityWorkoutStartTime),
    stepLengthAvgCm: summary.activityWorkoutStepLengthAvgCm ?? null,
    stepRateAvg: summary.activityWorkoutStepRateAvg ?? null,
    stepRateMax: summary.activityWorkoutStepRateMax ?? null,
    strokeRateAvg: summary.activityWorkoutStrokeRateAvg ?? null,
    strokes: summary.activityWorkoutStrokes ?? null,
    swolfAvg: summary.activityWorkoutSwolfAvg ?? null,
    swimStyle: summary.activityWorkoutSwimStyle ?? null,
    trainingEffectAerobic: summary.activityWorkoutTrainingEffectAerobic ?? null,
    trainingEffectAnaerobic: summary.activityWorkoutTrainingEffectAnaerobic ?? null,
    type: workoutType,
    typeCode: summary.activityWorkoutTypeCode ?? null,
    vo2Max: summary.activityWorkoutVo2Max ?? null,
    workoutLoad: summary.activityWorkoutLoad ?? null,
    vitalityGain: summary.activityWorkoutVitalityGain ?? null,
  }
}

type Value = number | null | undefined

/** Returns null for a speed above 200 km/h. */
export function deriveDirectWatchWorkoutSpeedKmh(distanceMeters: Value, durationMinutes: Value) {
  // Both values must pass before the division. The check also narrows them to numbers for
  // TypeScript.
  if (!isMeaningfulDirectWatchNumber(distanceMeters) || !isMeaningfulDirectWatchNumber(durationMinutes)) {
    return null
  }
  // Kilometers divided by hours: 5000 meters in 25 minutes are 5 / (25 / 60) = 12 km/h. The result
  // is not rounded.
  const speed = distanceMeters / 1000 / (durationMinutes / 60)
  // A higher speed is discarded and not reduced to 200, so a wrong distance or duration doesn't
  // appear as a real top value.
  return speed <= 200 ? speed : null
}

/** Returns null for a pace outside 1 to 120 minutes per kilometer. */
export function deriveDirectWatchWorkoutPaceSecondsPerKm(distanceMeters: Value, durationMinutes: Value) {
  // A missing distance or duration gives null, as for the speed.
  if (!isMeaningfulDirectWatchNumber(distanceMeters) || !isMeaningfulDirectWatchNumber(durationMinutes)) {
    return null
  }
  // Seconds divided by kilometers: 5000 meters in 25 minutes are 1500 / 5 = 300 seconds per
  // kilometer.
  const pace = Math.round((durationMinutes * 60) / (distanceMeters / 1000))
  // The limits are in seconds and apply to the rounded pace. Exactly 60 and exactly 7200 are still
  // valid.
  return pace >= 60 && pace <= 7200 ? pace : null
}
