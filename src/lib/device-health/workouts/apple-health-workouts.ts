/**
 * Apple Health holds a workout once from the watch's own application and again from every application that passes
 * it on. Here the copies become one.
 */
import type { DeviceWorkout } from '../../../types/device-health'
import { isGiven } from '../../guards'
import { readDeviceHealthRawText } from '../device-health-values'
import { areMirroredAppleHealthWorkouts } from './mirrored-workouts'

const COPY_SOURCES = 'appleHealthMirroredSourceBundleIdentifiers'
const COPY_COUNT = 'appleHealthMirroredWorkoutCount'

/** The most complete copy of each workout, in the order in which they began. */
export function dedupeAppleHealthWorkouts(workouts: readonly DeviceWorkout[]): DeviceWorkout[] {
  const kept = foldCopies(workouts)
  // The better copy may match a workout that the one in whose place it stands did not.
  return kept.length < workouts.length ? dedupeAppleHealthWorkouts(kept) : kept
}

function foldCopies(workouts: readonly DeviceWorkout[]): DeviceWorkout[] {
  const kept: DeviceWorkout[] = []
  for (const workout of workouts) {
    const place = kept.findIndex(other => areMirroredAppleHealthWorkouts(other, workout))
    const other = kept[place]
    if (!other) {
      kept.push(withMirroredWorkoutMetadata(workout, [workout]))
      continue
    }
    const isBetter =
      getAppleHealthWorkoutPreferenceScore(workout) > getAppleHealthWorkoutPreferenceScore(other)
    kept[place] = withMirroredWorkoutMetadata(isBetter ? workout : other, [other, workout])
  }
  return kept.sort((left, right) => Date.parse(left.startTime) - Date.parse(right.startTime))
}

/** How many copies the workout stands for. */
export function getMirroredWorkoutCount({ rawPayload }: DeviceWorkout): number {
  const count = rawPayload?.[COPY_COUNT]
  return typeof count === 'number' && Number.isInteger(count) && count > 0 ? count : 1
}

/** Each text once, in character order. */
export function sortDistinctTexts(texts: Iterable<string | null>): string[] {
  return [...new Set(texts)].filter(isGiven).sort()
}

function withMirroredWorkoutMetadata(preferred: DeviceWorkout, copies: DeviceWorkout[]): DeviceWorkout {
  const sources = copies.flatMap(({ rawPayload }) => {
    const earlier = rawPayload?.[COPY_SOURCES]
    const known = Array.isArray(earlier) ? earlier.filter(source => typeof source === 'string') : []
    return [...known, readDeviceHealthRawText(rawPayload, 'sourceBundleIdentifier')]
  })
  return {
    ...preferred,
    rawPayload: {
      ...preferred.rawPayload,
      [COPY_SOURCES]: sortDistinctTexts(sources),
      [COPY_COUNT]: copies.reduce((total, copy) => total + getMirroredWorkoutCount(copy), 0),
    },
  }
}

/** A copy with its curve is worth more than any source; of equally complete ones the watch's own comes first. */
function getAppleHealthWorkoutPreferenceScore(workout: DeviceWorkout): number {
  const figures = [
    workout.durationMinutes,
    workout.distanceMeters,
    workout.activeCalories,
    workout.averageHeartRateBpm,
    workout.maxHeartRateBpm,
    workout.minHeartRateBpm,
  ]
  return getSourceScore(workout) + workout.samples.length * 100 + figures.filter(Number.isFinite).length * 10
}

function getSourceScore({ rawPayload, sourceDevice }: DeviceWorkout): number {
  const bundle = readDeviceHealthRawText(rawPayload, 'sourceBundleIdentifier') ?? ''
  const source = `${bundle} ${sourceDevice}`.toLowerCase()
  if (/huawei|хуавей|com\.aspiegel\.health/.test(source)) return 30
  return /health\s*sync/.test(source) ? 20 : 10
}
