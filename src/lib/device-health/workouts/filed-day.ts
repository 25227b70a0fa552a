/**
 * A training stands on the day on which it was first filed. Whoever lands in another zone reads the last evening again,
 * as a part of the new day, and its plan and its report are on the old one.
 */
import type { DeviceHealthPayload, DeviceWorkout } from '../../../types/device-health'
import { isSameTraining, sumUpWorkouts } from './one-training'

type Filed = Pick<
  DeviceWorkout,
  'athleteId' | 'endTime' | 'entryDate' | 'provider' | 'sourceWorkoutId' | 'startTime'
>

/** Where the training stands already, whichever source has told of it; as it was read when nobody knows it. */
export function findFiledDay(known: readonly Filed[], workout: Filed): string {
  const isSameRecord = (other: Filed) =>
    other.athleteId === workout.athleteId &&
    other.provider === workout.provider &&
    other.sourceWorkoutId === workout.sourceWorkoutId
  const held = known.find(isSameRecord) ?? known.find(other => isSameTraining(other, workout))
  return held?.entryDate ?? workout.entryDate
}

/** The day without what stands on another one. */
export function countOwnTrainings(
  day: DeviceHealthPayload,
  workouts: readonly DeviceWorkout[],
  known: readonly DeviceWorkout[],
): DeviceHealthPayload {
  const own = workouts.filter(workout => findFiledDay(known, workout) === day.entryDate)
  return own.length === workouts.length ? day : { ...day, workout: sumUpWorkouts(own) }
}
