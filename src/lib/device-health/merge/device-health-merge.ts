/**
 * Merges a new read of a day into the stored summary. Stored values stay if the new read lacks them, and
 * minimums and maximums only become more extreme. Canonical parts, which the phone has read from one source
 * only, replace the stored ones.
 */
import type {
  DeviceHealthDailySummary,
  HeartRateSummary,
  OxygenSaturationSummary,
  SleepSummary,
  WorkoutSummary,
} from '../../../types/device-health'
import { getAppleHealthCanonicalSummaryDimensions } from '../day/apple-health-day'
import { keepNewerDailyAverages } from '../day/daily-averages'
import {
  hasSameDeviceHealthSleepWindow,
  normalizeDeviceHealthSleepSummaryForStorage,
} from '../day/device-health-sleep'
import { readDeviceHealthRawText } from '../device-health-values'
import { mergeDeviceHealthRawPayloadForStorage } from './device-health-raw-merge'
import { removeEmptyMeasurements } from './empty-measurements'

/**
 * If new sleep has a different start or end than the stored sleep, it may be shorter by this much and still
 * replace it.
 */
export const WATCH_SLEEP_SHORTER_TOLERANCE_MINUTES = 30

/**
 * `mergeValue` treats a field that is null and a field that is left out the same way: both count
 * as missing.
 */
type Maybe<Value> = Value | null | undefined

/**
 * The spread copies every key of `incoming`, so a null there would also cover a stored value. The
 * fields listed after the spreads therefore need a merge of their own and must stay below them.
 */
export function mergeDeviceHealthSummaryForStorage(
  existingDay: DeviceHealthDailySummary,
  incomingDay: DeviceHealthDailySummary,
): DeviceHealthDailySummary {
  // Zeros have to go before the merge. A minimum of 0 would win each later `Math.min`, and `??`
  // would accept a 0 as a real value.
  const existing = removeEmptyMeasurements(existingDay)
  const incoming = keepNewerDailyAverages(removeEmptyMeasurements(incomingDay), existing)
  const canonical = getAppleHealthCanonicalSummaryDimensions(incoming)
  // Calculated before the result is built, because `mergeRawPayloads` needs to know whether the
  // merged day has a resting heart rate.
  const heartRate = mergeDeviceHealthHeartRateSummary(
    existing.heartRate,
    incoming.heartRate,
    canonical.heartRate,
  )
  return {
    ...existing,
    ...incoming,
    heartRate,
    oxygenSaturation: mergeDeviceHealthOxygenSaturationSummary(
      existing.oxygenSaturation,
      incoming.oxygenSaturation,
      canonical.oxygenSaturation,
    ),
    sleep: mergeDeviceHealthSleepSummary(existing.sleep, incoming.sleep, canonical.sleep),
    workout: mergeDeviceHealthWorkoutSummary(existing.workout, incoming.workout, canonical.workout),
    rawPayload: mergeRawPayloads(existing, incoming, heartRate),
    sourceDevice: incoming.sourceDevice ?? existing.sourceDevice,
  }
}

/**
 * Merges the fields that only one provider has. `restingHeartRateSource` comes from the summary that provided
 * the resting heart rate. Otherwise an estimate could pass for a measured value.
 */
function mergeRawPayloads(
  existing: DeviceHealthDailySummary,
  incoming: DeviceHealthDailySummary,
  heartRate: HeartRateSummary | null,
): DeviceHealthDailySummary['rawPayload'] {
  const merged = mergeDeviceHealthRawPayloadForStorage(existing.rawPayload, incoming.rawPayload)
  // Without a merged resting heart rate there is no value whose source could be mixed up, so the
  // payload stays as merged.
  if (!merged || heartRate?.restingBpm == null) return merged
  const { restingHeartRateSource: _, ...facts } = merged
  // Makes the same choice as `mergeValue` does for `restingBpm`. If the stored day has 52 and the
  // new read has none, the 52 survives and its source must come from the stored day. Change both
  // places together.
  const summaryWithRate = incoming.heartRate?.restingBpm == null ? existing : incoming
  const source = readDeviceHealthRawText(summaryWithRate.rawPayload, 'restingHeartRateSource')
  // If the chosen summary names no source, the key is left out, so that the label of the other
  // summary can't stick to this value.
  return source === null ? facts : { ...facts, restingHeartRateSource: source }
}

/**
 * If one side is null, the other is returned unchanged, even for a canonical read. A canonical
 * read without heart rate therefore deletes nothing.
 */
export function mergeDeviceHealthHeartRateSummary(
  existing: HeartRateSummary | null,
  incoming: HeartRateSummary | null,
  isCanonical: boolean,
): HeartRateSummary | null {
  if (!existing || !incoming) return incoming ?? existing ?? null
  const hrvRmssdMs = mergeValue(incoming.hrvRmssdMs, existing.hrvRmssdMs)
  // All fields except the HRV come from the new read, including its nulls. The minimum can rise
  // here: a stored 40 becomes 48 if the canonical read says 48.
  if (isCanonical) return { ...incoming, hrvRmssdMs }
  // Stored 48 to 150 and new 52 to 160 give 48 to 160. The average is not recalculated from both
  // reads; the new one simply wins.
  return {
    averageBpm: mergeValue(incoming.averageBpm, existing.averageBpm),
    hrvRmssdMs,
    maxBpm: mergeMaxValue(incoming.maxBpm, existing.maxBpm),
    minBpm: mergeMinValue(incoming.minBpm, existing.minBpm),
    restingBpm: mergeValue(incoming.restingBpm, existing.restingBpm),
  }
}

export function mergeDeviceHealthOxygenSaturationSummary(
  existing: OxygenSaturationSummary | null,
  incoming: OxygenSaturationSummary | null,
  isCanonical: boolean,
): OxygenSaturationSummary | null {
  // Unlike heart rate, a canonical read fills no gaps from the stored values: the whole object is
  // replaced.
  if (!existing || !incoming || isCanonical) return incoming ?? existing ?? null
  return {
    averagePercent: mergeValue(incoming.averagePercent, existing.averagePercent),
    latestPercent: mergeValue(incoming.latestPercent, existing.latestPercent),
    maxPercent: mergeMaxValue(incoming.maxPercent, existing.maxPercent),
    minPercent: mergeMinValue(incoming.minPercent, existing.minPercent),
    sampleCount: mergeCount(incoming.sampleCount, existing.sampleCount),
  }
}

/**
 * Both reads describe the same day, so totals take the larger value and are never added up: 300
 * and 450 calories give 450, not 750.
 */
export function mergeDeviceHealthWorkoutSummary(
  existing: WorkoutSummary | null,
  incoming: WorkoutSummary | null,
  isCanonical: boolean,
): WorkoutSummary | null {
  if (!existing || !incoming) return incoming ?? existing ?? null
  const averageHeartRateBpm = mergeValue(incoming.averageHeartRateBpm, existing.averageHeartRateBpm)
  // Canonical counts and totals may be smaller than the stored ones, for example after a duplicate
  // is gone. Only the two heart rates fall back to stored values if they are missing.
  if (isCanonical) {
    const maxHeartRateBpm = mergeValue(incoming.maxHeartRateBpm, existing.maxHeartRateBpm)
    return { ...incoming, averageHeartRateBpm, maxHeartRateBpm }
  }
  return {
    activeCalories: mergeMaxValue(incoming.activeCalories, existing.activeCalories),
    averageHeartRateBpm,
    count: mergeCount(incoming.count, existing.count),
    maxHeartRateBpm: mergeMaxValue(incoming.maxHeartRateBpm, existing.maxHeartRateBpm),
    totalDistanceMeters: mergeMaxValue(incoming.totalDistanceMeters, existing.totalDistanceMeters),
    totalDurationMinutes: mergeMaxValue(incoming.totalDurationMinutes, existing.totalDurationMinutes),
  }
}

/**
 * Merges new sleep into the stored sleep. Keeps the stored duration and times if the new sleep is much
 * shorter and has a different start or end, because it is then a nap or only a part of the night.
 */
export function mergeDeviceHealthSleepSummary(
  existingSleep: SleepSummary | null,
  incomingSleep: SleepSummary | null,
  isCanonical: boolean,
): SleepSummary | null {
  // Both sides are normalized first, so that durations and times are compared in the same form. A
  // null passes through `&&` unchanged.
  const existing = existingSleep && normalizeDeviceHealthSleepSummaryForStorage(existingSleep)
  const incoming = incomingSleep && normalizeDeviceHealthSleepSummaryForStorage(incomingSleep)
  if (!existing || !incoming || isCanonical) return incoming ?? existing ?? null

  // With 420 stored minutes, a new 389 keeps the night (389 + 30 < 420), but 390 replaces it. The
  // new sleep is also preferred if either duration is missing or if the window is the same,
  // because then it corrects the same night.
  const keepsNight =
    typeof existing.durationMinutes === 'number' &&
    typeof incoming.durationMinutes === 'number' &&
    incoming.durationMinutes + WATCH_SLEEP_SHORTER_TOLERANCE_MINUTES < existing.durationMinutes &&
    !hasSameDeviceHealthSleepWindow(existing, incoming)
  // Duration, start and end follow the same preferred side, so that they describe one sleep. The
  // other side only fills gaps.
  const [preferred, other] = keepsNight ? [existing, incoming] : [incoming, existing]
  return normalizeDeviceHealthSleepSummaryForStorage({
    awakeMinutes: mergeSleepStageValue(incoming.awakeMinutes, existing.awakeMinutes, keepsNight),
    deepMinutes: mergeSleepStageValue(incoming.deepMinutes, existing.deepMinutes, keepsNight),
    durationMinutes: mergeValue(preferred.durationMinutes, other.durationMinutes),
    endTime: mergeValue(preferred.endTime, other.endTime),
    lightMinutes: mergeSleepStageValue(incoming.lightMinutes, existing.lightMinutes, keepsNight),
    remMinutes: mergeSleepStageValue(incoming.remMinutes, existing.remMinutes, keepsNight),
    score: mergeValue(incoming.score, existing.score),
    startTime: mergeValue(preferred.startTime, other.startTime),
  })
}

/**
 * Only null and undefined fall through, so an incoming 0 replaces a stored value. The result is
 * null, never undefined, if both are missing.
 */
export function mergeValue<Value>(incoming: Maybe<Value>, existing: Maybe<Value>): Value | null {
  return incoming ?? existing ?? null
}

/**
 * Compares only if both are numbers. `Math.min` would turn null into 0 and undefined into NaN, so
 * a single number is returned as it is.
 */
export function mergeMinValue(incoming: Maybe<number>, existing: Maybe<number>): number | null {
  return typeof incoming === 'number' && typeof existing === 'number'
    ? Math.min(incoming, existing)
    : mergeValue(incoming, existing)
}

export function mergeMaxValue(incoming: Maybe<number>, existing: Maybe<number>): number | null {
  return typeof incoming === 'number' && typeof existing === 'number'
    ? Math.max(incoming, existing)
    : mergeValue(incoming, existing)
}

/**
 * Swaps the order of preference but still takes the other value if the preferred one is missing.
 */
export function mergeSleepStageValue(
  incoming: Maybe<number>,
  existing: Maybe<number>,
  preferExisting: boolean,
): number | null {
  return preferExisting ? mergeValue(existing, incoming) : mergeValue(incoming, existing)
}

/**
 * Returns 0 rather than null if both counts are missing, because the count fields hold a plain
 * number.
 */
function mergeCount(incoming: Maybe<number>, existing: Maybe<number>): number {
  return Math.max(incoming ?? 0, existing ?? 0)
}
