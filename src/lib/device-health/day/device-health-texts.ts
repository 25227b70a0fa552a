/** Formats the values of a daily health summary for the screens. */
import type { DeviceHealthDailySummary, HeartRateSummary } from '../../../types/device-health'
import { formatTimeRange } from '../../dates'
import { isDefined } from '../../guards'
import { formatLoadValue } from '../../training/day/execution-texts'
import {
  formatDistanceMeters,
  formatDurationHours,
  hasDeviceHeartRateData,
  readDeviceHealthRawCount,
  readDeviceHealthRawText,
} from '../device-health-values'

type Summary = DeviceHealthDailySummary | null | undefined

const ESTIMATED_RESTING_SOURCES: ReadonlySet<string | null> = new Set([
  'calculated-from-sleep-heart-rate',
  'estimated-from-sleep-heart-rate',
  'estimated-from-min-heart-rate',
  'estimated-from-average-heart-rate',
])

/** True if the resting heart rate was calculated from other heart rates and not measured. */
export function isEstimatedRestingHrSource(source: string | null): boolean {
  return ESTIMATED_RESTING_SOURCES.has(source)
}

/** Returns the duration ("7.4 ч"), or else the sleep score. */
export function formatDeviceHealthSleepValue(summary: Summary): string {
  const { durationMinutes = null, score = null } = summary?.sleep ?? {}
  if (durationMinutes !== null) return formatDurationHours(durationMinutes)
  return score === null ? '-' : `оценка ${formatLoadValue(score)}`
}

/** Like `formatDeviceHealthSleepValue`, but with hours and minutes: "7 ч 05". */
export function formatWatchSleepGridValue(summary: Summary): string {
  const duration = summary?.sleep?.durationMinutes
  if (!isDefined(duration)) return formatDeviceHealthSleepValue(summary)
  const minutes = Math.max(0, Math.round(duration))
  const rest = minutes % 60
  return `${Math.floor(minutes / 60)} ч${rest > 0 ? ` ${String(rest).padStart(2, '0')}` : ''}`
}

export function formatDeviceHealthSleepDetail(summary: Summary): string {
  return joinParts(...listDeviceHealthSleepDetails(summary))
}

/** Returns the parts of `formatDeviceHealthSleepDetail`, at least one. */
export function listDeviceHealthSleepDetails(summary: Summary): string[] {
  const sleep = summary?.sleep
  if (!sleep) return ['сон не пришёл']
  const { score = null, deepMinutes = null, remMinutes = null } = sleep
  const details = [
    score !== null && `оценка ${formatLoadValue(score)}`,
    deepMinutes !== null && `глубокий ${formatDurationHours(deepMinutes)}`,
    remMinutes !== null && `REM ${formatDurationHours(remMinutes)}`,
  ].filter(detail => detail !== false)
  return details.length > 0 ? details : ['нет детализации сна']
}

/** Returns the resting heart rate, or else the lowest one, or else the average. */
export function getDeviceRestingHeartRateValue(summary: Summary): number | null {
  const rate = summary?.heartRate
  return rate?.restingBpm ?? rate?.minBpm ?? rate?.averageBpm ?? null
}

/** Returns "52" for a measured resting heart rate and "≈48" for an estimate. */
export function formatDeviceHealthRestingHrValue(summary: Summary): string {
  const value = getDeviceRestingHeartRateValue(summary)
  if (value === null) return '-'
  const isMeasured =
    summary?.heartRate?.restingBpm != null && !isEstimatedRestingHrSource(readSource(summary))
  return `${isMeasured ? '' : '≈'}${formatLoadValue(value)}`
}

/** The parts of the text that `formatDeviceHealthHeartRateDetail` returns, in this order. */
export interface HeartRateDetails {
  /** How the resting heart rate was determined, or why it is missing. */
  origin?: string
  average?: string | false
  others?: readonly (string | false | null)[]
}

/**
 * Describes how the resting heart rate was determined, in most cases followed by other heart rates of the
 * day.
 */
export function formatDeviceHealthHeartRateDetail(summary: Summary): string {
  const { average, origin, others = [] } = getDeviceHealthHeartRateDetails(summary)
  return joinParts(origin, average, ...others)
}

export function getDeviceHealthHeartRateDetails(summary: Summary): HeartRateDetails {
  const rate = summary?.heartRate
  if (!rate) return { origin: 'пульс не пришёл' }
  const source = readSource(summary)
  const average = describeAverage(rate)
  const maximum = describeMaximum(rate)
  const others = [describeMinimum(rate), maximum]
  switch (source) {
    case 'calculated-from-sleep-heart-rate':
      return describeSleepRate(summary)
    case 'health-connect-resting-record':
      return { origin: 'получен напрямую' }
    case 'direct-watch-resting':
      return { origin: 'получен с часов' }
    case 'estimated-from-min-heart-rate':
      return { origin: '≈ по минимальному пульсу', average, others: [maximum] }
    case 'estimated-from-average-heart-rate':
      return { origin: '≈ по среднему пульсу', others }
  }
  if (rate.restingBpm == null && hasDeviceHeartRateData(summary)) {
    const origin = `≈ по ${rate.minBpm == null ? 'среднему' : 'минимальному'} пульсу`
    return { origin, average, others }
  }
  if (isEstimatedRestingHrSource(source)) return { origin: 'пульс покоя рассчитан', average, others }
  if (average || others.some(Boolean)) return { average, others }
  return { origin: rate.restingBpm == null ? 'нет пульса покоя' : 'в покое' }
}

/** Returns the latest value of the day, or else the average. */
export function formatDeviceHealthOxygenValue(summary: Summary): string {
  const oxygen = summary?.oxygenSaturation
  const percent = oxygen?.latestPercent ?? oxygen?.averagePercent
  return isDefined(percent) ? `${formatLoadValue(percent)}%` : '-'
}

export function formatDeviceHealthOxygenDetail(summary: Summary): string {
  const oxygen = summary?.oxygenSaturation
  if (!oxygen?.sampleCount) return 'нет данных'
  const { averagePercent, maxPercent, minPercent, sampleCount } = oxygen
  return joinParts(
    averagePercent != null && `средний ${formatLoadValue(averagePercent)}%`,
    minPercent != null &&
      maxPercent != null &&
      `${formatLoadValue(minPercent)}-${formatLoadValue(maxPercent)}%`,
    `${sampleCount} зам.`,
  )
}

/** Returns the number of workouts. */
export function formatDeviceHealthWorkoutValue(summary: Summary): string {
  return String(summary?.workout?.count ?? '-')
}

export function formatDeviceHealthWorkoutDetail(summary: Summary): string {
  const workout = summary?.workout
  if (!workout) return 'тренировки не пришли'
  const { totalDurationMinutes = null, totalDistanceMeters = null, averageHeartRateBpm = null } = workout
  return (
    joinParts(
      totalDurationMinutes !== null && formatDurationHours(totalDurationMinutes),
      totalDistanceMeters !== null && formatDistanceMeters(totalDistanceMeters),
      averageHeartRateBpm !== null && `ср. пульс ${formatLoadValue(averageHeartRateBpm)}`,
    ) || 'внешних тренировок нет'
  )
}

/** Returns the part of the night from which the resting heart rate was calculated: "сон 23:10-06:40". */
export function formatDeviceHealthRawTimeRange(
  rawPayload: DeviceHealthDailySummary['rawPayload'],
): string | null {
  const start = readDeviceHealthRawText(rawPayload, 'restingHeartRateWindowStart')
  const end = readDeviceHealthRawText(rawPayload, 'restingHeartRateWindowEnd')
  return start && end ? `сон ${formatTimeRange(start, end)}` : null
}

function readSource(summary: Summary): string | null {
  return readDeviceHealthRawText(summary?.rawPayload, 'restingHeartRateSource')
}

function describeSleepRate(summary: Summary): HeartRateDetails {
  const sampleCount = readDeviceHealthRawCount(summary?.rawPayload, 'sleepHeartRateSampleCount')
  const window = formatDeviceHealthRawTimeRange(summary?.rawPayload ?? null)
  return { origin: 'средний за сон', others: [sampleCount > 0 && `${sampleCount} зам.`, window] }
}

function describeAverage({ averageBpm }: HeartRateSummary): string | false {
  return averageBpm != null && `средний ${formatLoadValue(averageBpm)}`
}

function describeMinimum({ minBpm }: HeartRateSummary): string | false {
  return minBpm != null && `мин ${formatLoadValue(minBpm)}`
}

function describeMaximum({ maxBpm }: HeartRateSummary): string | false {
  return maxBpm != null && `макс ${formatLoadValue(maxBpm)}`
}

function joinParts(...parts: (string | false | null | undefined)[]): string {
  return parts.filter(Boolean).join(' · ')
}
