/**
 * Removes duplicate workouts from Apple Health. It stores a workout from the watch's own app, and a copy from
 * each app that passes the workout on.
 */
import type { DeviceWorkout } from '../../../types/device-health'
import { isDefined } from '../../guards'
import { readDeviceHealthRawText } from '../device-health-values'
import { areMirroredAppleHealthWorkouts } from './mirrored-workouts'

const COPY_SOURCES = 'appleHealthMirroredSourceBundleIdentifiers'
const COPY_COUNT = 'appleHealthMirroredWorkoutCount'

/** Returns the most complete copy of each workout, sorted by start. */
export function dedupeAppleHealthWorkouts(workouts: readonly DeviceWorkout[]): DeviceWorkout[] {
  const kept = mergeWorkoutCopies(workouts)
  // Repeats the search if copies were merged: the copy that was kept may match a further workout that the
  // removed copy didn't match.
  return kept.length < workouts.length ? dedupeAppleHealthWorkouts(kept) : kept
}

function mergeWorkoutCopies(workouts: readonly DeviceWorkout[]): DeviceWorkout[] {
  const kept: DeviceWorkout[] = []
  for (const workout of workouts) {
    const index = kept.findIndex(other => areMirroredAppleHealthWorkouts(other, workout))
    const other = kept[index]
    if (!other) {
      kept.push(withMirroredWorkoutMetadata(workout, [workout]))
      continue
    }
    const isBetter =
      getAppleHealthWorkoutPreferenceScore(workout) > getAppleHealthWorkoutPreferenceScore(other)
    kept[index] = withMirroredWorkoutMetadata(isBetter ? workout : other, [other, workout])
  }
  return kept.sort((left, right) => Date.parse(left.startTime) - Date.parse(right.startTime))
}

/** Returns the number of copies that were merged into this workout, including the workout itself. */
export function getMirroredWorkoutCount({ rawPayload }: DeviceWorkout): number {
  const count = rawPayload?.[COPY_COUNT]
  return typeof count === 'number' && Number.isInteger(count) && count > 0 ? count : 1
}

/** Returns the texts in alphabetical order, without duplicates and nulls. */
export function sortUniqueTexts(texts: Iterable<string | null>): string[] {
  return [...new Set(texts)].filter(isDefined).sort()
}

function withMirroredWorkoutMetadata(preferred: DeviceWorkout, copies: DeviceWorkout[]): DeviceWorkout {
  const sources = copies.flatMap(({ rawPayload }) => {
    const previous = rawPayload?.[COPY_SOURCES]
    const previousSources = Array.isArray(previous)
      ? previous.filter(source => typeof source === 'string')
      : []
    return [...previousSources, readDeviceHealthRawText(rawPayload, 'sourceBundleIdentifier')]
  })
  return {
    ...preferred,
    rawPayload: {
      ...preferred.rawPayload,
      [COPY_SOURCES]: sortUniqueTexts(sources),
      [COPY_COUNT]: copies.reduce((total, copy) => total + getMirroredWorkoutCount(copy), 0),
    },
  }
}

/** Returns a higher score for copies with more samples or values, and for those of the watch's own app. */
function getAppleHealthWorkoutPreferenceScore(workout: DeviceWorkout): number {
  const values = [
    workout.durationMinutes,
    workout.distanceMeters,
    workout.activeCalories,
    workout.averageHeartRateBpm,
    workout.maxHeartRateBpm,
    workout.minHeartRateBpm,
  ]
  return getSourceScore(workout) + workout.samples.length * 100 + values.filter(Number.isFinite).length * 10
}

function getSourceScore({ rawPayload, sourceDevice }: DeviceWorkout): number {
  const bundle = readDeviceHealthRawText(rawPayload, 'sourceBundleIdentifier') ?? ''
  const source = `${bundle} ${sourceDevice}`.toLowerCase()
  if (/huawei|хуавей|com\.aspiegel\.health/.test(source)) return 30
  return /health\s*sync/.test(source) ? 20 : 10
}
