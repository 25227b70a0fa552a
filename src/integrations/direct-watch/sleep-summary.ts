/*
 * Picks one sleep file from a day's packets and turns it into a sleep summary. Packets without
 * sleep are filtered out, the rest are ranked, and only the first is used: figures of different
 * files are never merged. Its values are normalized, then the length is chosen from the total, the
 * stages and the times. The result is null if no file qualifies or if the chosen one says too
 * little to count as a night.
 */
import {
  chooseDeviceHealthSleepDuration,
  getDeviceHealthSleepStageTotalMinutes,
  WATCH_SLEEP_MIN_MEANINGFUL_MINUTES,
} from '../../lib/device-health/day/device-health-sleep'
import { normalizeIsoString } from '../../lib/timestamp-utils'
import type { SleepSummary } from '../../types/device-health'
import { getDirectWatchTimestampMs, isDirectWatchSleepFile } from './entry-dates'
import type { DirectWatchDecryptedPacket } from './packet-record'
import { isMeaningfulDirectWatchNumber, normalizeSleepMetric } from './values'

/** The night of a day, from the best of its sleep files; null when they hold none. */
export function buildDirectWatchSleepSummary(
  packets: readonly DirectWatchDecryptedPacket[],
): SleepSummary | null {
  // `filter` returns a new array, so sorting leaves the caller's list as it was.
  const [packet] = packets.filter(hasSleep).sort(compareNights)
  if (!packet) return null
  const figures = {
    awakeMinutes: normalizeSleepMetric(packet.sleepAwakeMinutes),
    deepMinutes: normalizeSleepMetric(packet.sleepDeepMinutes),
    durationMinutes: normalizeSleepMetric(packet.sleepDurationMinutes),
    endTime: normalizeIsoString(packet.sleepEndTime),
    lightMinutes: normalizeSleepMetric(packet.sleepLightMinutes),
    remMinutes: normalizeSleepMetric(packet.sleepRemMinutes),
    score: normalizeSleepMetric(packet.sleepScore),
    startTime: normalizeIsoString(packet.sleepStartTime),
  }
  // The choice needs the watch's own total as input, so it runs on the finished figures and then
  // replaces that total.
  const sleep = { ...figures, durationMinutes: chooseDeviceHealthSleepDuration(figures) }
  return hasDirectWatchSleepData(sleep) ? sleep : null
}

/**
 * Stages or a score alone are not enough: a total of 0 with a score of 80 and no times is left
 * out.
 */
function hasSleep(packet: DirectWatchDecryptedPacket): boolean {
  const { activityFile, sleepDurationMinutes, sleepEndTime, sleepStartTime } = packet
  return (
    isDirectWatchSleepFile(activityFile) && Boolean(sleepDurationMinutes || sleepStartTime || sleepEndTime)
  )
}

function compareNights(left: DirectWatchDecryptedPacket, right: DirectWatchDecryptedPacket): number {
  // A file that has only times gets -1 and ranks behind one with a total, even if its times span
  // longer.
  const minutes = (packet: DirectWatchDecryptedPacket) =>
    normalizeSleepMetric(packet.sleepDurationMinutes) ?? -1
  // Each difference of 0 passes the decision on to the next. A right checksum outweighs length: a
  // valid file of 300 minutes comes before a damaged one of 480, which is used only when no valid
  // file is left.
  return (
    Number(right.activityFileCrcValid === true) - Number(left.activityFileCrcValid === true) ||
    minutes(right) - minutes(left) ||
    getDirectWatchTimestampMs(right.activityFile) - getDirectWatchTimestampMs(left.activityFile)
  )
}

/** A short sleep counts as a night when the watch has told its stages or has scored it. */
function hasDirectWatchSleepData(sleep: SleepSummary): boolean {
  const { durationMinutes, score } = sleep
  // One of the three is enough. A nap of 90 minutes passes with a score of 60 but not with a score
  // of 0; an unknown length counts as 0 minutes.
  return (
    (durationMinutes ?? 0) >= WATCH_SLEEP_MIN_MEANINGFUL_MINUTES ||
    getDeviceHealthSleepStageTotalMinutes(sleep) !== null ||
    isMeaningfulDirectWatchNumber(score)
  )
}
