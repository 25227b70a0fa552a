import type { DeviceHealthDailySummary, DeviceWorkout } from '../../../types/device-health'
import { compareText } from '../../compare-text'
import { isGiven } from '../../guards'
import { groupBy } from '../../lists'
import { remember } from '../../remember'
import { isPositiveNumber } from '../../text'
import { fillWorkout } from './filled-workout'
import { areMirroredWorkouts } from './mirrored-workouts'
import { getWorkoutMinutes, isSameTraining, sumUpWorkouts } from './one-training'
import {
  getShownWatchWorkoutDistanceMeters,
  getTrustedWatchWorkoutActiveCalories,
  getTrustedWatchWorkoutDistanceMeters,
} from './watch-workout-values'

/** The ids of workouts that are tied to the plan. */
type LinkedIds = ReadonlySet<string | undefined>
const NO_LINKS: LinkedIds = new Set()

/**
 * Each training once, as one source tells of it: the one whose record is tied to the plan, or else the fullest. Another
 * may have written it down in two parts. What the shown record lacks is filled from the others.
 */
export function dedupeDeviceWorkoutsForDisplay(
  workouts: readonly DeviceWorkout[],
  linkedIds = NO_LINKS,
): DeviceWorkout[] {
  const records = dropWorkoutCopies(workouts, linkedIds)
  const trainings = [...groupWorkoutsByDay(records).values()].flatMap(groupByTraining)
  const shown = new Set(trainings.flatMap(training => chooseSource(training, linkedIds)))
  return records.filter(workout => shown.has(workout)).map(workout => fillFromOtherRecords(workout, workouts))
}

/** What the other records of the same training know besides. */
export function fillFromOtherRecords(
  workout: DeviceWorkout,
  records: readonly DeviceWorkout[],
): DeviceWorkout {
  const ofDay = groupWorkoutsByDay(records).get(getDayKey(workout)) ?? []
  const others = ofDay.filter(other => other !== workout && isSameWorkout(other, workout))
  return others.reduce(fillWorkout, workout)
}

const getDayKey = ({ athleteId, entryDate }: DeviceWorkout) => `${athleteId}|${entryDate}`

const groupWorkoutsByDay = remember((workouts: readonly DeviceWorkout[]) => groupBy(workouts, getDayKey))

function groupByTraining(workouts: readonly DeviceWorkout[]): DeviceWorkout[][] {
  let trainings: DeviceWorkout[][] = []
  for (const workout of workouts) {
    const isOf = (training: DeviceWorkout[]) => training.some(other => isSameTraining(other, workout))
    const joined = trainings.filter(isOf)
    trainings = [...trainings.filter(training => !joined.includes(training)), [...joined.flat(), workout]]
  }
  return trainings
}

/** The longer record of two may be one that nobody has stopped in time. */
const USUAL_MINUTES = 90

/** A walk that a phone has noted within a training does not stand for it, however closely it was measured. */
function chooseSource(training: readonly DeviceWorkout[], linkedIds: LinkedIds): DeviceWorkout[] {
  const sources = [...groupBy(training, ({ provider }) => provider).values()]
  const whole = Math.min(USUAL_MINUTES, Math.max(...sources.map(countMeasuredMinutes)))
  const isOfWhole = (source: DeviceWorkout[]) =>
    hasLinked(source, linkedIds) || countMeasuredMinutes(source) >= whole / 2
  return sources
    .filter(isOfWhole)
    .reduce((held, source) => (isBetter(source, held, linkedIds) ? source : held))
}

const countMeasuredMinutes = (workouts: readonly DeviceWorkout[]): number =>
  workouts
    .filter(
      ({ averageHeartRateBpm, sampleCount }) => isGiven(averageHeartRateBpm) || isPositiveNumber(sampleCount),
    )
    .map(getWorkoutMinutes)
    .filter(isPositiveNumber)
    .reduce((total, minutes) => total + minutes, 0)

/**
 * What one source has written down once, however often it has done so: the linked copy or else the most complete one,
 * at the place of the first. The records of two sources stay side by side.
 */
function dropWorkoutCopies(workouts: readonly DeviceWorkout[], linkedIds: LinkedIds): DeviceWorkout[] {
  const places: Place[] = []
  const alike = new Map<string, Place[]>()
  for (const workout of workouts) {
    // Copies always share it, so a workout is compared with a handful and not with all.
    const key = [workout.athleteId, workout.entryDate, workout.provider, workout.workoutType].join('|')
    const candidates = alike.get(key) ?? []
    const held = candidates.find(place => isCopyOfOneSource(place.workout, workout))
    if (!held) {
      const place = { workout }
      places.push(place)
      candidates.push(place)
      alike.set(key, candidates)
    } else if (isBetter([workout], [held.workout], linkedIds)) {
      held.workout = workout
    }
  }
  return places.map(place => place.workout)
}

interface Place {
  workout: DeviceWorkout
}

/**
 * The day with the totals of its trainings, also where they are lower than before, as soon as all that its own source
 * has counted are among the records.
 */
export function putWorkoutTotalsRight<Day extends Pick<DeviceHealthDailySummary, 'workout'>>(
  day: Day,
  records: readonly DeviceWorkout[],
  linkedIds = NO_LINKS,
): Day {
  const isWhole = records.length > 0 && records.length >= (day.workout?.count ?? 0)
  if (!isWhole) return day
  const shown = dedupeDeviceWorkoutsForDisplay(records, linkedIds).map(workout => ({
    ...workout,
    activeCalories: getTrustedWatchWorkoutActiveCalories(workout),
    distanceMeters: getShownWatchWorkoutDistanceMeters(workout),
  }))
  return { ...day, workout: sumUpWorkouts(shown) }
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

/** Of equals the later. */
function isBetter(
  workouts: readonly DeviceWorkout[],
  held: readonly DeviceWorkout[],
  linkedIds: LinkedIds,
): boolean {
  const isLinked = hasLinked(workouts, linkedIds)
  if (isLinked !== hasLinked(held, linkedIds)) return isLinked
  const rate = (records: readonly DeviceWorkout[]) =>
    records.reduce((score, workout) => score + getDeviceWorkoutCompletenessScore(workout), 0)
  return rate(workouts) >= rate(held)
}

const hasLinked = (workouts: readonly DeviceWorkout[], linkedIds: LinkedIds): boolean =>
  workouts.some(({ id }) => linkedIds.has(id))

/** Whether two records tell of one workout. */
export function isSameWorkout(left: DeviceWorkout, right: DeviceWorkout): boolean {
  return isCopyOfOneSource(left, right) || isSameTraining(left, right)
}

function isCopyOfOneSource(left: DeviceWorkout, right: DeviceWorkout): boolean {
  return (
    getDeviceWorkoutDisplayKey(left) === getDeviceWorkoutDisplayKey(right) || areMirroredWorkouts(left, right)
  )
}

function countPresent(values: (number | null | undefined)[]): number {
  return values.filter(isGiven).length
}
