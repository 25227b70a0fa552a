/** Checks if a workout has data for a chart, without building the chart. */
import type { DeviceWorkout, DeviceWorkoutSample } from '../../../types/device-health'
import { isDefined } from '../../guards'
import { memoize } from '../../memoize'
import { getDeviceWorkoutRawHeartRateZones } from '../workouts/heart-rate-zones'
import type { WatchWorkoutDetailContext } from '../workouts/workout-metrics'
import { getDeviceWorkoutPaceSeconds, getWatchWorkoutWindowSamples } from './workout-graph-series'

const VALUE_READERS: ((sample: DeviceWorkoutSample) => number | null)[] = [
  sample => sample.heartRateBpm,
  getDeviceWorkoutPaceSeconds,
  sample => sample.speedMetersPerSecond,
  sample => sample.oxygenSaturationPercent,
]

export function hasDeviceWorkoutGraph(
  workout: DeviceWorkout,
  context?: WatchWorkoutDetailContext | null,
): boolean {
  if (VALUE_READERS.some(read => hasTwoValues(workout.samples, read))) return true
  if (!context) return false
  const { heartRateSamples, oxygenSamples, stressSamples } = context
  return [heartRateSamples, oxygenSamples, stressSamples].some(
    samples => getWatchWorkoutWindowSamples(workout, samples).length > 1,
  )
}

/** True if at least two samples have a value, because one value draws no line. */
function hasTwoValues(
  samples: readonly DeviceWorkoutSample[],
  read: (sample: DeviceWorkoutSample) => number | null,
): boolean {
  const first = samples.findIndex(sample => isDefined(read(sample)))
  return first >= 0 && samples.some((sample, index) => index > first && isDefined(read(sample)))
}

/**
 * True if the workout probably has a chart. Unlike `hasDeviceWorkoutGraph`, also true if the samples are
 * still on the server, or if the watch has sent only the time in each heart rate zone.
 */
export const hasDeviceWorkoutGraphSummary = memoize((workout: DeviceWorkout) => {
  const { sampleCount = 0, samples } = workout
  const hasLine = samples.length > 0 ? hasDeviceWorkoutGraph(workout) : sampleCount > 1
  return hasLine || getDeviceWorkoutRawHeartRateZones(workout).length > 0
})
