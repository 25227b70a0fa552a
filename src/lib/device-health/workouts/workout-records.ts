/**
 * Compares and merges workout records, and calculates totals. A record is what one provider (a watch or a
 * health store) has stored of a workout, so that a workout can have several records.
 */
import type { DeviceWorkout, DeviceWorkoutSample, WorkoutSummary } from '../../../types/device-health'
import { isDefined, isFiniteNumber, isRecord } from '../../guards'
import { isPositiveNumber } from '../../text'

const MINUTE_MS = 60_000
/** Longer durations are treated as damaged data. */
export const MAX_WORKOUT_MINUTES = 1440
/**
 * Records longer than this may be recordings that nobody has stopped, which cover other workouts of the day
 * too.
 */
const LONG_WORKOUT_MS = 4 * 60 * MINUTE_MS

type WorkoutTimes = Pick<DeviceWorkout, 'athleteId' | 'provider' | 'startTime' | 'endTime'>

/**
 * True if the records come from two providers and overlap by at least half of the shorter one. If the longer
 * one is very long, they must overlap by half of the longer one. Records of the same provider always count as
 * different workouts.
 */
export function isSameWorkoutOfOtherProvider(left: WorkoutTimes, right: WorkoutTimes): boolean {
  if (left.athleteId !== right.athleteId || left.provider === right.provider) return false
  const { longer, shared, shorter } = compareTimes(left, right)
  return shared >= (longer > LONG_WORKOUT_MS ? longer : shorter) / 2
}

/**
 * True if the records overlap by at least 80 % of the longer one, so that neither describes only a part of
 * the workout.
 */
export function coverSameTime(left: WorkoutTimes, right: WorkoutTimes): boolean {
  const { longer, shared } = compareTimes(left, right)
  return shared >= longer * 0.8
}

/**
 * Returns both durations and the overlap in milliseconds. An invalid time gives NaN, which fails every
 * comparison.
 */
function compareTimes(
  left: WorkoutTimes,
  right: WorkoutTimes,
): Record<'longer' | 'shared' | 'shorter', number> {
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
 * Merges two records that one provider has delivered of the same workout. Values of `incoming` win, unless
 * `incoming` is less complete, for example because the watch has already deleted some of its files.
 */
export function mergeWorkoutRecords<Workout extends WorkoutRecord>(
  stored: WorkoutRecord,
  incoming: Workout,
): Workout {
  const isLessComplete = scoreCompleteness(incoming) < scoreCompleteness(stored)
  const merged = {
    ...incoming,
    ...(isLessComplete ? fillNullValues(stored, incoming) : fillNullValues(incoming, stored)),
  }
  // The sync time and the id of the raw data always come from the later record.
  const { syncedAt, rawPayload } = incoming
  const directWatchRawCacheId = rawPayload?.['directWatchRawCacheId'] ?? null
  return {
    ...merged,
    syncedAt,
    rawPayload: directWatchRawCacheId ? { ...merged.rawPayload, directWatchRawCacheId } : merged.rawPayload,
  }
}

/**
 * Returns a higher score if the record was built from more files of the watch. A complete summary by the
 * watch counts more than any number of files.
 */
function scoreCompleteness({ rawPayload }: WorkoutRecord): number {
  const { files, workoutSummary } = rawPayload ?? {}
  const isSummedUp =
    !isRecord(workoutSummary) || isDefined(workoutSummary['startTime'] ?? workoutSummary['durationMinutes'])
  return (isSummedUp ? 1000 : 0) + (Array.isArray(files) ? files.length : 0)
}

/**
 * Returns a copy of `record` in which null values are replaced with those of `other`, also in nested objects.
 */
export function fillNullValues<Filled extends object>(record: Filled, other: object): Filled {
  const filled = Object.entries(record).map(([name, value]) => {
    const otherValue: unknown = Reflect.get(other, name)
    return [
      name,
      isRecord(value) && isRecord(otherValue)
        ? fillNullValues(value, otherValue)
        : (value ?? otherValue ?? null),
    ]
  })
  return Object.fromEntries(filled)
}

/**
 * Returns the longer list of samples, plus samples of the shorter one for the minutes that the longer one
 * lacks.
 */
export function mergeWorkoutSamples(
  stored: readonly DeviceWorkoutSample[],
  incoming: readonly DeviceWorkoutSample[],
): DeviceWorkoutSample[] {
  const [longer, shorter] = incoming.length < stored.length ? [stored, incoming] : [incoming, stored]
  if (shorter.length === 0) return [...longer]
  const readMinute = ({ sampleTime }: DeviceWorkoutSample) => Math.floor(Date.parse(sampleTime) / MINUTE_MS)
  const minutes = new Set(longer.map(readMinute))
  const shorterByTime = new Map(shorter.map(sample => [Date.parse(sample.sampleTime), sample]))
  const merged = longer.map(sample => {
    const match = shorterByTime.get(Date.parse(sample.sampleTime))
    return match ? fillNullValues(sample, match) : sample
  })
  return [...merged, ...shorter.filter(sample => !minutes.has(readMinute(sample)))].sort(
    (left, right) => Date.parse(left.sampleTime) - Date.parse(right.sampleTime),
  )
}

export const mergeWorkouts = (stored: DeviceWorkout, incoming: DeviceWorkout): DeviceWorkout => ({
  ...mergeWorkoutRecords(stored, incoming),
  samples: mergeWorkoutSamples(stored.samples, incoming.samples),
})

type WorkoutDuration = Pick<DeviceWorkout, 'durationMinutes' | 'endTime' | 'startTime'>

/** Returns the duration that the provider reported, or else the time between start and end. */
export const getWorkoutMinutes = ({ durationMinutes, endTime, startTime }: WorkoutDuration): number =>
  durationMinutes ?? (Date.parse(endTime) - Date.parse(startTime)) / MINUTE_MS

type WorkoutValues = WorkoutDuration &
  Pick<DeviceWorkout, 'activeCalories' | 'averageHeartRateBpm' | 'distanceMeters' | 'maxHeartRateBpm'>

/**
 * Calculates the totals of the workouts, or returns null for an empty list. A total is null if none of the
 * workouts has the value.
 */
export function getWorkoutTotals(workouts: readonly WorkoutValues[]): WorkoutSummary | null {
  if (workouts.length === 0) return null
  const highest = workouts.map(({ maxHeartRateBpm }) => maxHeartRateBpm).filter(isFiniteNumber)
  return {
    activeCalories: sum(workouts.map(({ activeCalories }) => activeCalories)),
    averageHeartRateBpm: getAverageHeartRate(workouts),
    count: workouts.length,
    maxHeartRateBpm: highest.length > 0 ? Math.max(...highest) : null,
    totalDistanceMeters: sum(workouts.map(({ distanceMeters }) => distanceMeters)),
    totalDurationMinutes: countWorkoutMinutes(workouts),
  }
}

/**
 * Adds up the durations without counting overlapping time again. A recording that nobody has stopped overlaps
 * the next workout.
 */
export function countWorkoutMinutes(workouts: readonly WorkoutDuration[]): number | null {
  let latestEnd = Number.NEGATIVE_INFINITY
  const minutes = [...workouts]
    .sort((left, right) => Date.parse(left.startTime) - Date.parse(right.startTime))
    .map(({ durationMinutes, endTime, startTime }) => {
      const [start, end] = [Date.parse(startTime), Date.parse(endTime)]
      const shared = (Math.min(end, latestEnd) - start) / MINUTE_MS
      if (end > latestEnd) latestEnd = end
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

/** Returns the average heart rate, weighted by the duration of the workouts. */
function getAverageHeartRate(workouts: readonly WorkoutValues[]): number | null {
  let total = 0
  let weights = 0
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
