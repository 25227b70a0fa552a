/**
 * Calculates the workout totals of an Apple Health day. Copies that several apps have stored of a workout
 * count as one.
 */
import type {
  DeviceHealthDailySummary,
  DeviceWorkout,
  DeviceWorkoutsPayload,
  RawHealthPayload,
} from '../../../types/device-health'
import { addDays, normalizeDateValue } from '../../dates'
import { readDeviceHealthRawText } from '../device-health-values'
import { dedupeAppleHealthWorkouts, getMirroredWorkoutCount, sortUniqueTexts } from './apple-health-workouts'
import { getWorkoutTotals } from './workout-records'

/**
 * Returns the day and the day before it, because a watch may deliver the data of an evening only the next
 * morning.
 */
export function getAppleHealthReconciliationDates(entryDate: string): string[] {
  return normalizeDateValue(entryDate) ? [entryDate, addDays(entryDate, -1)] : [entryDate]
}

/**
 * Replaces the workout totals of the summary with those of the workouts in `payload`, without duplicates.
 * Returns the summary unchanged if `payload` contains no workouts from Apple Health.
 */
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
    workout: getWorkoutTotals(workouts),
    rawPayload: {
      ...summary.rawPayload,
      ...buildWorkoutRawFields(workouts),
      appleHealthDuplicateWorkoutCount: rawCount - workouts.length,
      appleHealthRawWorkoutCount: rawCount,
    },
  }
}

function buildWorkoutRawFields(workouts: DeviceWorkout[]): RawHealthPayload {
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
    workoutHeartRateSelectedSource: sortUniqueTexts(heartRateSources).join(', ') || null,
    workoutCanonicalizationVersion: 1,
    workoutSelectedSource: sortUniqueTexts(sources).join(', ') || null,
  }
}
