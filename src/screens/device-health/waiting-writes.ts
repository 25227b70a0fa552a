/**
 * A health write takes the place of one that still waits for the same day and source. What only that one holds goes
 * along: by noon a phone may have forgotten the night, and the watch of the morning may have been exchanged.
 */
import { getLocalDayBounds } from '../../lib/dates'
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

export function joinWaitingDay(
  reading: DeviceHealthPayload,
  ownerId: string | undefined,
): DeviceHealthPayload {
  const [waiting] = listPendingWritesOfRecord(loadQueue(), 'device-health', reading, ownerId)
  if (!waiting) return reading
  const former = { ...reading, ...waiting.body }
  const day: DeviceHealthPayload = mergeDeviceHealthSummaryForStorage(former, reading)
  if (!isFromLinkedWatch(waiting)) return day
  const samples = addMissing(
    reading.samples ?? [],
    filterValid(former.samples ?? [], isSample),
    ({ metric, sampledAt }) => `${metric} ${sampledAt}`,
  )
  return { ...day, samples }
}

/**
 * A health store gives every workout of the day that is read, and what its owner has deleted there is gone. The same day has
 * other workouts in another time zone, and some of them stand on the day before.
 */
export function joinWaitingWorkouts(
  reading: DeviceWorkoutsPayload,
  ownerId: string | undefined,
): DeviceWorkoutsPayload {
  const [waiting] = listPendingWritesOfRecord(loadQueue(), 'device-workouts', reading, ownerId)
  if (!waiting) return reading
  const readDay = reading.workouts[0]?.entryDate ?? reading.entryDate
  const former = filterValid({ ...reading, ...unpackQueuedSamples(waiting).body }.workouts, isWorkout).filter(
    workout => isFromLinkedWatch(waiting) || !touchesDay(workout, readDay),
  )
  const known = new Map(former.map(workout => [workout.sourceWorkoutId, workout]))
  const joined = reading.workouts.map(workout => {
    const waits = known.get(workout.sourceWorkoutId)
    return waits ? mergeWorkouts(waits, workout) : workout
  })
  return { ...reading, workouts: addMissing(joined, former, ({ sourceWorkoutId }) => sourceWorkoutId) }
}

function touchesDay({ endTime, startTime }: DeviceWorkout, date: string): boolean {
  const day = getLocalDayBounds(date)
  return day !== null && Date.parse(startTime) < day.end && Date.parse(endTime) > day.start
}

/** Finds the day under which the phone has a training already, on the server or waiting for it, the oldest write first. */
export function createDayFinder({ data, session }: Pick<AppState, 'data' | 'session'>) {
  const athleteId = session.user?.athleteId ?? ''
  const toOwn = (workout: DeviceWorkout) => ({ ...workout, athleteId })
  const waiting = loadQueue()
    .filter(({ kind, ownerUserId }) => kind === 'device-workouts' && ownerUserId === session.user?.id)
    .flatMap(({ body }) => filterValid(Array.isArray(body['workouts']) ? body['workouts'] : [], isWorkout))
  const known = [...data.deviceWorkouts, ...waiting.map(toOwn)]
  return (workout: DeviceWorkout): string => findStoredWorkoutDate(known, toOwn(workout))
}

function addMissing<Item>(
  items: readonly Item[],
  former: readonly Item[],
  readKey: (item: Item) => string,
): Item[] {
  const known = new Set(items.map(readKey))
  return [...items, ...former.filter(item => !known.has(readKey(item)))]
}
