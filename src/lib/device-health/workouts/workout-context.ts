/** What the rest of the day adds to a workout, and whether its own points are here yet. */
import type { DeviceHealthSampleMetric, DeviceWorkout } from '../../../types/device-health'
import type { HasSnapshot } from '../../../types/snapshot'
import { isGiven } from '../../guards'
import { getDeviceHealthSamplesForDate, getDeviceHealthSummaryForDate } from '../day/device-health-day'
import type { WatchWorkoutDetailContext } from './workout-metrics'
import { hasWorkoutSummaryHeartRate } from './workout-summary-heart-rate'

/** The day's samples of what the workout has not measured itself. */
export function getWatchWorkoutDetailContext(
  state: HasSnapshot,
  athleteId: string | null | undefined,
  workout: DeviceWorkout,
): WatchWorkoutDetailContext {
  const carried = findCarriedMeasures(workout)
  const readDay = (metric: DeviceHealthSampleMetric, isCarried: boolean) =>
    isCarried ? [] : getDeviceHealthSamplesForDate(state, athleteId, workout.entryDate, metric)
  return {
    heartRateSamples: readDay('heart_rate', carried.heartRate),
    oxygenSamples: readDay('oxygen_saturation', carried.oxygen),
    stressSamples: readDay('stress', carried.heartRate || carried.oxygen || carried.movement),
    summary: getDeviceHealthSummaryForDate(state, athleteId, workout.entryDate),
  }
}

/** One value draws no line, so two of a kind are asked for. */
function findCarriedMeasures(workout: DeviceWorkout): Record<'heartRate' | 'oxygen' | 'movement', boolean> {
  const counts = { heartRate: hasWorkoutSummaryHeartRate(workout) ? 2 : 0, oxygen: 0, movement: 0 }
  for (const sample of workout.samples) {
    if (isGiven(sample.heartRateBpm)) counts.heartRate += 1
    if (isGiven(sample.oxygenSaturationPercent)) counts.oxygen += 1
    if (isGiven(sample.paceSecondsPerKm ?? sample.speedMetersPerSecond)) counts.movement += 1
    if (Math.min(counts.heartRate, counts.oxygen, counts.movement) > 1) break
  }
  return { heartRate: counts.heartRate > 1, oxygen: counts.oxygen > 1, movement: counts.movement > 1 }
}

/** The phone keeps workouts without their points; the server sends them when the workout is opened. */
export function areDeviceWorkoutSamplesMissing({
  sampleCount,
  samples,
}: Pick<DeviceWorkout, 'sampleCount' | 'samples'>): boolean {
  return samples.length < (sampleCount ?? 0)
}
