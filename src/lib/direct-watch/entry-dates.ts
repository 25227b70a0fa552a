import { isDefined } from '../guards'
import { groupBy } from '../lists'
import { memoize } from '../memoize'
import { getDirectWatchActivityEntryDate, getDirectWatchTimestampEntryDate } from './file-dates'
import type {
  DirectWatchActivityFile,
  DirectWatchActivitySample,
  DirectWatchDecryptedPacket,
} from './packet-record'
import { isMeaningfulDirectWatchNumber } from './values'

type File = DirectWatchActivityFile | null | undefined

const SLEEP_SUBTYPES = [8, 3]

export const getDirectWatchSampleEntryDate = (sample: DirectWatchActivitySample, file: File): string | null =>
  getDirectWatchTimestampEntryDate(sample.sampleTime, file)

/**
 * Groups the samples of a packet by date. Caches the result, because it is needed for each of up to 30 dates.
 */
const groupSamplesByEntryDate = memoize(
  ({ activitySamples = [], activityFile }: DirectWatchDecryptedPacket) => {
    const days = groupBy(activitySamples, sample => getDirectWatchSampleEntryDate(sample, activityFile) ?? '')
    days.delete('')
    return days
  },
)

export const getDirectWatchSamplesForEntryDate = (
  packet: DirectWatchDecryptedPacket,
  entryDate: string,
): DirectWatchActivitySample[] => groupSamplesByEntryDate(packet).get(entryDate) ?? []

export const hasDirectWatchSampleForEntryDate = (
  packet: DirectWatchDecryptedPacket,
  entryDate: string,
): boolean => groupSamplesByEntryDate(packet).has(entryDate)

/** Returns the timestamp of the file in milliseconds, or 0 if it is missing or invalid. */
export const getDirectWatchTimestampMs = (file: File): number => Date.parse(file?.timestamp ?? '') || 0

export const isDirectWatchSleepFile = (file: File): boolean =>
  isDefined(file?.subtype) && SLEEP_SUBTYPES.includes(file.subtype)

/** True for a file with day samples: heart rate, SpO2, steps and stress, measured all day long. */
export const isDirectWatchDayDetailFile = (file: File): boolean =>
  file?.type === 0 && file.subtype === 0 && file.detailType === 0

/** Returns the date on which the sleep ended, or null if the file contains no sleep. */
export function getDirectWatchSleepEntryDate(packet: DirectWatchDecryptedPacket): string | null {
  const { activityFile, sleepEndTime, sleepStartTime } = packet
  if (!isDirectWatchSleepFile(activityFile)) return null
  return (
    getDirectWatchTimestampEntryDate(sleepEndTime, activityFile) ??
    getDirectWatchTimestampEntryDate(sleepStartTime, activityFile) ??
    getDirectWatchActivityEntryDate(activityFile)
  )
}

/**
 * True if the file contributes to this date. Unlike `isDirectWatchActivityOfDay` includes sleep that ended on
 * it.
 */
export function isDirectWatchPacketOfDay(packet: DirectWatchDecryptedPacket, entryDate: string): boolean {
  return isDirectWatchActivityOfDay(packet, entryDate) || getDirectWatchSleepEntryDate(packet) === entryDate
}

/** True if the timestamp of the file or one of its samples is on this date. */
export function isDirectWatchActivityOfDay(packet: DirectWatchDecryptedPacket, entryDate: string): boolean {
  return (
    getDirectWatchActivityEntryDate(packet.activityFile) === entryDate ||
    hasDirectWatchSampleForEntryDate(packet, entryDate)
  )
}

/**
 * Returns the dates that would lack data without this file. The file is acknowledged when the server has all
 * of them, so a date without a measurement must not be included: the file might stay on the watch forever.
 */
export const listDirectWatchDataDates = memoize((packet: DirectWatchDecryptedPacket): string[] => {
  const { activityFile } = packet
  const days = [...groupSamplesByEntryDate(packet)]
    .filter(([, samples]) => samples.some(hasMeasurement))
    .map(([entryDate]) => entryDate)
  const hasOnlyDaySamples = isDirectWatchDayDetailFile(activityFile) && days.length > 0
  const ownDate = getDirectWatchSleepEntryDate(packet) ?? getDirectWatchActivityEntryDate(activityFile)
  return [...new Set(hasOnlyDaySamples ? days : [ownDate, ...days])].filter(isDefined).sort()
})

const hasMeasurement = ({ heartRate, spo2, steps, stress }: DirectWatchActivitySample): boolean =>
  isDefined(stress) || [heartRate, spo2, steps].some(isMeaningfulDirectWatchNumber)
