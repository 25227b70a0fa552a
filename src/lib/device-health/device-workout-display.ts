import type { DeviceWorkout } from '../../types/device-health'
import { compareText } from '../compare-text'
import { isGiven } from '../guards'
import { remember } from '../remember'
import { areMirroredAppleHealthWorkouts } from './mirrored-workouts'
import { isSameTraining } from './one-training'
import { getTrustedWatchWorkoutDistanceMeters } from './watch-workout-values'

/** The ids of workouts that are tied to the plan. */
type LinkedIds = ReadonlySet<string | undefined>
const NO_LINKS: LinkedIds = new Set()

/**
 * Each training once, whoever has recorded it and how often: the linked copy or else the most complete one, at the
 * place of the first. Of equally complete copies the later one stays.
 */
export function dedupeDeviceWorkoutsForDisplay(
  workouts: readonly DeviceWorkout[],
  linkedIds = NO_LINKS,
): DeviceWorkout[] {
  return keepOneCopy(dropWorkoutCopies(workouts, linkedIds), linkedIds, isSameTraining, readDay)
}

/** What one source has written down more than once. The records of two sources stay side by side. */
export function dropWorkoutCopies(workouts: readonly DeviceWorkout[], linkedIds = NO_LINKS): DeviceWorkout[] {
  return keepOneCopy(workouts, linkedIds, isCopyOfOneSource, workout =>
    [readDay(workout), workout.provider, workout.workoutType].join('|'),
  )
}

const readDay = ({ athleteId, entryDate }: DeviceWorkout): string => `${athleteId}|${entryDate}`

/** Copies always share their key, so a workout is compared with a handful and not with all. */
function keepOneCopy(
  workouts: readonly DeviceWorkout[],
  linkedIds: LinkedIds,
  isCopy: (left: DeviceWorkout, right: DeviceWorkout) => boolean,
  readKey: (workout: DeviceWorkout) => string,
): DeviceWorkout[] {
  const places: Place[] = []
  const alike = new Map<string, Place[]>()
  for (const workout of workouts) {
    const key = readKey(workout)
    const candidates = alike.get(key) ?? []
    const held = candidates.find(place => isCopy(place.workout, workout))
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

/** Whether two records tell of one workout. */
export function isSameWorkout(left: DeviceWorkout, right: DeviceWorkout): boolean {
  return isCopyOfOneSource(left, right) || isSameTraining(left, right)
}

function isCopyOfOneSource(left: DeviceWorkout, right: DeviceWorkout): boolean {
  return (
    getDeviceWorkoutDisplayKey(left) === getDeviceWorkoutDisplayKey(right) ||
    (left.athleteId === right.athleteId && areMirroredAppleHealthWorkouts(left, right))
  )
}

function countPresent(values: (number | null | undefined)[]): number {
  return values.filter(isGiven).length
}
