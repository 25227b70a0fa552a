/** The heart rate of a workout whose watch gave no points: three figures, and the line that they allow. */
import type { DeviceWorkout } from '../../types/device-health'
import type { WatchTimedPoint, WorkoutValueStats } from './graph-samples'
import { isPlausibleWorkoutHeartRateBpm, normalizeWorkoutHeartRateBpm } from './heart-rate'
import { getDeviceWorkoutGraphTime } from './workout-time'

/** The workout's own figures; where one is missing, the watch's list of average, lowest and highest. */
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

/** From the lowest to the highest, by way of the value that makes the three come to the average. */
export function buildDeviceWorkoutSummaryHeartRateSamples(workout: DeviceWorkout): WatchTimedPoint[] {
  const { avg, min, max } = getDeviceWorkoutSummaryHeartRateStats(workout)
  const middle = avg ?? min ?? max
  const start = getDeviceWorkoutGraphTime(workout.startTime)
  if (middle === null || start === null) return []
  const end = getDeviceWorkoutGraphTime(workout.endTime)
  if (end === null || end <= start) return [{ sampledAt: start, value: middle }]

  const [lowest, highest] = [min ?? middle, max ?? middle]
  return [
    { sampledAt: start, value: lowest },
    {
      sampledAt: (start + end) / 2,
      value: Math.max(lowest, Math.min(highest, 3 * middle - lowest - highest)),
    },
    { sampledAt: end, value: highest },
  ]
}
