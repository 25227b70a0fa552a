/** The heart rate of a workout whose watch gave no points: three figures, and the line that they allow. */
import type { DeviceWorkout } from '../../types/device-health'
import type { WorkoutGraphPoint, WorkoutValueStats } from './graph-samples'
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
export function buildDeviceWorkoutSummaryHeartRateSamples(workout: DeviceWorkout): WorkoutGraphPoint[] {
  const { avg, min, max } = getDeviceWorkoutSummaryHeartRateStats(workout)
  const middle = avg ?? min ?? max
  if (middle === null) return []
  const start = getDeviceWorkoutGraphTime(workout.startTime)
  const end = getDeviceWorkoutGraphTime(workout.endTime)
  if (start === null || end === null || end <= start)
    return [{ sampleTime: workout.startTime, value: middle }]

  const [lowest, highest] = [min ?? middle, max ?? middle]
  const toPoint = (time: number, value: number) => ({ sampleTime: new Date(time).toISOString(), value })
  return [
    toPoint(start, lowest),
    toPoint((start + end) / 2, Math.max(lowest, Math.min(highest, 3 * middle - lowest - highest))),
    toPoint(end, highest),
  ]
}
