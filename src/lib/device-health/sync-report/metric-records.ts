/** What the raw record of a day says of each kind of data in the same way, whichever source has written it. */
import type { DeviceHealthDailySummary, RawHealthPayload } from '../../../types/device-health'
import type { HealthSyncMetric, HealthSyncMetricObservation } from '../../../types/health-sync-report'
import { todayValue } from '../../dates'
import { isFiniteNumber } from '../../guards'

type Summary = DeviceHealthDailySummary | null | undefined

/** A version of 1 or more: the phone has taken the figure from one source only. */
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

/** In the order in which they are shown. */
export const METRICS = Object.keys(DUPLICATE_KEYS) as HealthSyncMetric[]

export function describeRecords(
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

/** Only today's reading grows old: nothing more comes for a day that is over. */
export function isStale(summary: Summary, now: Date, staleAfterMs = 24 * 60 * 60_000): boolean {
  return summary?.entryDate === todayValue(now) && now.getTime() - Date.parse(summary.syncedAt) > staleAfterMs
}

/** Sources tell of a failed read in words only, in Russian or in English; one text may name several metrics. */
export function findNamedMetrics(errors: unknown, workoutWords: RegExp): HealthSyncMetric[] {
  const texts = Array.isArray(errors) ? errors.filter(error => typeof error === 'string') : []
  return texts.flatMap(error => {
    const text = error.toLowerCase()
    const isWorkoutRate = /workout.*heart|heart.*workout|пульс.*трениров|трениров.*пульс/s.test(text)
    const signs: Record<HealthSyncMetric, boolean> = {
      sleep: /sleep|сон/.test(text),
      steps: /step|шаг/.test(text),
      heart_rate: !isWorkoutRate && /heart|пульс/.test(text),
      resting_heart_rate: /resting.?heart|пульс покоя/s.test(text),
      oxygen_saturation: /oxygen|spo2|сатурац/.test(text),
      workouts: !isWorkoutRate && workoutWords.test(text),
      workout_heart_rate: isWorkoutRate,
    }
    return METRICS.filter(metric => signs[metric])
  })
}

/** Unlike a figure for the screens, a number that is given as a text is none here. */
export function readNumber(raw: RawHealthPayload, key: string): number | null {
  const value = raw[key]
  return isFiniteNumber(value) ? value : null
}

export function readCount(raw: RawHealthPayload, key: string): number | null {
  const number = readNumber(raw, key)
  return number === null ? null : Math.max(0, Math.trunc(number))
}
