/**
 * Merges new health data with a pending write of the same day and source. The new write replaces the pending
 * one, which may contain data that can't be read again: the phone may no longer return the sleep of the last
 * night, or another watch may be linked.
 */
import { getLocalDayBounds } from '../../lib/dates'
import { keepNightInsteadOfNap } from '../../lib/device-health/day/device-health-sleep'
import { mergeDeviceHealthSummaryForStorage } from '../../lib/device-health/merge/device-health-merge'
import { findStoredWorkoutDate } from '../../lib/device-health/workouts/stored-workout-date'
import { mergeWorkouts } from '../../lib/device-health/workouts/workout-records'
import { loadQueue } from '../../storage/local-store'
import { isFromLinkedWatch } from '../../storage/queued-action'
import { unpackQueuedSamples } from '../../storage/queued-samples'
import { filterValid } from '../../storage/valid-fields'
import { isSample, isWorkout } from '../../storage/valid-snapshot'
import { listPendingWritesOfRecord } from '../../sync/related-writes'
import type { DeviceHealthPayload, DeviceWorkout, DeviceWorkoutsPayload } from '../../types/device-health'
import type { AppState } from '../common/state'

/**
 * Merges a day summary with the pending one. Adds the samples of the pending one only if they come from a
 * linked watch.
 */
export function mergeWithPendingDay(
  payload: DeviceHealthPayload,
  ownerId: string | undefined,
): DeviceHealthPayload {
  const [pendingWrite] = listPendingWritesOfRecord(loadQueue(), 'device-health', payload, ownerId)
  if (!pendingWrite) return payload
  const pendingDay = { ...payload, ...pendingWrite.body }
  if (!isFromLinkedWatch(pendingWrite)) return mergeDeviceHealthSummaryForStorage(pendingDay, payload)
  const sleep = keepNightInsteadOfNap(payload.sleep, pendingDay.sleep)
  const day = mergeDeviceHealthSummaryForStorage(pendingDay, { ...payload, sleep })
  const samples = addMissing(
    payload.samples ?? [],
    filterValid(pendingDay.samples ?? [], isSample),
    ({ metric, sampledAt }) => `${metric} ${sampledAt}`,
  )
  return { ...day, samples }
}

/**
 * Adds the workouts of a pending write. A pending workout from a health store is added only if it is from
 * another day: the store returns all workouts of a day, so it has deleted those that are missing now.
 */
export function mergeWithPendingWorkouts(
  payload: DeviceWorkoutsPayload,
  ownerId: string | undefined,
): DeviceWorkoutsPayload {
  const [pendingWrite] = listPendingWritesOfRecord(loadQueue(), 'device-workouts', payload, ownerId)
  if (!pendingWrite) return payload
  const readDay = payload.workouts[0]?.entryDate ?? payload.entryDate
  const pendingWorkouts = filterValid(
    { ...payload, ...unpackQueuedSamples(pendingWrite).body }.workouts,
    isWorkout,
  ).filter(workout => isFromLinkedWatch(pendingWrite) || !overlapsDay(workout, readDay))
  const pendingById = new Map(pendingWorkouts.map(workout => [workout.sourceWorkoutId, workout]))
  const mergedWorkouts = payload.workouts.map(workout => {
    const pendingWorkout = pendingById.get(workout.sourceWorkoutId)
    return pendingWorkout ? mergeWorkouts(pendingWorkout, workout) : workout
  })
  return {
    ...payload,
    workouts: addMissing(mergedWorkouts, pendingWorkouts, ({ sourceWorkoutId }) => sourceWorkoutId),
  }
}

function overlapsDay({ endTime, startTime }: DeviceWorkout, date: string): boolean {
  const day = getLocalDayBounds(date)
  return day !== null && Date.parse(startTime) < day.end && Date.parse(endTime) > day.start
}

/**
 * Returns a function that finds the date of a workout: the date under which the workout is already stored or
 * queued, or else its own `entryDate`.
 */
export function createWorkoutDateFinder({ data, session }: Pick<AppState, 'data' | 'session'>) {
  const athleteId = session.user?.athleteId ?? ''
  const withAthleteId = (workout: DeviceWorkout) => ({ ...workout, athleteId })
  const queuedWorkouts = loadQueue()
    .filter(({ kind, ownerUserId }) => kind === 'device-workouts' && ownerUserId === session.user?.id)
    .flatMap(({ body }) => filterValid(Array.isArray(body['workouts']) ? body['workouts'] : [], isWorkout))
  const storedWorkouts = [...data.deviceWorkouts, ...queuedWorkouts.map(withAthleteId)]
  return (workout: DeviceWorkout): string => findStoredWorkoutDate(storedWorkouts, withAthleteId(workout))
}

function addMissing<Item>(
  items: readonly Item[],
  candidates: readonly Item[],
  getKey: (item: Item) => string,
): Item[] {
  const existingKeys = new Set(items.map(getKey))
  return [...items, ...candidates.filter(item => !existingKeys.has(getKey(item)))]
}
