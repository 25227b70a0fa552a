import type { DeviceHealthDailySummary, SleepSummary } from '../../../types/device-health'
import { isPositiveNumber } from '../../text'

/** Shorter sleep counts as a nap, not as a night. */
export const WATCH_SLEEP_MIN_MEANINGFUL_MINUTES = 120
/** Allowed rounding difference between a reported duration and the sum of sleep stages and time awake. */
const AWAKE_ROUNDING_MINUTES = 2

type Sleep = SleepSummary | null | undefined

/**
 * Returns the best estimate of the minutes asleep. Providers define `durationMinutes` differently: some
 * include the time awake, others report only a part of the night although the sleep stages are complete.
 */
export function chooseDeviceHealthSleepDuration(sleep: SleepSummary): number | null {
  const reported = isPositiveNumber(sleep.durationMinutes) ? sleep.durationMinutes : null
  const awake = isPositiveNumber(sleep.awakeMinutes) ? sleep.awakeMinutes : null
  const stages = getDeviceHealthSleepStageTotalMinutes(sleep)
  const window = getDeviceHealthSleepWindowDurationMinutes(sleep)

  if (isNight(stages)) {
    const includesAwake =
      reported !== null && awake !== null && Math.abs(reported - (stages + awake)) <= AWAKE_ROUNDING_MINUTES
    if (includesAwake || !isNight(reported)) return stages
  }
  if (isNight(reported)) return reported
  if (isNight(window)) return window
  return reported ?? stages ?? window
}

/** Returns the sum of the sleep stages without the time awake, or null. */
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

/** True if the sleep is long enough to count as a night. */
export function hasMeaningfulWatchSleep(sleep: Sleep): boolean {
  return [
    sleep?.durationMinutes,
    getDeviceHealthSleepStageTotalMinutes(sleep),
    getDeviceHealthSleepWindowDurationMinutes(sleep),
  ].some(isNight)
}

/** Returns the stored night instead of a nap, whose score would replace that of the night. */
export function keepNightInsteadOfNap(incoming: SleepSummary | null, stored: Sleep): SleepSummary | null {
  const isNap = incoming !== null && !hasMeaningfulWatchSleep(incoming)
  return isNap && stored && hasMeaningfulWatchSleep(stored) ? stored : incoming
}

/** Replaces `durationMinutes` with the best estimate. Returns the same object if nothing changes. */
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
