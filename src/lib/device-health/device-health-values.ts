/**
 * What a device-health record says: the figures inside the open record of its provider, which kinds of
 * data a day carries, and the few texts that many screens share.
 */
import type {
  DeviceHealthDailySummary,
  DeviceHealthPayload,
  DeviceWorkoutsPayload,
  RawHealthPayload,
} from '../../types/device-health'
import { isGiven, isRecord } from '../guards'

type Raw = RawHealthPayload | null | undefined
type Summary = DeviceHealthDailySummary | null | undefined

/** The names that providers give to the steps of a day. */
export const deviceHealthStepKeys = ['steps', 'stepCount', 'totalSteps'] as const

/** Trimmed, and null when nothing but white space is there. */
export function readDeviceHealthRawText(rawPayload: Raw, key: string): string | null {
  const value = rawPayload?.[key]
  return typeof value === 'string' ? value.trim() || null : null
}

export function readDeviceHealthRawNumber(rawPayload: Raw, key: string): number | null {
  return normalizeNumber(rawPayload?.[key])
}

/** Null for 0 as well, where a provider writes it for a figure that it has not measured. */
export function readPositiveDeviceHealthRawNumber(rawPayload: Raw, key: string): number | null {
  const value = readDeviceHealthRawNumber(rawPayload, key)
  return value !== null && value > 0 ? value : null
}

/** A whole number of at least 0; 0 for anything unreadable. */
export function readDeviceHealthRawCount(rawPayload: Raw, key: string): number {
  return Math.max(0, Math.trunc(readDeviceHealthRawNumber(rawPayload, key) ?? 0))
}

/** As the count, but null when the provider does not know the figure at all. */
export function readDeviceHealthRawOptionalCount(rawPayload: Raw, key: string): number | null {
  return rawPayload && Object.hasOwn(rawPayload, key) ? readDeviceHealthRawCount(rawPayload, key) : null
}

/** Null for anything but a boolean or its name. */
export function readDeviceHealthRawBoolean(rawPayload: Raw, key: string): boolean | null {
  const value = rawPayload?.[key]
  const text = typeof value === 'string' ? value.toLowerCase() : value
  if (text === true || text === 'true') return true
  return text === false || text === 'false' ? false : null
}

/** Providers send figures as numbers, as texts that hold one, and flags as booleans. */
export function normalizeNumber(value: unknown): number | null {
  if (typeof value === 'number') return Number.isFinite(value) ? value : null
  if (value === '' || (typeof value !== 'string' && typeof value !== 'boolean')) return null
  const number = Number(value)
  return Number.isFinite(number) ? number : null
}

export function isDeviceHealthRawRecord(value: unknown): value is RawHealthPayload {
  return isRecord(value)
}

/** The largest of the step counts that the provider gave under its different names. */
export function readBestDeviceHealthStepCount(rawPayload: Raw): number | null {
  const counts = deviceHealthStepKeys
    .map(key => readDeviceHealthRawNumber(rawPayload, key))
    .filter(isGiven)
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

/** A day is worth showing only when some figure of it is above zero. */
export function hasDisplayableDeviceHealthSummary(
  summary: DeviceHealthDailySummary | DeviceHealthPayload,
): boolean {
  return hasAutoDeviceHealthPayloadData(summary, null)
}

/** Whether a source delivered anything for a day. A sleep score or the time awake alone says nothing. */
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

/** "8 ч", "7.5 ч" */
export function formatDurationHours(minutes: number): string {
  const hours = minutes / 60
  return `${Number.isInteger(hours) ? hours : hours.toFixed(1)} ч`
}

/** "45 мин", from an hour on "1.5 ч". */
export function formatDeviceWorkoutDuration(minutes: number): string {
  return minutes < 60 ? `${Math.max(1, Math.round(minutes))} мин` : formatDurationHours(minutes)
}

/** "850 м", from a kilometre on "5.2 км". */
export function formatDistanceMeters(meters: number): string {
  return meters < 1000 ? `${Math.round(meters)} м` : `${Number((meters / 1000).toFixed(1))} км`
}

function hasValue(...values: (number | null | undefined)[]): boolean {
  return values.some(isGiven)
}
