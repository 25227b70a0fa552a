/**
 * A health write takes the place of one that still waits for the same day and source. What only that one holds goes
 * along: by noon a phone may have forgotten the night, and the watch of the morning may have been exchanged.
 */
import { getLocalDayBounds } from '../../lib/dates'
import { mergeDeviceHealthSummaryForStorage } from '../../lib/device-health/merge/device-health-merge'
import { joinWorkouts } from '../../lib/device-health/workouts/one-training'
import { loadQueue } from '../../storage/local-store'
import { isHeldByWatch } from '../../storage/queued-action'
import { keepSound } from '../../storage/sound-fields'
import { isSample, isWorkout } from '../../storage/sound-snapshot'
import { unpackQueuedPoints } from '../../storage/waiting-points'
import { listWaitingWrites } from '../../sync/related-writes'
import type { DeviceHealthPayload, DeviceWorkout, DeviceWorkoutsPayload } from '../../types/device-health'

export function joinWaitingDay(
  reading: DeviceHealthPayload,
  ownerId: string | undefined,
): DeviceHealthPayload {
  const [waiting] = listWaitingWrites(loadQueue(), 'device-health', reading, ownerId)
  if (!waiting) return reading
  const former = { ...reading, ...waiting.body }
  const day: DeviceHealthPayload = mergeDeviceHealthSummaryForStorage(former, reading)
  if (!isHeldByWatch(waiting)) return day
  const samples = addMissing(
    reading.samples ?? [],
    keepSound(former.samples ?? [], isSample),
    ({ metric, sampledAt }) => `${metric} ${sampledAt}`,
  )
  return { ...day, samples }
}

/**
 * A health store gives every workout of the day each time, and what its owner has deleted there is gone. Of a day that was
 * read in another time zone it gives another part.
 */
export function joinWaitingWorkouts(
  reading: DeviceWorkoutsPayload,
  ownerId: string | undefined,
): DeviceWorkoutsPayload {
  const [waiting] = listWaitingWrites(loadQueue(), 'device-workouts', reading, ownerId)
  if (!waiting) return reading
  const former = keepSound({ ...reading, ...unpackQueuedPoints(waiting).body }.workouts, isWorkout).filter(
    workout => isHeldByWatch(waiting) || !touchesDay(workout, reading.entryDate),
  )
  const known = new Map(former.map(workout => [workout.sourceWorkoutId, workout]))
  const joined = reading.workouts.map(workout => {
    const waits = known.get(workout.sourceWorkoutId)
    return waits ? joinWorkouts(waits, workout) : workout
  })
  return { ...reading, workouts: addMissing(joined, former, ({ sourceWorkoutId }) => sourceWorkoutId) }
}

function touchesDay({ endTime, startTime }: DeviceWorkout, date: string): boolean {
  const day = getLocalDayBounds(date)
  return day !== null && Date.parse(startTime) < day.end && Date.parse(endTime) > day.start
}

/** What of these days' trainings the server has yet to hear of, the oldest write first. */
export function listWaitingWorkouts(ownerId: string | undefined): DeviceWorkout[] {
  return loadQueue()
    .filter(({ kind, ownerUserId }) => kind === 'device-workouts' && ownerUserId === ownerId)
    .flatMap(({ body }) => keepSound(Array.isArray(body['workouts']) ? body['workouts'] : [], isWorkout))
}

function addMissing<Item>(
  items: readonly Item[],
  former: readonly Item[],
  readKey: (item: Item) => string,
): Item[] {
  const known = new Set(items.map(readKey))
  return [...items, ...former.filter(item => !known.has(readKey(item)))]
}
