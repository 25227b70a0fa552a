/**
 * A training is one thing, whoever recorded it and however often it is read: a record adds to what is known of it and
 * takes nothing away, and the totals of a day are worked out from its trainings.
 */
import type { DeviceWorkout, DeviceWorkoutSample, WorkoutSummary } from '../../../types/device-health'
import { isFiniteNumber, isGiven, isRecord } from '../../guards'
import { isPositiveNumber } from '../../text'

const MINUTE_MS = 60_000
/** Whatever a damaged figure says. */
export const LONGEST_WORKOUT_MINUTES = 1440
/** A longer record may be one that nobody has stopped, with the other trainings of the day in it. */
const MANY_HOURS_MS = 4 * 60 * MINUTE_MS

type Time = Pick<DeviceWorkout, 'athleteId' | 'provider' | 'startTime' | 'endTime'>

/**
 * Whether two sources have recorded the same training, as a whole or a part of it: nobody does two at a time. A record
 * of many hours shares most of them. Of one source, each record is a training of its own.
 */
export function isSameTraining(left: Time, right: Time): boolean {
  if (left.athleteId !== right.athleteId || left.provider === right.provider) return false
  const { longer, shared, shorter } = compareTimes(left, right)
  return shared >= (longer > MANY_HOURS_MS ? longer : shorter) / 2
}

/** Whether each record of a training tells of nearly all of it, and not of a part. */
export function areBothWhole(left: Time, right: Time): boolean {
  const { longer, shared } = compareTimes(left, right)
  return shared >= longer * 0.8
}

/** In milliseconds. An unreadable moment gives NaN, which fails every comparison. */
function compareTimes(left: Time, right: Time): Record<'longer' | 'shared' | 'shorter', number> {
  const starts = [left, right].map(({ startTime }) => Date.parse(startTime))
  const ends = [left, right].map(({ endTime }) => Date.parse(endTime))
  const lengths = ends.map((end, index) => end - (starts[index] ?? end))
  return {
    longer: Math.max(...lengths),
    shared: Math.min(...ends) - Math.max(...starts),
    shorter: Math.min(...lengths),
  }
}

export type WorkoutRecord = Omit<DeviceWorkout, 'samples'>

/**
 * What two records of one source make together: the later one, with what only the former knows. What is left of a
 * training whose files are half gone stands behind the whole of it, whichever comes first.
 */
export function joinWorkoutRecords<Workout extends WorkoutRecord>(
  known: WorkoutRecord,
  incoming: Workout,
): Workout {
  const isRest = countWholeness(incoming) < countWholeness(known)
  const joined = { ...incoming, ...(isRest ? fillGaps(known, incoming) : fillGaps(incoming, known)) }
  // When it was read, and into which files, is no part of the training.
  const { syncedAt, rawPayload } = incoming
  const directWatchRawCacheId = rawPayload?.['directWatchRawCacheId'] ?? null
  return {
    ...joined,
    syncedAt,
    rawPayload: directWatchRawCacheId ? { ...joined.rawPayload, directWatchRawCacheId } : joined.rawPayload,
  }
}

/** A training that its watch has summed up goes before any number of its files. */
function countWholeness({ rawPayload }: WorkoutRecord): number {
  const { files, workoutSummary } = rawPayload ?? {}
  const isSummedUp =
    !isRecord(workoutSummary) || isGiven(workoutSummary['startTime'] ?? workoutSummary['durationMinutes'])
  return (isSummedUp ? 1000 : 0) + (Array.isArray(files) ? files.length : 0)
}

/** The record with the other's value wherever its own is null. */
export function fillGaps<Filled extends object>(record: Filled, other: object): Filled {
  const filled = Object.entries(record).map(([name, value]) => {
    const known: unknown = Reflect.get(other, name)
    return [name, isRecord(value) && isRecord(known) ? fillGaps(value, known) : (value ?? known ?? null)]
  })
  return Object.fromEntries(filled)
}

/** The fuller curve, and what the other has measured in minutes that it lacks. */
export function joinWorkoutSamples(
  known: readonly DeviceWorkoutSample[],
  incoming: readonly DeviceWorkoutSample[],
): DeviceWorkoutSample[] {
  const [fuller, other] = incoming.length < known.length ? [known, incoming] : [incoming, known]
  if (other.length === 0) return [...fuller]
  const readMinute = ({ sampleTime }: DeviceWorkoutSample) => Math.floor(Date.parse(sampleTime) / MINUTE_MS)
  const minutes = new Set(fuller.map(readMinute))
  const others = new Map(other.map(sample => [Date.parse(sample.sampleTime), sample]))
  const joined = fuller.map(sample => {
    const same = others.get(Date.parse(sample.sampleTime))
    return same ? fillGaps(sample, same) : sample
  })
  return [...joined, ...other.filter(sample => !minutes.has(readMinute(sample)))].sort(
    (left, right) => Date.parse(left.sampleTime) - Date.parse(right.sampleTime),
  )
}

export const joinWorkouts = (known: DeviceWorkout, incoming: DeviceWorkout): DeviceWorkout => ({
  ...joinWorkoutRecords(known, incoming),
  samples: joinWorkoutSamples(known.samples, incoming.samples),
})

type Length = Pick<DeviceWorkout, 'durationMinutes' | 'endTime' | 'startTime'>

/** What the source says, or else from start to end. */
export const getWorkoutMinutes = ({ durationMinutes, endTime, startTime }: Length): number =>
  durationMinutes ?? (Date.parse(endTime) - Date.parse(startTime)) / MINUTE_MS

type Figures = Length &
  Pick<DeviceWorkout, 'activeCalories' | 'averageHeartRateBpm' | 'distanceMeters' | 'maxHeartRateBpm'>

/** Null without a training; a figure that none of them has is null too. */
export function sumUpWorkouts(workouts: readonly Figures[]): WorkoutSummary | null {
  if (workouts.length === 0) return null
  const highest = workouts.map(({ maxHeartRateBpm }) => maxHeartRateBpm).filter(isFiniteNumber)
  return {
    activeCalories: sum(workouts.map(({ activeCalories }) => activeCalories)),
    averageHeartRateBpm: weighHeartRates(workouts),
    count: workouts.length,
    maxHeartRateBpm: highest.length > 0 ? Math.max(...highest) : null,
    totalDistanceMeters: sum(workouts.map(({ distanceMeters }) => distanceMeters)),
    totalDurationMinutes: countTrainedMinutes(workouts),
  }
}

/** What two of them share counts once: a recording that nobody has stopped lies over the next training. */
export function countTrainedMinutes(workouts: readonly Length[]): number | null {
  let endOfLast = Number.NEGATIVE_INFINITY
  const minutes = [...workouts]
    .sort((left, right) => Date.parse(left.startTime) - Date.parse(right.startTime))
    .map(({ durationMinutes, endTime, startTime }) => {
      const [start, end] = [Date.parse(startTime), Date.parse(endTime)]
      const shared = (Math.min(end, endOfLast) - start) / MINUTE_MS
      if (end > endOfLast) endOfLast = end
      return isPositiveNumber(durationMinutes) && isPositiveNumber(shared)
        ? Math.max(0, durationMinutes - shared)
        : durationMinutes
    })
  return sum(minutes)
}

function sum(values: readonly (number | null)[]): number | null {
  const numbers = values.filter(isFiniteNumber)
  return numbers.length > 0 ? numbers.reduce((total, number) => total + number, 0) : null
}

/** A long training counts for more than a short one. */
function weighHeartRates(workouts: readonly Figures[]): number | null {
  let [total, weights] = [0, 0]
  for (const workout of workouts) {
    const { averageHeartRateBpm } = workout
    if (!isFiniteNumber(averageHeartRateBpm)) continue
    const minutes = getWorkoutMinutes(workout)
    const weight = isPositiveNumber(minutes) ? minutes : 1
    total += averageHeartRateBpm * weight
    weights += weight
  }
  return weights > 0 ? Math.round(total / weights) : null
}
