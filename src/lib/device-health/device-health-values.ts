/**
 * Reads values from daily health summaries and their `rawPayload`, which holds the fields that only one
 * provider has. Also formats durations and distances.
 */
import type {
  DeviceHealthDailySummary,
  DeviceHealthPayload,
  DeviceWorkoutsPayload,
  RawHealthPayload,
} from '../../types/device-health'
import { isDefined, isRecord } from '../guards'

type Raw = RawHealthPayload | null | undefined
type Summary = DeviceHealthDailySummary | null | undefined

/** The `rawPayload` keys under which providers store the day's step count. */
export const deviceHealthStepKeys = ['steps', 'stepCount', 'totalSteps'] as const

/** Returns the trimmed text, or null if it is missing, empty or not a string. */
export function readDeviceHealthRawText(rawPayload: Raw, key: string): string | null {
  const value = rawPayload?.[key]
  return typeof value === 'string' ? value.trim() || null : null
}

export function readDeviceHealthRawNumber(rawPayload: Raw, key: string): number | null {
  return normalizeNumber(rawPayload?.[key])
}

/** Returns a number above 0, or null. Some providers write 0 for a value that they have not measured. */
export function readPositiveDeviceHealthRawNumber(rawPayload: Raw, key: string): number | null {
  const value = readDeviceHealthRawNumber(rawPayload, key)
  return value !== null && value > 0 ? value : null
}

/** Returns a whole number of at least 0. A missing or unreadable value counts as 0. */
export function readDeviceHealthRawCount(rawPayload: Raw, key: string): number {
  return Math.max(0, Math.trunc(readDeviceHealthRawNumber(rawPayload, key) ?? 0))
}

/** Like `readDeviceHealthRawCount`, but returns null if the payload doesn't contain the key. */
export function readDeviceHealthRawOptionalCount(rawPayload: Raw, key: string): number | null {
  return rawPayload && Object.hasOwn(rawPayload, key) ? readDeviceHealthRawCount(rawPayload, key) : null
}

/**
 * Returns a boolean that is stored as a boolean or as the text "true" or "false" in any letter case. Returns
 * null for anything else.
 */
export function readDeviceHealthRawBoolean(rawPayload: Raw, key: string): boolean | null {
  const value = rawPayload?.[key]
  const text = typeof value === 'string' ? value.toLowerCase() : value
  if (text === true || text === 'true') return true
  return text === false || text === 'false' ? false : null
}

/**
 * Converts numbers, numeric texts and booleans (true becomes 1) to a finite number. Returns null for anything
 * else.
 */
export function normalizeNumber(value: unknown): number | null {
  if (typeof value === 'number') return Number.isFinite(value) ? value : null
  if (value === '' || (typeof value !== 'string' && typeof value !== 'boolean')) return null
  const number = Number(value)
  return Number.isFinite(number) ? number : null
}

export function isDeviceHealthRawRecord(value: unknown): value is RawHealthPayload {
  return isRecord(value)
}

/** Returns the highest step count that is stored under any of the `deviceHealthStepKeys`, or null. */
export function readBestDeviceHealthStepCount(rawPayload: Raw): number | null {
  const counts = deviceHealthStepKeys
    .map(key => readDeviceHealthRawNumber(rawPayload, key))
    .filter(isDefined)
    .filter(count => count >= 0)
  return counts.length > 0 ? Math.max(...counts) : null
}

export function getWatchStepCount(summary: Summary): number | null {
  return readBestDeviceHealthStepCount(summary?.rawPayload)
}

export function hasDeviceSleepData(summary: Summary): boolean {
  const sleep = summary?.sleep
  if (!sleep) return false
  return hasValue(sleep.durationMinutes, sleep.score, sleep.deepMinutes, sleep.lightMinutes, sleep.remMinutes)
}

export function hasDeviceRestingHeartRateData(summary: Summary): boolean {
  return hasValue(summary?.heartRate?.restingBpm)
}

export function hasDeviceHeartRateData(summary: Summary): boolean {
  const rate = summary?.heartRate
  return hasValue(rate?.restingBpm, rate?.averageBpm, rate?.minBpm, rate?.maxBpm)
}

export function hasDeviceOxygenSaturationData(summary: Summary): boolean {
  const oxygen = summary?.oxygenSaturation
  if (!oxygen) return false
  return (
    oxygen.sampleCount > 0 ||
    hasValue(oxygen.latestPercent, oxygen.averagePercent, oxygen.minPercent, oxygen.maxPercent)
  )
}

export function hasDeviceWorkoutData(summary: Summary): boolean {
  return (summary?.workout?.count ?? 0) > 0
}

/** True if the day has data worth showing. A sleep score or the time awake alone is not enough. */
export function hasDisplayableDeviceHealthSummary(
  summary: DeviceHealthDailySummary | DeviceHealthPayload,
): boolean {
  return hasAutoDeviceHealthPayloadData(summary, null)
}

/**
 * True if a provider delivered data for the day: samples, workouts or a value above 0. A sleep score or the
 * time awake alone doesn't count.
 */
export function hasAutoDeviceHealthPayloadData(
  payload: DeviceHealthDailySummary | DeviceHealthPayload,
  workoutsPayload: DeviceWorkoutsPayload | null,
): boolean {
  const { sleep, heartRate, oxygenSaturation, workout } = payload
  return (
    ('samples' in payload && Boolean(payload.samples?.length)) ||
    Boolean(workoutsPayload?.workouts.length) ||
    hasPositiveAutoSyncNumber(
      readBestDeviceHealthStepCount(payload.rawPayload),
      sleep?.durationMinutes,
      sleep?.deepMinutes,
      sleep?.lightMinutes,
      sleep?.remMinutes,
      heartRate?.restingBpm,
      heartRate?.averageBpm,
      heartRate?.minBpm,
      heartRate?.maxBpm,
      heartRate?.hrvRmssdMs,
      oxygenSaturation?.averagePercent,
      oxygenSaturation?.latestPercent,
      oxygenSaturation?.minPercent,
      oxygenSaturation?.maxPercent,
      oxygenSaturation?.sampleCount,
      workout?.count,
      workout?.activeCalories,
      workout?.averageHeartRateBpm,
      workout?.maxHeartRateBpm,
      workout?.totalDistanceMeters,
      workout?.totalDurationMinutes,
    )
  )
}

export function hasPositiveAutoSyncNumber(...values: unknown[]): boolean {
  return values.some(value => typeof value === 'number' && value > 0)
}

const PROVIDER_PRIORITIES = new Map([
  ['direct-watch', 3],
  ['apple-health', 2],
  ['health-connect', 1],
])

export function getDeviceHealthProviderPriority(summary: Pick<DeviceHealthDailySummary, 'provider'>): number {
  return PROVIDER_PRIORITIES.get(summary.provider) ?? 0
}

/** Returns "8 ч" for 480 minutes and "7.5 ч" for 450. */
export function formatDurationHours(minutes: number): string {
  const hours = minutes / 60
  return `${Number.isInteger(hours) ? hours : hours.toFixed(1)} ч`
}

/** Returns minutes below one hour ("45 мин") and hours from there on ("1.5 ч"). */
export function formatDeviceWorkoutDuration(minutes: number): string {
  return minutes < 60 ? `${Math.max(1, Math.round(minutes))} мин` : formatDurationHours(minutes)
}

/** Returns meters below one kilometer ("850 м") and kilometers from there on ("5.2 км"). */
export function formatDistanceMeters(meters: number): string {
  return meters < 1000 ? `${Math.round(meters)} м` : `${Number((meters / 1000).toFixed(1))} км`
}

function hasValue(...values: (number | null | undefined)[]): boolean {
  return values.some(isDefined)
}
