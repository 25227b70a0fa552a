import type { DeviceHealthDailySummary } from '../../../types/device-health'
import { readDeviceHealthRawText } from '../device-health-values'
import { getDeviceRestingHeartRateValue } from './device-health-texts'

type Summary = DeviceHealthDailySummary | null | undefined

/** Sleep durations outside this range are ignored, because they come from gaps in the recording. */
const MIN_SLEEP_HOURS = 2
const MAX_SLEEP_HOURS = 13
/** Less than 6 hours count as a short night, less than 4 as a very short one. */
const SHORT_SLEEP_HOURS = [4, 6]

const MIN_RESTING_BPM = 30
const MAX_RESTING_BPM = 140

/**
 * Returns the hours of sleep rounded to half an hour, or null. If rounding up would hide a short night (5.8
 * hours would become 6), returns tenths of an hour instead.
 */
export function getDeviceSleepHoursForReadiness(summary: Summary): number | null {
  const minutes = summary?.sleep?.durationMinutes ?? null
  const hours = minutes === null ? Number.NaN : minutes / 60
  if (minutes === null || !(hours >= MIN_SLEEP_HOURS && hours <= MAX_SLEEP_HOURS)) return null
  const rounded = Math.round(hours * 2) / 2
  const hidesShortNight = SHORT_SLEEP_HOURS.some(threshold => hours < threshold && rounded >= threshold)
  return hidesShortNight ? Math.floor(minutes / 6) / 10 : rounded
}

/**
 * Returns the resting heart rate, or else the lowest one of the day. Returns null if only the average is
 * known: it is much higher and would raise a false alarm.
 */
export function getDeviceRestingHrForReadiness(summary: Summary): number | null {
  const bpm = hasOnlyDailyAverage(summary) ? null : getDeviceRestingHeartRateValue(summary)
  if (bpm === null || bpm < MIN_RESTING_BPM || bpm > MAX_RESTING_BPM) return null
  return Math.round(bpm)
}

/**
 * True if `getDeviceRestingHeartRateValue` would return the average of the day. A resting heart rate from an
 * unknown source counts as an average if both values are equal.
 */
function hasOnlyDailyAverage(summary: Summary): boolean {
  const { averageBpm = null, minBpm = null, restingBpm = null } = summary?.heartRate ?? {}
  if (restingBpm === null) return minBpm === null
  const source = readDeviceHealthRawText(summary?.rawPayload, 'restingHeartRateSource')
  if (source) return source === 'estimated-from-average-heart-rate'
  return minBpm === null && restingBpm === averageBpm
}
