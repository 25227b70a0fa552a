import type { DeviceWorkout } from '../../types/device-health'
import { compareText } from '../compare-text'
import { isGiven } from '../guards'
import { remember } from '../remember'
import { areMirroredAppleHealthWorkouts } from './mirrored-workouts'
import { getTrustedWatchWorkoutDistanceMeters } from './watch-workout-values'

/** The ids of workouts that are tied to the plan. */
type LinkedIds = ReadonlySet<string | undefined>
const NO_LINKS: LinkedIds = new Set()

/**
 * Each workout once, though several sources may have recorded it: the linked copy or else the most complete
 * one, at the place of the first. Of equally complete copies the later one stays.
 */
export function dedupeDeviceWorkoutsForDisplay(
  workouts: readonly DeviceWorkout[],
  linkedIds = NO_LINKS,
): DeviceWorkout[] {
  const places: Place[] = []
  // Duplicates always share these four values, so a workout is compared with a handful and not with all.
  const alike = new Map<string, Place[]>()
  for (const workout of workouts) {
    const key = [workout.athleteId, workout.provider, workout.entryDate, workout.workoutType].join('|')
    const candidates = alike.get(key) ?? []
    const held = candidates.find(place => isSameWorkout(place.workout, workout))
    if (!held) {
      const place = { workout }
      places.push(place)
      candidates.push(place)
      alike.set(key, candidates)
    } else if (isBetterCopy(workout, held.workout, linkedIds)) {
      held.workout = workout
    }
  }
  return places.map(place => place.workout)
}

interface Place {
  workout: DeviceWorkout
}

/** Without duplicates, in the order in which they began. */
export function getDisplayDeviceWorkoutsForDateItems(
  workouts: readonly DeviceWorkout[],
  linkedIds = NO_LINKS,
): DeviceWorkout[] {
  return dedupeDeviceWorkoutsForDisplay(workouts, linkedIds).sort((left, right) =>
    compareText(left.startTime, right.startTime),
  )
}

/** Two records with the same key are one workout. */
export const getDeviceWorkoutDisplayKey = remember((workout: DeviceWorkout) => {
  const start = Date.parse(workout.startTime)
  return [
    workout.athleteId,
    workout.provider,
    workout.entryDate,
    workout.workoutType,
    Number.isNaN(start) ? workout.startTime : start,
    workout.durationMinutes,
    getTrustedWatchWorkoutDistanceMeters(workout),
  ].join('|')
})

export const getDeviceWorkoutCompletenessScore = remember((workout: DeviceWorkout) => {
  const files = workout.rawPayload?.['files']
  const figures = [workout.activeCalories, workout.distanceMeters, workout.averageHeartRateBpm]
  const limits = [workout.maxHeartRateBpm, workout.minHeartRateBpm]
  return (
    (workout.sampleCount ?? 0) * 4 +
    (Array.isArray(files) ? files.length : 0) * 3 +
    countPresent(figures) * 2 +
    countPresent(limits)
  )
})

function isBetterCopy(copy: DeviceWorkout, held: DeviceWorkout, linkedIds: LinkedIds): boolean {
  const isLinked = linkedIds.has(copy.id)
  if (isLinked !== linkedIds.has(held.id)) return isLinked
  return getDeviceWorkoutCompletenessScore(copy) >= getDeviceWorkoutCompletenessScore(held)
}

/** Whether two records are copies of one workout. */
export function isSameWorkout(left: DeviceWorkout, right: DeviceWorkout): boolean {
  return (
    getDeviceWorkoutDisplayKey(left) === getDeviceWorkoutDisplayKey(right) ||
    (left.athleteId === right.athleteId && areMirroredAppleHealthWorkouts(left, right))
  )
}

function countPresent(values: (number | null | undefined)[]): number {
  return values.filter(isGiven).length
}
