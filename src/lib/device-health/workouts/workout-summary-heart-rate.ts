/** Returns the average, minimum and maximum heart rate of workouts without samples. */
import type { DeviceWorkout } from '../../../types/device-health'
import type { WorkoutValueStats } from '../charts/graph-samples'
import { isPlausibleWorkoutHeartRateBpm, normalizeWorkoutHeartRateBpm } from './heart-rate'

/**
 * Returns the values of the workout record. Missing ones are taken from `summaryHeartRateSamples`, where the
 * watch lists average, minimum and maximum.
 */
export function getDeviceWorkoutSummaryHeartRateStats(workout: DeviceWorkout): WorkoutValueStats {
  const [avg = null, min = null, max = null] = readDeviceWorkoutSummaryHeartRateSamples(workout)
  return {
    avg: normalizeWorkoutHeartRateBpm(workout.averageHeartRateBpm) ?? avg,
    min: normalizeWorkoutHeartRateBpm(workout.minHeartRateBpm) ?? min,
    max: normalizeWorkoutHeartRateBpm(workout.maxHeartRateBpm) ?? max,
  }
}

export function readDeviceWorkoutSummaryHeartRateSamples({
  rawPayload,
}: Pick<DeviceWorkout, 'rawPayload'>): number[] {
  const rates = rawPayload?.['summaryHeartRateSamples']
  return Array.isArray(rates) ? rates.filter(isPlausibleWorkoutHeartRateBpm) : []
}

export function hasWorkoutSummaryHeartRate(workout: DeviceWorkout): boolean {
  const { avg, min, max } = getDeviceWorkoutSummaryHeartRateStats(workout)
  return (avg ?? min ?? max) !== null
}
