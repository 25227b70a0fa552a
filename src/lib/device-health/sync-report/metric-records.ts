/** Reads the metadata that all providers store in the same fields, for each metric of a day. */
import type { DeviceHealthDailySummary, RawHealthPayload } from '../../../types/device-health'
import type { HealthSyncMetric, HealthSyncMetricObservation } from '../../../types/health-sync-report'
import { todayValue } from '../../dates'
import { isFiniteNumber } from '../../guards'

type Summary = DeviceHealthDailySummary | null | undefined

/**
 * A version of 1 or more in these fields means that the metric is canonical: it was read from one source only
 * and contains no duplicates.
 */
const CANONICALIZATION_KEYS: Record<HealthSyncMetric, string> = {
  sleep: 'sleepCanonicalizationVersion',
  steps: 'stepsCanonicalizationVersion',
  heart_rate: 'heartRateCanonicalizationVersion',
  resting_heart_rate: 'heartRateCanonicalizationVersion',
  oxygen_saturation: 'oxygenSaturationCanonicalizationVersion',
  workouts: 'workoutCanonicalizationVersion',
  workout_heart_rate: 'workoutHeartRateCanonicalizationVersion',
}

const DUPLICATE_KEYS: Record<HealthSyncMetric, string> = {
  sleep: 'sleepIgnoredAlternateRecordCount',
  steps: 'stepsIgnoredAlternateRecordCount',
  heart_rate: 'heartRateIgnoredAlternateRecordCount',
  resting_heart_rate: 'heartRateIgnoredAlternateRecordCount',
  oxygen_saturation: 'oxygenSaturationIgnoredAlternateRecordCount',
  workouts: 'appleHealthDuplicateWorkoutCount',
  workout_heart_rate: 'appleHealthDuplicateWorkoutCount',
}

/** All metrics in the order in which they are shown. */
export const METRICS = Object.keys(DUPLICATE_KEYS) as HealthSyncMetric[]

/** Returns the part of an observation that is determined in the same way for all providers. */
export function buildRecordObservation(
  summary: Summary,
  raw: RawHealthPayload,
  metric: HealthSyncMetric,
  sampleCount: number,
): Omit<HealthSyncMetricObservation, 'queryFailed' | 'reasonCode' | 'sourceKind' | 'status'> {
  return {
    canonicalized: (readNumber(raw, CANONICALIZATION_KEYS[metric]) ?? 0) >= 1,
    dataDate: sampleCount > 0 ? (summary?.entryDate ?? null) : null,
    ignoredDuplicateCount: readCount(raw, DUPLICATE_KEYS[metric]) ?? 0,
    lastSuccessfulSyncAt: sampleCount > 0 ? (summary?.syncedAt ?? null) : null,
    metric,
    sampleCount,
  }
}

/**
 * True if the summary of today is older than `staleAfterMs`. Summaries of past days never become stale,
 * because no new data is expected for them.
 */
export function isStale(summary: Summary, now: Date, staleAfterMs = 24 * 60 * 60_000): boolean {
  return summary?.entryDate === todayValue(now) && now.getTime() - Date.parse(summary.syncedAt) > staleAfterMs
}

/**
 * Returns the metrics that the error messages of a provider mention. The messages are in Russian or English,
 * and a message may mention several metrics.
 */
export function findMetricsInErrors(errors: unknown, workoutWords: RegExp): HealthSyncMetric[] {
  const texts = Array.isArray(errors) ? errors.filter(error => typeof error === 'string') : []
  return texts.flatMap(error => {
    const text = error.toLowerCase()
    const isWorkoutHeartRate = /workout.*heart|heart.*workout|пульс.*трениров|трениров.*пульс/s.test(text)
    const isMentioned: Record<HealthSyncMetric, boolean> = {
      sleep: /sleep|сон/.test(text),
      steps: /step|шаг/.test(text),
      heart_rate: !isWorkoutHeartRate && /heart|пульс/.test(text),
      resting_heart_rate: /resting.?heart|пульс покоя/s.test(text),
      oxygen_saturation: /oxygen|spo2|сатурац/.test(text),
      workouts: !isWorkoutHeartRate && workoutWords.test(text),
      workout_heart_rate: isWorkoutHeartRate,
    }
    return METRICS.filter(metric => isMentioned[metric])
  })
}

/**
 * Returns the number, or null. Unlike `readDeviceHealthRawNumber`, doesn't convert a number that is stored as
 * text.
 */
export function readNumber(raw: RawHealthPayload, key: string): number | null {
  const value = raw[key]
  return isFiniteNumber(value) ? value : null
}

export function readCount(raw: RawHealthPayload, key: string): number | null {
  const number = readNumber(raw, key)
  return number === null ? null : Math.max(0, Math.trunc(number))
}
