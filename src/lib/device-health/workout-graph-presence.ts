/** Whether a workout has anything to draw, without building it. */
import type { DeviceWorkout } from '../../types/device-health'
import { isGiven } from '../guards'
import { remember } from '../remember'
import { getDeviceWorkoutRawHeartRateZones } from './heart-rate-zones'
import { getDeviceWorkoutPaceSeconds, getWatchWorkoutWindowSamples } from './workout-graph-series'
import type { WatchWorkoutDetailContext } from './workout-metrics'
import { hasWorkoutSummaryHeartRate } from './workout-summary-heart-rate'

/** So many samples tell whether a workout has any figures. */
const LOOKED_AT = 48

/**
 * Drawing needs two values of the same kind, so the search stops as soon as one kind reaches two.
 */
export function hasDeviceWorkoutGraph(
  workout: DeviceWorkout,
  context?: WatchWorkoutDetailContext | null,
): boolean {
  if (hasWorkoutSummaryHeartRate(workout)) return true
  // One counter per kind, in the order of the values below. A sample with only a heart rate and
  // one with only oxygen give [1, 0, 0, 1], which is not enough.
  const counts = [0, 0, 0, 0]
  for (const sample of workout.samples) {
    const values = [
      sample.heartRateBpm,
      getDeviceWorkoutPaceSeconds(sample),
      sample.speedMetersPerSecond,
      sample.oxygenSaturationPercent,
    ]
    for (const [kind, value] of values.entries()) {
      if (!isGiven(value)) continue
      counts[kind] = (counts[kind] ?? 0) + 1
      if (counts[kind] === 2) return true
    }
  }
  // Only now are the samples of the context considered, limited to the window of the workout.
  if (!context) return false
  const { heartRateSamples, oxygenSamples, stressSamples } = context
  return [heartRateSamples, oxygenSamples, stressSamples].some(
    samples => getWatchWorkoutWindowSamples(workout, samples).length > 1,
  )
}

/** For long lists of workouts, whose samples may still be on the server. */
export const hasDeviceWorkoutGraphSummary = remember((workout: DeviceWorkout) => {
  if (getDeviceWorkoutRawHeartRateZones(workout).length > 0 || hasWorkoutSummaryHeartRate(workout))
    return true
  const { sampleCount, samples } = workout
  // With no samples loaded, the declared count has to decide; a missing count means no graph.
  if (samples.length === 0) return (sampleCount ?? 0) > 1
  // A single loaded sample may be part of a longer series, so it is ruled out only if the count
  // confirms that there are no more.
  if (samples.length === 1 && isGiven(sampleCount) && sampleCount <= 1) return false
  // One figure among the first 48 samples is enough here, a looser test than the two of a kind
  // above, which keeps the work per workout small.
  return samples
    .slice(0, LOOKED_AT)
    .some(({ heartRateBpm, oxygenSaturationPercent, speedMetersPerSecond, paceSecondsPerKm }) =>
      isGiven(heartRateBpm ?? oxygenSaturationPercent ?? speedMetersPerSecond ?? paceSecondsPerKm),
    )
})
