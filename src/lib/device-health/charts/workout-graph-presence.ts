/** Whether a workout has anything to draw, without building it. */
import type { DeviceWorkout, DeviceWorkoutSample } from '../../../types/device-health'
import { isGiven } from '../../guards'
import { remember } from '../../remember'
import { getDeviceWorkoutRawHeartRateZones } from '../workouts/heart-rate-zones'
import type { WatchWorkoutDetailContext } from '../workouts/workout-metrics'
import { getDeviceWorkoutPaceSeconds, getWatchWorkoutWindowSamples } from './workout-graph-series'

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

/** For long lists of workouts, whose samples may still be on the server. Three figures of the pulse are no graph. */
export const hasDeviceWorkoutGraphSummary = remember((workout: DeviceWorkout) => {
  const { sampleCount = 0, samples } = workout
  const hasLine = samples.length > 0 ? hasDeviceWorkoutGraph(workout) : sampleCount > 1
  return hasLine || getDeviceWorkoutRawHeartRateZones(workout).length > 0
})
