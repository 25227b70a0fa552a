/** Collects the data of a day that can replace missing samples of a workout. */
import type { DeviceHealthSampleMetric, DeviceWorkout } from '../../../types/device-health'
import type { HasSnapshot } from '../../../types/snapshot'
import { isDefined } from '../../guards'
import { getDeviceHealthSamplesForDate, getDeviceHealthSummaryForDate } from '../day/device-health-day'
import type { WatchWorkoutDetailContext } from './workout-metrics'
import { hasWorkoutSummaryHeartRate } from './workout-summary-heart-rate'

/**
 * Returns the summary of the day and its samples for metrics that the workout has not recorded itself.
 * Contains stress samples only if the workout has recorded no metric at all.
 */
export function getWatchWorkoutDetailContext(
  state: HasSnapshot,
  athleteId: string | null | undefined,
  workout: DeviceWorkout,
): WatchWorkoutDetailContext {
  const recorded = findRecordedMetrics(workout)
  const readDay = (metric: DeviceHealthSampleMetric, isRecorded: boolean) =>
    isRecorded ? [] : getDeviceHealthSamplesForDate(state, athleteId, workout.entryDate, metric)
  return {
    heartRateSamples: readDay('heart_rate', recorded.heartRate),
    oxygenSamples: readDay('oxygen_saturation', recorded.oxygen),
    stressSamples: readDay('stress', recorded.heartRate || recorded.oxygen || recorded.movement),
    summary: getDeviceHealthSummaryForDate(state, athleteId, workout.entryDate),
  }
}

/**
 * True for the metrics of which the workout has at least two values, because a chart needs two to draw a
 * line.
 */
function findRecordedMetrics(workout: DeviceWorkout): Record<'heartRate' | 'oxygen' | 'movement', boolean> {
  const counts = { heartRate: hasWorkoutSummaryHeartRate(workout) ? 2 : 0, oxygen: 0, movement: 0 }
  for (const sample of workout.samples) {
    if (isDefined(sample.heartRateBpm)) counts.heartRate += 1
    if (isDefined(sample.oxygenSaturationPercent)) counts.oxygen += 1
    if (isDefined(sample.paceSecondsPerKm ?? sample.speedMetersPerSecond)) counts.movement += 1
    if (Math.min(counts.heartRate, counts.oxygen, counts.movement) > 1) break
  }
  return { heartRate: counts.heartRate > 1, oxygen: counts.oxygen > 1, movement: counts.movement > 1 }
}

/**
 * True if the samples are still on the server. Workouts are stored without samples, which are loaded when the
 * user opens the workout.
 */
export function areDeviceWorkoutSamplesMissing({
  sampleCount,
  samples,
}: Pick<DeviceWorkout, 'sampleCount' | 'samples'>): boolean {
  return samples.length < (sampleCount ?? 0)
}
