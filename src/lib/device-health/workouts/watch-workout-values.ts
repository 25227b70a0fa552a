/**
 * Returns the values of a stored workout that can be trusted. An older version of the watch reader stored
 * some values in the wrong fields, and its records are still in the database.
 */
import type { DeviceWorkout, RawHealthPayload } from '../../../types/device-health'
import {
  isDeviceHealthRawRecord,
  readDeviceHealthRawNumber,
  readDeviceHealthRawText,
} from '../device-health-values'
import { isDeviceWorkoutMetricRelevant } from './workout-profiles'

/** The start of `sourceWorkoutId` in all workouts that the current watch reader has created. */
const WORKOUT_FILE_PREFIX = 'direct-watch:workout-file:'

export function getTrustedWatchWorkoutDistanceMeters(workout: DeviceWorkout): number | null {
  return isLegacyDirectWatchWorkoutParserShift(workout) ? workout.activeCalories : workout.distanceMeters
}

/** Returns null for sports without a distance, because some providers record the walk to the mat and back. */
export function getShownWatchWorkoutDistanceMeters(workout: DeviceWorkout): number | null {
  return isDeviceWorkoutMetricRelevant(workout.workoutType, 'distance')
    ? getTrustedWatchWorkoutDistanceMeters(workout)
    : null
}

export function getTrustedWatchWorkoutSteps(workout: DeviceWorkout): number | null {
  if (isLegacyDirectWatchWorkoutParserShift(workout)) return null
  return readDeviceHealthRawNumber(workout.rawPayload, 'steps')
}

export function getTrustedWatchWorkoutActiveCalories(workout: DeviceWorkout): number | null {
  const calories = workout.activeCalories ?? 0
  if (calories < 1 || isLegacyDirectWatchWorkoutParserShift(workout)) return null
  const isOldRecord =
    workout.provider === 'direct-watch' &&
    readDeviceHealthRawText(workout.rawPayload, 'dataCompleteness') === null
  return isOldRecord && isSameWholeNumber(readDeviceHealthRawNumber(workout.rawPayload, 'steps'), calories)
    ? null
    : calories
}

/**
 * True for a walk with values in the wrong fields: `distanceMeters` contains the duration in seconds, and
 * `activeCalories` and `steps` both contain the distance.
 */
export function isLegacyDirectWatchWorkoutParserShift(workout: DeviceWorkout): boolean {
  if (workout.provider !== 'direct-watch') return false
  if (workout.sourceWorkoutId?.startsWith(WORKOUT_FILE_PREFIX)) return false
  const summary = readWatchWorkoutSummaryRawPayload(workout)
  if (summary?.['type'] !== 'walking') return false

  const minutes = workout.durationMinutes ?? readDeviceHealthRawNumber(summary, 'durationMinutes')
  const distance = workout.distanceMeters ?? readDeviceHealthRawNumber(summary, 'distanceMeters')
  if (minutes === null || distance === null || workout.activeCalories === null) return false

  const seconds = minutes * 60
  const looksLikeSeconds = Math.abs(distance - seconds) <= Math.max(90, 0.08 * seconds)
  const steps = readDeviceHealthRawNumber(workout.rawPayload, 'steps')
  return looksLikeSeconds && isSameWholeNumber(steps, workout.activeCalories)
}

/** Returns the watch's own summary of the workout, or null. */
export function readWatchWorkoutSummaryRawPayload(
  workout: Pick<DeviceWorkout, 'rawPayload'>,
): RawHealthPayload | null {
  const summary = workout.rawPayload?.['workoutSummary']
  return isDeviceHealthRawRecord(summary) ? summary : null
}

export function readWatchWorkoutSummaryRawNumber(
  workout: Pick<DeviceWorkout, 'rawPayload'>,
  key: string,
): number | null {
  return readDeviceHealthRawNumber(readWatchWorkoutSummaryRawPayload(workout), key)
}

function isSameWholeNumber(left: number | null, right: number): boolean {
  return left !== null && Math.round(left) === Math.round(right)
}
