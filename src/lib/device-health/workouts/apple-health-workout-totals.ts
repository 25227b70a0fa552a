/** The totals of an Apple Health day from its workouts, so that one which several applications hold counts once. */
import type {
  DeviceHealthDailySummary,
  DeviceWorkout,
  DeviceWorkoutsPayload,
  RawHealthPayload,
} from '../../../types/device-health'
import { addDays, normalizeDateValue } from '../../dates'
import { readDeviceHealthRawText } from '../device-health-values'
import {
  dedupeAppleHealthWorkouts,
  getMirroredWorkoutCount,
  sortDistinctTexts,
} from './apple-health-workouts'
import { sumUpWorkouts } from './one-training'

/** The day and the one before it: a watch may deliver an evening only in the morning. */
export function getAppleHealthReconciliationDates(entryDate: string): string[] {
  return normalizeDateValue(entryDate) ? [entryDate, addDays(entryDate, -1)] : [entryDate]
}

export function reconcileAppleHealthWorkoutSummary(
  summary: DeviceHealthDailySummary,
  payload: DeviceWorkoutsPayload | null,
): DeviceHealthDailySummary {
  if (payload?.provider !== 'apple-health' || payload.workouts.length === 0) return summary
  const workouts = dedupeAppleHealthWorkouts(payload.workouts)
  const copyCount = workouts.reduce((total, workout) => total + getMirroredWorkoutCount(workout), 0)
  const rawCount = Math.max(summary.workout?.count ?? 0, copyCount)
  return {
    ...summary,
    workout: sumUpWorkouts(workouts),
    rawPayload: {
      ...summary.rawPayload,
      ...describeWorkouts(workouts),
      appleHealthDuplicateWorkoutCount: rawCount - workouts.length,
      appleHealthRawWorkoutCount: rawCount,
    },
  }
}

function describeWorkouts(workouts: DeviceWorkout[]): RawHealthPayload {
  const samples = workouts.flatMap(workout => workout.samples)
  const sources = workouts.map(
    ({ rawPayload, sourceDevice }) =>
      readDeviceHealthRawText(rawPayload, 'sourceBundleIdentifier') ?? (sourceDevice.trim() || null),
  )
  const heartRateSources = [
    ...workouts.map(({ rawPayload }) =>
      readDeviceHealthRawText(rawPayload, 'heartRateSelectedSourceBundleIdentifier'),
    ),
    ...samples.map(({ rawPayload }) => readDeviceHealthRawText(rawPayload, 'sourceBundleIdentifier')),
  ]
  return {
    appleHealthDeduplicatedWorkoutCount: workouts.length,
    appleHealthWorkoutHeartRateQueryFailed: workouts.some(
      ({ rawPayload }) => rawPayload?.['heartRateReadFailed'] === true,
    ),
    appleHealthWorkoutHeartRateSampleCount: samples.filter(sample => Number.isFinite(sample.heartRateBpm))
      .length,
    workoutHeartRateCanonicalizationVersion: 1,
    workoutHeartRateSelectedSource: sortDistinctTexts(heartRateSources).join(', ') || null,
    workoutCanonicalizationVersion: 1,
    workoutSelectedSource: sortDistinctTexts(sources).join(', ') || null,
  }
}
