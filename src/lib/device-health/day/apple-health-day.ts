/**
 * Reads the metadata that the Apple Health plugin stores with a day: which apps wrote the data, and for which
 * data duplicates were removed.
 */
import type { DeviceHealthDailySummary } from '../../../types/device-health'
import { isDefined } from '../../guards'
import { isPositiveNumber } from '../../text'
import {
  deviceHealthStepKeys,
  isDeviceHealthRawRecord,
  normalizeNumber,
  readDeviceHealthRawBoolean,
  readDeviceHealthRawNumber,
  readDeviceHealthRawText,
} from '../device-health-values'

type Summary = Pick<DeviceHealthDailySummary, 'provider' | 'rawPayload'>
/** `selected` is the day of the summary, `recent` any of the last days. */
type Scope = 'selected' | 'recent'

/** Bridge apps: they copy the data of a watch into Apple Health. */
export type AppleHealthWatchBridge = 'huawei_health' | 'health_sync'

const BRIDGE_FLAGS: Record<Scope, Record<AppleHealthWatchBridge, string[]>> = {
  selected: {
    huawei_health: ['appleHealthSelectedDateHasHuaweiOrigin', 'hasHuaweiHealthOrigin'],
    health_sync: ['appleHealthSelectedDateHasHealthSyncOrigin', 'hasHealthSyncOrigin'],
  },
  recent: {
    huawei_health: ['appleHealthRecentHasHuaweiOrigin'],
    health_sync: ['appleHealthRecentHasHealthSyncOrigin'],
  },
}

/**
 * Returns the bridge app that wrote data for the selected day, or for any recent day, depending on `scope`.
 */
export function getAppleHealthWatchBridgeSource(
  summary: Summary,
  scope: Scope = 'selected',
): AppleHealthWatchBridge | null {
  const flags = BRIDGE_FLAGS[scope]
  if (hasFlag(summary, ...flags.huawei_health)) return 'huawei_health'
  return hasFlag(summary, ...flags.health_sync) ? 'health_sync' : null
}

/** Returns "Huawei Health" if the bridge app is unknown. */
export function formatAppleHealthWatchBridgeName(summary: Summary, scope: Scope): string {
  return getAppleHealthWatchBridgeSource(summary, scope) === 'health_sync' ? 'Health Sync' : 'Huawei Health'
}

/** True if a bridge app has written data recently, but none for this day yet. */
export function isAppleHealthWatchBridgeDayPending(summary: Summary): boolean {
  const isRecent =
    hasFlag(summary, 'appleHealthRecentHasWatchBridgeOrigin') ||
    getAppleHealthWatchBridgeSource(summary, 'recent') !== null
  const isOnDay =
    hasFlag(summary, 'appleHealthSelectedDateHasWatchBridgeOrigin') ||
    getAppleHealthWatchBridgeSource(summary) !== null
  return isRecent && !isOnDay
}

/** True if the day was measured by a Huawei watch, judging by the flags and source names of the summary. */
export function isHuaweiAppleHealthSummary(summary: DeviceHealthDailySummary | null | undefined): boolean {
  if (summary?.provider !== 'apple-health') return false
  const { rawPayload, sourceDevice } = summary
  const names = [
    sourceDevice,
    readDeviceHealthRawText(rawPayload, 'dataOrigin'),
    readDeviceHealthRawText(rawPayload, 'knownHealthSourceOrigins'),
  ]
  return (
    readDeviceHealthRawBoolean(rawPayload, 'hasHuaweiHealth') === true ||
    readDeviceHealthRawBoolean(rawPayload, 'hasHuaweiHealthOrigin') === true ||
    /huawei|хуавей/i.test(names.filter(Boolean).join(' '))
  )
}

export type CanonicalDimensions = Record<
  'heartRate' | 'oxygenSaturation' | 'sleep' | 'steps' | 'workout',
  boolean
>

/**
 * Returns which parts of an Apple Health day are canonical: the plugin has read them from one source only, so
 * that they contain no duplicates.
 */
export function getAppleHealthCanonicalSummaryDimensions(summary: Summary): CanonicalDimensions {
  const raw = readAppleHealthRecord(summary)
  const isCanonical = (dimension: keyof CanonicalDimensions): boolean =>
    (readDeviceHealthRawNumber(raw, `${dimension}CanonicalizationVersion`) ?? 0) >= 1
  return {
    heartRate: isCanonical('heartRate'),
    oxygenSaturation: isCanonical('oxygenSaturation'),
    sleep: isCanonical('sleep'),
    steps: isCanonical('steps'),
    workout: isCanonical('workout'),
  }
}

/** True if the day has a value above 0 or a time at which sleep started or ended. */
export function hasMeaningfulAppleHealthData(summary: DeviceHealthDailySummary): boolean {
  const { sleep, heartRate, oxygenSaturation, workout, rawPayload } = summary
  // Uses only the first step key that has a value, even if this value is 0.
  const steps = deviceHealthStepKeys.map(key => rawPayload?.[key]).find(isDefined)
  const values = [sleep, heartRate, oxygenSaturation, workout].flatMap(part => Object.values(part ?? {}))
  return (
    isPositiveNumber(normalizeNumber(steps)) ||
    values.some(isPositiveNumber) ||
    Boolean(sleep?.startTime || sleep?.endTime)
  )
}

/** True if one of the flags is the boolean true. The text "true" doesn't count. */
function hasFlag(summary: Summary, ...keys: string[]): boolean {
  const raw = readAppleHealthRecord(summary)
  return keys.some(key => raw?.[key] === true)
}

function readAppleHealthRecord({ provider, rawPayload }: Summary): DeviceHealthDailySummary['rawPayload'] {
  return provider === 'apple-health' && isDeviceHealthRawRecord(rawPayload) ? rawPayload : null
}
