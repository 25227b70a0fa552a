import { isPositiveNumber } from '../../text'
import { readDeviceHealthRawText } from '../device-health-values'
import { getWorkoutMinutes, type WorkoutRecord } from './workout-records'

const MINUTE_MS = 60_000

/**
 * True if both records are copies of one workout. The phone's health store contains a workout from the
 * watch's own app, and a copy from each app that passes the workout on.
 */
export function areMirroredWorkouts(left: WorkoutRecord, right: WorkoutRecord): boolean {
  // Health Connect doesn't always name the app that wrote a record, so that its records are compared without
  // the app.
  const areFromHealthConnect = left.provider === 'health-connect' && right.provider === 'health-connect'
  return areFromHealthConnect ? areNearlyIdentical(left, right) : areMirroredAppleHealthWorkouts(left, right)
}

/**
 * True if two apps have stored the same workout. Similar workouts from the same app count as different ones.
 */
export function areMirroredAppleHealthWorkouts(left: WorkoutRecord, right: WorkoutRecord): boolean {
  if (left.provider !== 'apple-health' || right.provider !== 'apple-health') return false
  if (getAppleHealthWorkoutSourceIdentity(left) === getAppleHealthWorkoutSourceIdentity(right)) return false
  return areNearlyIdentical(left, right)
}

function areNearlyIdentical(left: WorkoutRecord, right: WorkoutRecord): boolean {
  if (left.athleteId !== right.athleteId || left.entryDate !== right.entryDate) return false
  if (left.workoutType !== right.workoutType) return false

  const startsApart = Math.abs(Date.parse(left.startTime) - Date.parse(right.startTime))
  const endsApart = Math.abs(Date.parse(left.endTime) - Date.parse(right.endTime))
  // Returns false for invalid times too. They result in NaN, which fails every comparison.
  if (!(startsApart <= 15_000 && endsApart <= 5 * MINUTE_MS)) return false
  if (!isClose(getWorkoutMinutes(left), getWorkoutMinutes(right), 5, 0.08)) return false

  if (isPositiveNumber(left.distanceMeters) && isPositiveNumber(right.distanceMeters)) {
    return isClose(left.distanceMeters, right.distanceMeters, 150, 0.03)
  }
  return endsApart <= 30_000
}

/**
 * Returns the app or device that wrote the workout. If both are unknown, returns the workout's id, so that
 * the source counts as different from all others.
 */
export function getAppleHealthWorkoutSourceIdentity(workout: WorkoutRecord): string {
  const source =
    readDeviceHealthRawText(workout.rawPayload, 'sourceBundleIdentifier') ?? workout.sourceDevice?.trim()
  return source ? source.toLowerCase() : workout.sourceWorkoutId
}

/** True if the values differ by at most `allowance`, or by at most `share` of the larger value. */
function isClose(left: number, right: number, allowance: number, share: number): boolean {
  return Math.abs(left - right) <= Math.max(allowance, share * Math.max(left, right))
}
