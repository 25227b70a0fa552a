/** What a day from Apple Health says about itself, beside its figures. */
import type { DeviceHealthDailySummary } from '../../../types/device-health'
import { isGiven } from '../../guards'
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
type Scope = 'selected' | 'recent'

/** The applications that copy the data of a watch into Apple Health. */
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

/** Which of them wrote into the day, or lately into any day. */
export function getAppleHealthWatchBridgeSource(
  summary: Summary,
  scope: Scope = 'selected',
): AppleHealthWatchBridge | null {
  const flags = BRIDGE_FLAGS[scope]
  if (hasFlag(summary, ...flags.huawei_health)) return 'huawei_health'
  return hasFlag(summary, ...flags.health_sync) ? 'health_sync' : null
}

export function formatAppleHealthWatchBridgeName(summary: Summary, scope: Scope): string {
  return getAppleHealthWatchBridgeSource(summary, scope) === 'health_sync' ? 'Health Sync' : 'Huawei Health'
}

/** The watch has been delivering lately, but nothing of this day yet. */
export function isAppleHealthWatchBridgeDayPending(summary: Summary): boolean {
  const isRecent =
    hasFlag(summary, 'appleHealthRecentHasWatchBridgeOrigin') ||
    getAppleHealthWatchBridgeSource(summary, 'recent') !== null
  const isOnDay =
    hasFlag(summary, 'appleHealthSelectedDateHasWatchBridgeOrigin') ||
    getAppleHealthWatchBridgeSource(summary) !== null
  return isRecent && !isOnDay
}

/** Whether the day was measured by a Huawei watch, as far as its flags or its names tell. */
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

/** The parts of an Apple Health day that the phone has taken from one source only. */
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

/** Whether the phone gave anything for the day; figures of 0 are nothing. */
export function hasMeaningfulAppleHealthData(summary: DeviceHealthDailySummary): boolean {
  const { sleep, heartRate, oxygenSaturation, workout, rawPayload } = summary
  // The first name that the phone uses decides, also when it holds 0.
  const steps = deviceHealthStepKeys.map(key => rawPayload?.[key]).find(isGiven)
  const figures = [sleep, heartRate, oxygenSaturation, workout].flatMap(part => Object.values(part ?? {}))
  return (
    isPositiveNumber(normalizeNumber(steps)) ||
    figures.some(isPositiveNumber) ||
    Boolean(sleep?.startTime || sleep?.endTime)
  )
}

/** Only a plain "true" counts. */
function hasFlag(summary: Summary, ...keys: string[]): boolean {
  const raw = readAppleHealthRecord(summary)
  return keys.some(key => raw?.[key] === true)
}

function readAppleHealthRecord({ provider, rawPayload }: Summary): DeviceHealthDailySummary['rawPayload'] {
  return provider === 'apple-health' && isDeviceHealthRawRecord(rawPayload) ? rawPayload : null
}
