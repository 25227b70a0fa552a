import {
  getDirectWatchActivityEntryDate,
  getDirectWatchTimestampEntryDate,
} from '../../lib/direct-watch/file-dates'
import { isGiven } from '../../lib/guards'
import { groupBy } from '../../lib/lists'
import { remember } from '../../lib/remember'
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

/** A month is built day by day out of the same reading, with its tens of thousands of minutes. */
const groupSamplesByEntryDate = remember(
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

/** The moment of a file in milliseconds, 0 for one that cannot be read. */
export const getDirectWatchTimestampMs = (file: File): number => Date.parse(file?.timestamp ?? '') || 0

export const isDirectWatchSleepFile = (file: File): boolean =>
  isGiven(file?.subtype) && SLEEP_SUBTYPES.includes(file.subtype)

/** The minutes of a day. */
export const isDirectWatchDayDetailFile = (file: File): boolean =>
  file?.type === 0 && file.subtype === 0 && file.detailType === 0

/** A night belongs to the day on which it ends; null for a file that holds no sleep. */
export function getDirectWatchSleepEntryDate(packet: DirectWatchDecryptedPacket): string | null {
  const { activityFile, sleepEndTime, sleepStartTime } = packet
  if (!isDirectWatchSleepFile(activityFile)) return null
  return (
    getDirectWatchTimestampEntryDate(sleepEndTime, activityFile) ??
    getDirectWatchTimestampEntryDate(sleepStartTime, activityFile) ??
    getDirectWatchActivityEntryDate(activityFile)
  )
}

/** Whether the file has a part in this day: in its figures, its minutes or its night. */
export function isDirectWatchPacketOfDay(packet: DirectWatchDecryptedPacket, entryDate: string): boolean {
  return isDirectWatchActivityOfDay(packet, entryDate) || getDirectWatchSleepEntryDate(packet) === entryDate
}

export function isDirectWatchActivityOfDay(packet: DirectWatchDecryptedPacket, entryDate: string): boolean {
  return (
    getDirectWatchActivityEntryDate(packet.activityFile) === entryDate ||
    hasDirectWatchSampleForEntryDate(packet, entryDate)
  )
}

/**
 * The days that would lack something without this file. A night has nothing to give to the evening on which it
 * begins, and a minute without a reading nothing to any day: one that waited for such a day would stay on the watch
 * for ever.
 */
export const getDirectWatchFedEntryDates = remember((packet: DirectWatchDecryptedPacket): string[] => {
  const { activityFile } = packet
  const days = [...groupSamplesByEntryDate(packet)]
    .filter(([, samples]) => samples.some(hasReading))
    .map(([entryDate]) => entryDate)
  const isOnlyMinutes = isDirectWatchDayDetailFile(activityFile) && days.length > 0
  const ownDate = getDirectWatchSleepEntryDate(packet) ?? getDirectWatchActivityEntryDate(activityFile)
  return [...new Set(isOnlyMinutes ? days : [ownDate, ...days])].filter(isGiven).sort()
})

const hasReading = ({ heartRate, spo2, steps, stress }: DirectWatchActivitySample): boolean =>
  isGiven(stress) || [heartRate, spo2, steps].some(isMeaningfulDirectWatchNumber)
