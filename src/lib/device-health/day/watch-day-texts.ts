/** The figures of one day as the tiles of the watch screen show them. */
import type { DeviceHealthDailySummary } from '../../../types/device-health'
import { formatTimeRange } from '../../dates'
import { formatNumber, isPositiveNumber } from '../../text'
import { formatLoadValue } from '../../training/day/execution-texts'
import { getWatchStepCount, hasDeviceSleepData } from '../device-health-values'
import { formatDeviceHealthSleepDetail } from './device-health-texts'

type Summary = DeviceHealthDailySummary | null

/** Eight hours of sleep fill the ring. */
const FULL_NIGHT_MINUTES = 480

/** "11 480" */
export function formatWatchStepsValue(summary: Summary): string {
  const steps = getWatchStepCount(summary)
  return steps === null ? '-' : formatNumber(Math.round(steps))
}

export function formatWatchStepsDetail(summary: Summary): string {
  return getWatchStepCount(summary) === null ? 'шаги не пришли' : 'активность за день'
}

export function formatWatchOptionalNumber(value: number | null): string {
  return value === null ? '-' : formatLoadValue(value)
}

/** "23:10-06:40" */
export function formatWatchSleepWindow(summary: Summary): string {
  const { endTime, startTime } = summary?.sleep ?? {}
  if (startTime && endTime) return formatTimeRange(startTime, endTime)
  return hasDeviceSleepData(summary) ? formatDeviceHealthSleepDetail(summary) : 'нет данных сна'
}

/** In per cent. */
export function getWatchSleepProgress(summary: Summary): number {
  const duration = summary?.sleep?.durationMinutes
  return isPositiveNumber(duration) ? Math.min(100, Math.round((duration / FULL_NIGHT_MINUTES) * 100)) : 0
}
