/**
 * A training stands on the day on which it was first filed. Whoever lands in another zone reads the last evening again,
 * as a part of the new day, and its plan and its report are on the old one.
 */
import type { DeviceHealthPayload, DeviceWorkout } from '../../../types/device-health'
import { areMirroredWorkouts } from './mirrored-workouts'
import { isSameTraining, sumUpWorkouts, type WorkoutRecord } from './one-training'

/** Where the training stands already, whichever source has told of it; as it was read when nobody knows it. */
export function findFiledDay(known: readonly WorkoutRecord[], workout: WorkoutRecord): string {
  const isSameRecord = (other: WorkoutRecord) =>
    other.athleteId === workout.athleteId &&
    other.provider === workout.provider &&
    other.sourceWorkoutId === workout.sourceWorkoutId
  const isSame = (other: WorkoutRecord) =>
    isSameTraining(other, workout) || areMirroredWorkouts({ ...other, entryDate: workout.entryDate }, workout)
  const held = known.find(isSameRecord) ?? known.find(isSame)
  return held?.entryDate ?? workout.entryDate
}

/** The day without what stands on another one. */
export function countOwnTrainings(
  day: DeviceHealthPayload,
  workouts: readonly DeviceWorkout[],
  findDay: (workout: DeviceWorkout) => string,
): DeviceHealthPayload {
  const own = workouts.filter(workout => findDay(workout) === day.entryDate)
  return own.length === workouts.length ? day : { ...day, workout: sumUpWorkouts(own) }
}
