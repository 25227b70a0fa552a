/** Whether a workout has anything to draw, without building it. */
import type { DeviceWorkout, DeviceWorkoutSample } from '../../../types/device-health'
import { isGiven } from '../../guards'
import { remember } from '../../remember'
import { getDeviceWorkoutRawHeartRateZones } from '../workouts/heart-rate-zones'
import type { WatchWorkoutDetailContext } from '../workouts/workout-metrics'
import { hasWorkoutSummaryHeartRate } from '../workouts/workout-summary-heart-rate'
import { getDeviceWorkoutPaceSeconds, getWatchWorkoutWindowSamples } from './workout-graph-series'

/** So many samples tell whether a workout has any figures. */
const LOOKED_AT = 48

const MEASURES: ((sample: DeviceWorkoutSample) => number | null)[] = [
  sample => sample.heartRateBpm,
  getDeviceWorkoutPaceSeconds,
  sample => sample.speedMetersPerSecond,
  sample => sample.oxygenSaturationPercent,
]

export function hasDeviceWorkoutGraph(
  workout: DeviceWorkout,
  context?: WatchWorkoutDetailContext | null,
): boolean {
  if (MEASURES.some(read => hasTwo(workout.samples, read))) return true
  if (!context) return false
  const { heartRateSamples, oxygenSamples, stressSamples } = context
  return [heartRateSamples, oxygenSamples, stressSamples].some(
    samples => getWatchWorkoutWindowSamples(workout, samples).length > 1,
  )
}

/** One value draws no line. */
function hasTwo(
  samples: readonly DeviceWorkoutSample[],
  read: (sample: DeviceWorkoutSample) => number | null,
): boolean {
  const first = samples.findIndex(sample => isGiven(read(sample)))
  return first >= 0 && samples.some((sample, index) => index > first && isGiven(read(sample)))
}

/** For long lists of workouts, whose samples may still be on the server. */
export const hasDeviceWorkoutGraphSummary = remember((workout: DeviceWorkout) => {
  if (getDeviceWorkoutRawHeartRateZones(workout).length > 0 || hasWorkoutSummaryHeartRate(workout))
    return true
  const { sampleCount, samples } = workout
  if (samples.length === 0) return (sampleCount ?? 0) > 1
  if (samples.length === 1 && isGiven(sampleCount) && sampleCount <= 1) return false
  return samples
    .slice(0, LOOKED_AT)
    .some(({ heartRateBpm, oxygenSaturationPercent, speedMetersPerSecond, paceSecondsPerKm }) =>
      isGiven(heartRateBpm ?? oxygenSaturationPercent ?? speedMetersPerSecond ?? paceSecondsPerKm),
    )
})
