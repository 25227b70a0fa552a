/*
 * Builds one night's sleep summary from the packets of the watch. Packets without sleep are
 * filtered out, the rest are ranked, and the fields of the first one are normalized. The duration
 * is then chosen from the total, the stages and the times together, and the result is dropped if
 * it holds too little data.
 */
import type { SleepSummary } from '../../types/device-health'
import {
  chooseDeviceHealthSleepDuration,
  getDeviceHealthSleepStageTotalMinutes,
  WATCH_SLEEP_MIN_MEANINGFUL_MINUTES,
} from '../device-health/day/device-health-sleep'
import { normalizeIsoString } from '../timestamp-utils'
import { getDirectWatchTimestampMs, isDirectWatchSleepFile } from './entry-dates'
import type { DirectWatchDecryptedPacket } from './packet-record'
import { isMeaningfulDirectWatchNumber, normalizeSleepMetric } from './values'

/** Returns the sleep from the best of these packets, or null if none contains enough data. */
export function buildDirectWatchSleepSummary(
  packets: readonly DirectWatchDecryptedPacket[],
): SleepSummary | null {
  // `filter` returns a new array, so sorting does not reorder the caller's list. The fields come
  // from one packet and are not merged with others.
  const [packet] = packets.filter(isSleepPacket).sort(compareSleepPackets)
  if (!packet) return null
  const values = {
    awakeMinutes: normalizeSleepMetric(packet.sleepAwakeMinutes),
    deepMinutes: normalizeSleepMetric(packet.sleepDeepMinutes),
    durationMinutes: normalizeSleepMetric(packet.sleepDurationMinutes),
    endTime: normalizeIsoString(packet.sleepEndTime),
    lightMinutes: normalizeSleepMetric(packet.sleepLightMinutes),
    remMinutes: normalizeSleepMetric(packet.sleepRemMinutes),
    score: normalizeSleepMetric(packet.sleepScore),
    startTime: normalizeIsoString(packet.sleepStartTime),
  }
  // Overrides the raw total, so the check below judges the chosen duration.
  const sleep = { ...values, durationMinutes: chooseDeviceHealthSleepDuration(values) }
  return hasDirectWatchSleepData(sleep) ? sleep : null
}

function isSleepPacket(packet: DirectWatchDecryptedPacket): boolean {
  const { activityFile, sleepDurationMinutes, sleepEndTime, sleepStartTime } = packet
  // A total of 0 counts as missing here, so such a packet needs a start or end time.
  return (
    isDirectWatchSleepFile(activityFile) && Boolean(sleepDurationMinutes || sleepStartTime || sleepEndTime)
  )
}

function compareSleepPackets(left: DirectWatchDecryptedPacket, right: DirectWatchDecryptedPacket): number {
  // A missing or negative duration becomes -1 and ranks below a real 0.
  const minutes = (packet: DirectWatchDecryptedPacket) =>
    normalizeSleepMetric(packet.sleepDurationMinutes) ?? -1
  // Each `||` moves on to the next criterion only on a tie. A file with a valid checksum therefore
  // wins with 300 minutes against 420 minutes in one without.
  return (
    Number(right.activityFileCrcValid === true) - Number(left.activityFileCrcValid === true) ||
    minutes(right) - minutes(left) ||
    getDirectWatchTimestampMs(right.activityFile) - getDirectWatchTimestampMs(left.activityFile)
  )
}

/** True if the sleep was long enough, or if the watch recorded its stages or a score. */
function hasDirectWatchSleepData(sleep: SleepSummary): boolean {
  const { durationMinutes, score } = sleep
  return (
    (durationMinutes ?? 0) >= WATCH_SLEEP_MIN_MEANINGFUL_MINUTES ||
    getDeviceHealthSleepStageTotalMinutes(sleep) !== null ||
    isMeaningfulDirectWatchNumber(score)
  )
}
