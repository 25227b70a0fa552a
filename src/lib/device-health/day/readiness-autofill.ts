import type { DeviceHealthDailySummary } from '../../../types/device-health'
import { readDeviceHealthRawText } from '../device-health-values'
import { getDeviceRestingHeartRateValue } from './device-health-texts'

type Summary = DeviceHealthDailySummary | null | undefined

/** Nights below and above are gaps in the record, not sleep. */
const SHORTEST_SLEEP = 2
const LONGEST_SLEEP = 13
/** Below these hours a night counts as short and as very short. */
const SLEEP_THRESHOLDS = [4, 6]

const LOWEST_RESTING_BPM = 30
const HIGHEST_RESTING_BPM = 140

/** To the half hour, yet never up to a threshold: that would hide a night that was too short. */
export function getDeviceSleepHoursForReadiness(summary: Summary): number | null {
  const minutes = summary?.sleep?.durationMinutes ?? null
  const hours = minutes === null ? Number.NaN : minutes / 60
  if (minutes === null || !(hours >= SHORTEST_SLEEP && hours <= LONGEST_SLEEP)) return null
  const rounded = Math.round(hours * 2) / 2
  const hidesShortNight = SLEEP_THRESHOLDS.some(threshold => hours < threshold && rounded >= threshold)
  return hidesShortNight ? Math.floor(minutes / 6) / 10 : rounded
}

/** The lowest rate of the day may stand in for a resting one; its average is far above and would raise an alarm. */
export function getDeviceRestingHrForReadiness(summary: Summary): number | null {
  const bpm = isAverageOfDay(summary) ? null : getDeviceRestingHeartRateValue(summary)
  if (bpm === null || bpm < LOWEST_RESTING_BPM || bpm > HIGHEST_RESTING_BPM) return null
  return Math.round(bpm)
}

/** The copy on the phone has lost its source: there a resting rate that equals the average gives itself away. */
function isAverageOfDay(summary: Summary): boolean {
  const { averageBpm = null, minBpm = null, restingBpm = null } = summary?.heartRate ?? {}
  if (restingBpm === null) return minBpm === null
  const source = readDeviceHealthRawText(summary?.rawPayload, 'restingHeartRateSource')
  if (source) return source === 'estimated-from-average-heart-rate'
  return minBpm === null && restingBpm === averageBpm
}
