/**
 * Keeps a workout on the date under which it was first stored. After a flight to another time zone, the
 * health store returns the workout of the last evening again as part of the new day, but its plan and report
 * belong to the old one.
 */
import type { DeviceHealthPayload, DeviceWorkout } from '../../../types/device-health'
import { areMirroredWorkouts } from './mirrored-workouts'
import { getWorkoutTotals, isSameWorkoutOfOtherProvider, type WorkoutRecord } from './workout-records'

/**
 * Returns the date under which the workout is already stored, even if another provider has recorded it.
 * Returns the workout's own date if it is not stored yet.
 */
export function findStoredWorkoutDate(stored: readonly WorkoutRecord[], workout: WorkoutRecord): string {
  const isSameRecord = (other: WorkoutRecord) =>
    other.athleteId === workout.athleteId &&
    other.provider === workout.provider &&
    other.sourceWorkoutId === workout.sourceWorkoutId
  const isSameWorkout = (other: WorkoutRecord) =>
    isSameWorkoutOfOtherProvider(other, workout) ||
    areMirroredWorkouts({ ...other, entryDate: workout.entryDate }, workout)
  const match = stored.find(isSameRecord) ?? stored.find(isSameWorkout)
  return match?.entryDate ?? workout.entryDate
}

/** Recalculates the workout totals of the day without workouts that are stored under another date. */
export function excludeWorkoutsOfOtherDates(
  day: DeviceHealthPayload,
  workouts: readonly DeviceWorkout[],
  findDate: (workout: DeviceWorkout) => string,
): DeviceHealthPayload {
  const workoutsOfDay = workouts.filter(workout => findDate(workout) === day.entryDate)
  return workoutsOfDay.length === workouts.length ? day : { ...day, workout: getWorkoutTotals(workoutsOfDay) }
}
