/**
 * Fills in the values that a workout record lacks from another record of the same workout. For example, a
 * watch may lack the calories that the phone's health store has, and the health store may lack samples.
 */
import type { DeviceWorkout } from '../../../types/device-health'
import { memoize } from '../../memoize'
import { isPositiveNumber } from '../../text'
import {
  getTrustedWatchWorkoutActiveCalories,
  getTrustedWatchWorkoutDistanceMeters,
} from './watch-workout-values'
import { coverSameTime } from './workout-records'

/**
 * Fills in missing values of `workout` from `other`, unless one of them covers only a part of the workout.
 * Returns the same object for the same two records, so that results cached for this object stay valid.
 */
export function fillWorkoutFromRecord(workout: DeviceWorkout, other: DeviceWorkout): DeviceWorkout {
  return coverSameTime(workout, other) ? fillFrom(workout)(other) : workout
}

const fillFrom = memoize((workout: DeviceWorkout) =>
  memoize((other: DeviceWorkout): DeviceWorkout => {
    // Takes the minimum and maximum heart rate from the record with the samples: samples outside this range
    // are not shown.
    const useOtherSamples = !hasSampleSeries(workout) && hasSampleSeries(other)
    const [preferred, fallback] = useOtherSamples ? [other, workout] : [workout, other]
    return {
      ...workout,
      activeCalories: preferPositive(workout.activeCalories, getTrustedWatchWorkoutActiveCalories(other)),
      averageHeartRateBpm: preferPositive(preferred.averageHeartRateBpm, fallback.averageHeartRateBpm),
      distanceMeters: preferPositive(workout.distanceMeters, getTrustedWatchWorkoutDistanceMeters(other)),
      durationMinutes: preferPositive(workout.durationMinutes, other.durationMinutes),
      maxHeartRateBpm: preferPositive(preferred.maxHeartRateBpm, fallback.maxHeartRateBpm),
      minHeartRateBpm: preferPositive(preferred.minHeartRateBpm, fallback.minHeartRateBpm),
      rawPayload: fillRawPayload(workout, other),
      ...(useOtherSamples && { sampleCount: other.sampleCount ?? 0, samples: other.samples }),
    }
  }),
)

/** True if the workout has at least two samples, which may still be on the server. */
const hasSampleSeries = ({ sampleCount = 0, samples }: DeviceWorkout): boolean =>
  Math.max(sampleCount, samples.length) > 1

/**
 * Returns `own`, or `other` if `own` is null or 0, because providers write 0 for values that they have not
 * measured.
 */
const preferPositive = (own: number | null, other: number | null): number | null =>
  isPositiveNumber(own) ? own : (other ?? own)

/**
 * Fills in only the `rawPayload` fields that the screens show. The others describe how the provider recorded
 * the workout.
 */
function fillRawPayload(workout: DeviceWorkout, other: DeviceWorkout): DeviceWorkout['rawPayload'] {
  const fields = ['spo2Average', 'steps', 'workoutSummary'].flatMap(name => {
    const value = workout.rawPayload?.[name] ?? other.rawPayload?.[name]
    return value === undefined || value === null ? [] : [[name, value]]
  })
  return fields.length > 0 ? { ...workout.rawPayload, ...Object.fromEntries(fields) } : workout.rawPayload
}
