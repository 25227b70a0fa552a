/**
 * Selects which records of a workout are shown. There can be several records of one workout: from different
 * providers, or copies from the same provider.
 */
import type { DeviceHealthDailySummary, DeviceWorkout } from '../../../types/device-health'
import { compareText } from '../../compare-text'
import { isDefined } from '../../guards'
import { groupBy } from '../../lists'
import { memoize } from '../../memoize'
import { isPositiveNumber } from '../../text'
import { fillWorkoutFromRecord } from './filled-workout'
import { areMirroredWorkouts } from './mirrored-workouts'
import {
  getShownWatchWorkoutDistanceMeters,
  getTrustedWatchWorkoutActiveCalories,
  getTrustedWatchWorkoutDistanceMeters,
} from './watch-workout-values'
import { getWorkoutMinutes, getWorkoutTotals, isSameWorkoutOfOtherProvider } from './workout-records'

/** Ids of the workouts that are linked to the training plan. */
type LinkedIds = ReadonlySet<string | undefined>
const NO_LINKS: LinkedIds = new Set()

/**
 * Returns the records of only one provider for each workout: the provider whose record is linked to the
 * training plan, or else the provider with the most complete records. Fills in missing values from the other
 * records of the workout.
 */
export function dedupeDeviceWorkoutsForDisplay(
  workouts: readonly DeviceWorkout[],
  linkedIds = NO_LINKS,
): DeviceWorkout[] {
  const records = removeProviderCopies(workouts, linkedIds)
  const groups = [...groupWorkoutsByDay(records).values()].flatMap(groupRecordsByWorkout)
  const shown = new Set(groups.flatMap(group => selectBestProvider(group, linkedIds)))
  return records.filter(workout => shown.has(workout)).map(workout => fillMissingValues(workout, workouts))
}

/** Fills in the values that `workout` lacks from other records of the same workout. */
export function fillMissingValues(workout: DeviceWorkout, records: readonly DeviceWorkout[]): DeviceWorkout {
  const recordsOfDay = groupWorkoutsByDay(records).get(getDayKey(workout)) ?? []
  const others = recordsOfDay.filter(other => other !== workout && isSameWorkout(other, workout))
  return others.reduce(fillWorkoutFromRecord, workout)
}

const getDayKey = ({ athleteId, entryDate }: DeviceWorkout) => `${athleteId}|${entryDate}`

const groupWorkoutsByDay = memoize((workouts: readonly DeviceWorkout[]) => groupBy(workouts, getDayKey))

function groupRecordsByWorkout(workouts: readonly DeviceWorkout[]): DeviceWorkout[][] {
  let groups: DeviceWorkout[][] = []
  for (const workout of workouts) {
    const matches = (group: DeviceWorkout[]) =>
      group.some(other => isSameWorkoutOfOtherProvider(other, workout))
    const matchingGroups = groups.filter(matches)
    groups = [...groups.filter(group => !matchingGroups.includes(group)), [...matchingGroups.flat(), workout]]
  }
  return groups
}

/**
 * The longest expected duration of a workout. A provider is selected only if it has measured half of the
 * workout. A recording that was not stopped in time would make this half too long.
 */
const USUAL_WORKOUT_MINUTES = 90

/**
 * Returns the records of the best provider. Ignores providers that measured only a small part of the workout,
 * for example a phone that recorded a walk during the training. Linked records are never ignored.
 */
function selectBestProvider(records: readonly DeviceWorkout[], linkedIds: LinkedIds): DeviceWorkout[] {
  const recordsByProvider = [...groupBy(records, ({ provider }) => provider).values()]
  const expectedMinutes = Math.min(
    USUAL_WORKOUT_MINUTES,
    Math.max(...recordsByProvider.map(countMeasuredMinutes)),
  )
  const coversWorkout = (candidate: DeviceWorkout[]) =>
    hasLinkedRecord(candidate, linkedIds) || countMeasuredMinutes(candidate) >= expectedMinutes / 2
  return recordsByProvider
    .filter(coversWorkout)
    .reduce((best, candidate) => (isPreferredOver(candidate, best, linkedIds) ? candidate : best))
}

const countMeasuredMinutes = (workouts: readonly DeviceWorkout[]): number =>
  workouts
    .filter(
      ({ averageHeartRateBpm, sampleCount }) =>
        isDefined(averageHeartRateBpm) || isPositiveNumber(sampleCount),
    )
    .map(getWorkoutMinutes)
    .filter(isPositiveNumber)
    .reduce((total, minutes) => total + minutes, 0)

/**
 * Removes copies that the same provider has stored of a workout. Keeps the linked copy, or else the most
 * complete one, at the position of the first. Records of different providers stay.
 */
function removeProviderCopies(workouts: readonly DeviceWorkout[], linkedIds: LinkedIds): DeviceWorkout[] {
  const slots: Slot[] = []
  const slotsByKey = new Map<string, Slot[]>()
  for (const workout of workouts) {
    // Groups the workouts by values that all copies share, so that each workout is compared with only a few
    // others.
    const key = [workout.athleteId, workout.entryDate, workout.provider, workout.workoutType].join('|')
    const candidates = slotsByKey.get(key) ?? []
    const existing = candidates.find(slot => isSameProviderCopy(slot.workout, workout))
    if (!existing) {
      const slot = { workout }
      slots.push(slot)
      candidates.push(slot)
      slotsByKey.set(key, candidates)
    } else if (isPreferredOver([workout], [existing.workout], linkedIds)) {
      existing.workout = workout
    }
  }
  return slots.map(slot => slot.workout)
}

interface Slot {
  workout: DeviceWorkout
}

/**
 * Recalculates the workout totals of the day from its records, even if the totals become lower. Returns the
 * day unchanged while there are fewer records than the day's `workout.count`.
 */
export function recalculateWorkoutTotals<Day extends Pick<DeviceHealthDailySummary, 'workout'>>(
  day: Day,
  records: readonly DeviceWorkout[],
  linkedIds = NO_LINKS,
): Day {
  const isComplete = records.length > 0 && records.length >= (day.workout?.count ?? 0)
  if (!isComplete) return day
  const shown = dedupeDeviceWorkoutsForDisplay(records, linkedIds).map(workout => ({
    ...workout,
    activeCalories: getTrustedWatchWorkoutActiveCalories(workout),
    distanceMeters: getShownWatchWorkoutDistanceMeters(workout),
  }))
  return { ...day, workout: getWorkoutTotals(shown) }
}

/** Like `dedupeDeviceWorkoutsForDisplay`, but sorted by start. */
export function getDisplayDeviceWorkoutsForDateItems(
  workouts: readonly DeviceWorkout[],
  linkedIds = NO_LINKS,
): DeviceWorkout[] {
  return dedupeDeviceWorkoutsForDisplay(workouts, linkedIds).sort((left, right) =>
    compareText(left.startTime, right.startTime),
  )
}

/** Returns a key that is the same for all copies of a workout that one provider has stored. */
export const getDeviceWorkoutDisplayKey = memoize((workout: DeviceWorkout) => {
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

export const getDeviceWorkoutCompletenessScore = memoize((workout: DeviceWorkout) => {
  const files = workout.rawPayload?.['files']
  const values = [workout.activeCalories, workout.distanceMeters, workout.averageHeartRateBpm]
  const limits = [workout.maxHeartRateBpm, workout.minHeartRateBpm]
  return (
    (workout.sampleCount ?? 0) * 4 +
    (Array.isArray(files) ? files.length : 0) * 3 +
    countPresent(values) * 2 +
    countPresent(limits)
  )
})

/**
 * True if `workouts` should be shown instead of `current`: linked records win, then more complete ones, then
 * `workouts`.
 */
function isPreferredOver(
  workouts: readonly DeviceWorkout[],
  current: readonly DeviceWorkout[],
  linkedIds: LinkedIds,
): boolean {
  const isLinked = hasLinkedRecord(workouts, linkedIds)
  if (isLinked !== hasLinkedRecord(current, linkedIds)) return isLinked
  const rate = (records: readonly DeviceWorkout[]) =>
    records.reduce((score, workout) => score + getDeviceWorkoutCompletenessScore(workout), 0)
  return rate(workouts) >= rate(current)
}

const hasLinkedRecord = (workouts: readonly DeviceWorkout[], linkedIds: LinkedIds): boolean =>
  workouts.some(({ id }) => linkedIds.has(id))

/** True if both records describe the same workout. */
export function isSameWorkout(left: DeviceWorkout, right: DeviceWorkout): boolean {
  return isSameProviderCopy(left, right) || isSameWorkoutOfOtherProvider(left, right)
}

function isSameProviderCopy(left: DeviceWorkout, right: DeviceWorkout): boolean {
  return (
    getDeviceWorkoutDisplayKey(left) === getDeviceWorkoutDisplayKey(right) || areMirroredWorkouts(left, right)
  )
}

function countPresent(values: (number | null | undefined)[]): number {
  return values.filter(isDefined).length
}
