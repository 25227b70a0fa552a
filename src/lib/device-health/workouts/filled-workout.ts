/**
 * Of two records of a training one is shown. Where it is silent, the other is heard: a watch may lack the calories that
 * the phone's health store has, and the store the line of the pulse.
 */
import type { DeviceWorkout } from '../../../types/device-health'
import { remember } from '../../remember'
import { isPositiveNumber } from '../../text'
import { areBothWhole } from './one-training'
import {
  getTrustedWatchWorkoutActiveCalories,
  getTrustedWatchWorkoutDistanceMeters,
} from './watch-workout-values'

/** The same record again for the same two: what was worked out of it stays known. A part lends nothing to the whole. */
export function fillWorkout(workout: DeviceWorkout, other: DeviceWorkout): DeviceWorkout {
  return areBothWhole(workout, other) ? fillFrom(workout)(other) : workout
}

const fillFrom = remember((workout: DeviceWorkout) =>
  remember((other: DeviceWorkout): DeviceWorkout => {
    // Its limits come with the line: they say which of its points can be believed.
    const isLineLent = !hasLine(workout) && hasLine(other)
    const [own, lent] = isLineLent ? [other, workout] : [workout, other]
    return {
      ...workout,
      activeCalories: choose(workout.activeCalories, getTrustedWatchWorkoutActiveCalories(other)),
      averageHeartRateBpm: choose(own.averageHeartRateBpm, lent.averageHeartRateBpm),
      distanceMeters: choose(workout.distanceMeters, getTrustedWatchWorkoutDistanceMeters(other)),
      durationMinutes: choose(workout.durationMinutes, other.durationMinutes),
      maxHeartRateBpm: choose(own.maxHeartRateBpm, lent.maxHeartRateBpm),
      minHeartRateBpm: choose(own.minHeartRateBpm, lent.minHeartRateBpm),
      rawPayload: fillRawPayload(workout, other),
      ...(isLineLent && { sampleCount: other.sampleCount ?? 0, samples: other.samples }),
    }
  }),
)

/** The points may still be on the server. */
const hasLine = ({ sampleCount = 0, samples }: DeviceWorkout): boolean =>
  Math.max(sampleCount, samples.length) > 1

/** Sources write 0 for what they have not measured. */
const choose = (own: number | null, lent: number | null): number | null =>
  isPositiveNumber(own) ? own : (lent ?? own)

/** Of the raw record only what the screens read: the rest says how its own source has come by it. */
function fillRawPayload(workout: DeviceWorkout, other: DeviceWorkout): DeviceWorkout['rawPayload'] {
  const lent = ['spo2Average', 'steps', 'workoutSummary'].flatMap(name => {
    const value = workout.rawPayload?.[name] ?? other.rawPayload?.[name]
    return value === undefined || value === null ? [] : [[name, value]]
  })
  return lent.length > 0 ? { ...workout.rawPayload, ...Object.fromEntries(lent) } : workout.rawPayload
}
