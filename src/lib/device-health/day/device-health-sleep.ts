import type { DeviceHealthDailySummary, SleepSummary } from '../../../types/device-health'
import { isPositiveNumber } from '../../text'

/** From here on sleep counts as a night and not as a nap. */
export const WATCH_SLEEP_MIN_MEANINGFUL_MINUTES = 120
/** The minutes awake are rounded separately from the stages. */
const AWAKE_ROUNDING_MINUTES = 2

type Sleep = SleepSummary | null | undefined

/**
 * The best estimate of how long the athlete slept. Providers disagree on what a duration is: some count
 * the time awake in, some report a fragment of the night beside complete stages.
 */
export function chooseDeviceHealthSleepDuration(sleep: SleepSummary): number | null {
  const stated = isPositiveNumber(sleep.durationMinutes) ? sleep.durationMinutes : null
  const awake = isPositiveNumber(sleep.awakeMinutes) ? sleep.awakeMinutes : null
  const stages = getDeviceHealthSleepStageTotalMinutes(sleep)
  const window = getDeviceHealthSleepWindowDurationMinutes(sleep)

  if (isNight(stages)) {
    const includesAwake =
      stated !== null && awake !== null && Math.abs(stated - (stages + awake)) <= AWAKE_ROUNDING_MINUTES
    if (includesAwake || !isNight(stated)) return stages
  }
  if (isNight(stated)) return stated
  if (isNight(window)) return window
  return stated ?? stages ?? window
}

/** The time awake is never part of it. */
export function getDeviceHealthSleepStageTotalMinutes(sleep: Sleep): number | null {
  const stages = [sleep?.deepMinutes, sleep?.lightMinutes, sleep?.remMinutes].filter(isPositiveNumber)
  return stages.length > 0 ? stages.reduce((total, minutes) => total + minutes, 0) : null
}

export function getDeviceHealthSleepWindowDurationMinutes(sleep: Sleep): number | null {
  const start = getDeviceHealthSleepTimeMs(sleep?.startTime)
  const end = getDeviceHealthSleepTimeMs(sleep?.endTime)
  return start !== null && end !== null && end > start ? Math.round((end - start) / 60_000) : null
}

export function getDeviceHealthSleepTimeMs(value: string | null | undefined): number | null {
  const time = Date.parse(value || '')
  return Number.isNaN(time) ? null : time
}

export function hasSameDeviceHealthSleepWindow(left: SleepSummary, right: SleepSummary): boolean {
  const start = getDeviceHealthSleepTimeMs(left.startTime)
  const end = getDeviceHealthSleepTimeMs(left.endTime)
  return (
    start !== null &&
    end !== null &&
    start === getDeviceHealthSleepTimeMs(right.startTime) &&
    end === getDeviceHealthSleepTimeMs(right.endTime)
  )
}

export function hasMeaningfulWatchSleep(sleep: Sleep): boolean {
  return [
    sleep?.durationMinutes,
    getDeviceHealthSleepStageTotalMinutes(sleep),
    getDeviceHealthSleepWindowDurationMinutes(sleep),
  ].some(isNight)
}

/** The same record when its duration already is the best estimate. */
export function normalizeDeviceHealthSleepSummaryForStorage(sleep: SleepSummary): SleepSummary {
  const durationMinutes = chooseDeviceHealthSleepDuration(sleep)
  return durationMinutes === null || durationMinutes === sleep.durationMinutes
    ? sleep
    : { ...sleep, durationMinutes }
}

export function normalizeDeviceHealthDailySummaryForStorage<
  Day extends Pick<DeviceHealthDailySummary, 'sleep'>,
>(summary: Day): Day {
  const sleep = summary.sleep && normalizeDeviceHealthSleepSummaryForStorage(summary.sleep)
  return sleep === summary.sleep ? summary : { ...summary, sleep }
}

function isNight(minutes: number | null | undefined): minutes is number {
  return isPositiveNumber(minutes) && minutes >= WATCH_SLEEP_MIN_MEANINGFUL_MINUTES
}
