import { isPositiveNumber } from '../../text'
import { readDeviceHealthRawText } from '../device-health-values'
import { getWorkoutMinutes, type WorkoutRecord } from './one-training'

const MINUTE_MS = 60_000

/**
 * Whether two workouts are copies of one: a phone's health store holds a workout once from the watch's own app and
 * again from every app that passes it on. Not every record of Health Connect tells which app has written it.
 */
export function areMirroredWorkouts(left: WorkoutRecord, right: WorkoutRecord): boolean {
  const areOfHealthConnect = left.provider === 'health-connect' && right.provider === 'health-connect'
  return areOfHealthConnect ? areSameKindAndCourse(left, right) : areMirroredAppleHealthWorkouts(left, right)
}

export function areMirroredAppleHealthWorkouts(left: WorkoutRecord, right: WorkoutRecord): boolean {
  if (left.provider !== 'apple-health' || right.provider !== 'apple-health') return false
  if (getAppleHealthWorkoutSourceIdentity(left) === getAppleHealthWorkoutSourceIdentity(right)) return false
  return areSameKindAndCourse(left, right)
}

function areSameKindAndCourse(left: WorkoutRecord, right: WorkoutRecord): boolean {
  if (left.athleteId !== right.athleteId || left.entryDate !== right.entryDate) return false
  if (left.workoutType !== right.workoutType) return false

  const startsApart = Math.abs(Date.parse(left.startTime) - Date.parse(right.startTime))
  const endsApart = Math.abs(Date.parse(left.endTime) - Date.parse(right.endTime))
  // An unreadable moment gives NaN, which fails every comparison.
  if (!(startsApart <= 15_000 && endsApart <= 5 * MINUTE_MS)) return false
  if (!isClose(getWorkoutMinutes(left), getWorkoutMinutes(right), 5, 0.08)) return false

  if (isPositiveNumber(left.distanceMeters) && isPositiveNumber(right.distanceMeters)) {
    return isClose(left.distanceMeters, right.distanceMeters, 150, 0.03)
  }
  return endsApart <= 30_000
}

/** The app that wrote the workout, as far as the record tells. */
export function getAppleHealthWorkoutSourceIdentity(workout: WorkoutRecord): string {
  const source =
    readDeviceHealthRawText(workout.rawPayload, 'sourceBundleIdentifier') ?? workout.sourceDevice?.trim()
  return source ? source.toLowerCase() : workout.sourceWorkoutId
}

/** Within the fixed allowance, or within that share of the larger figure. */
function isClose(left: number, right: number, allowance: number, share: number): boolean {
  return Math.abs(left - right) <= Math.max(allowance, share * Math.max(left, right))
}
