/** Formats the values of one day for the tiles of the watch screen. */
import type { DeviceHealthDailySummary } from '../../../types/device-health'
import { formatTimeRange } from '../../dates'
import { formatNumber, isPositiveNumber } from '../../text'
import { formatLoadValue } from '../../training/day/execution-texts'
import { getWatchStepCount, hasDeviceSleepData } from '../device-health-values'
import { formatDeviceHealthSleepDetail } from './device-health-texts'

type Summary = DeviceHealthDailySummary | null

/** The sleep duration at which the progress ring is full. */
const FULL_NIGHT_MINUTES = 480

/** Returns the step count with grouped digits: "11 480". */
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

/** Returns the start and end of the sleep ("23:10-06:40"), or else its other details. */
export function formatWatchSleepWindow(summary: Summary): string {
  const { endTime, startTime } = summary?.sleep ?? {}
  if (startTime && endTime) return formatTimeRange(startTime, endTime)
  return hasDeviceSleepData(summary) ? formatDeviceHealthSleepDetail(summary) : 'нет данных сна'
}

/** Returns the sleep duration as a percentage of a full night, at most 100. */
export function getWatchSleepProgress(summary: Summary): number {
  const duration = summary?.sleep?.durationMinutes
  return isPositiveNumber(duration) ? Math.min(100, Math.round((duration / FULL_NIGHT_MINUTES) * 100)) : 0
}
