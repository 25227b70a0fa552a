import { getDirectWatchFedEntryDates, isDirectWatchPacketOfDay } from './entry-dates'
import type { DirectWatchDecryptedPacket } from './packet-record'
import {
  collectCompleteDirectWatchPackets,
  digestDirectWatchFile,
  getDirectWatchFileKey,
  getDirectWatchPacketKey,
  hasDirectWatchActivityFile,
} from './packets'
import type { DirectWatchProbeResult } from './result-records'
import {
  describeRecord,
  isTrue,
  normalizeIdText,
  normalizeNullableBoolean,
  normalizeNumber,
  normalizeString,
  normalizeStringList,
} from './values'
import { getDirectWatchPackets } from './workout-times'

/** One file of a reading, as the phone remembers it until the watch may forget it. */
export const normalizeDirectWatchRawCacheFile = describeRecord(
  {
    crcValid: normalizeNullableBoolean,
    detailType: normalizeNumber,
    idHex: normalizeIdText,
    kind: normalizeString,
    parsed: normalizeNullableBoolean,
    payloadBytes: normalizeNumber,
    rawHex: normalizeString,
    sampleCount: normalizeNumber,
    subtype: normalizeNumber,
    timestamp: normalizeString,
    type: normalizeNumber,
    version: normalizeNumber,
    /** The days that would lack something without it. */
    entryDates: normalizeStringList,
    /** Complete, with its checksum right, and understood. */
    isWhole: isTrue,
    /** The watch has confirmed that it let go of it. */
    isForgotten: isTrue,
  },
  { idHex: '', entryDates: [], isWhole: false, isForgotten: false },
)
export type DirectWatchRawCacheFile = ReturnType<typeof normalizeDirectWatchRawCacheFile>

/** Damaged files too: the phone has to know that the watch must keep them. */
export function collectDirectWatchRawCacheFiles(
  entryDate: string,
  probe: DirectWatchProbeResult,
  ackFileIds: readonly string[],
): DirectWatchRawCacheFile[] {
  const chosen = new Map(
    collectCompleteDirectWatchPackets(probe).map(
      packet => [getDirectWatchPacketKey(packet), packet] as const,
    ),
  )
  const whole = new Set(ackFileIds.map(getDirectWatchFileKey))
  const files = new Map<string, DirectWatchRawCacheFile>()
  for (const packet of getDirectWatchPackets(probe)) {
    const idHex = packet.activityFile?.idHex?.trim()
    const isOfDay = hasDirectWatchActivityFile(packet) && isDirectWatchPacketOfDay(packet, entryDate)
    if (!idHex || !isOfDay || files.has(idHex)) continue
    const key = getDirectWatchPacketKey(packet)
    files.set(idHex, describeFile(idHex, chosen.get(key) ?? packet, whole.has(key)))
  }
  return [...files.values()]
}

function describeFile(
  idHex: string,
  packet: DirectWatchDecryptedPacket,
  isWhole: boolean,
): DirectWatchRawCacheFile {
  return {
    ...digestDirectWatchFile(packet),
    idHex,
    rawHex: packet.activityFileRawHex ?? null,
    entryDates: getDirectWatchFedEntryDates(packet),
    isWhole,
    isForgotten: false,
  }
}

/** A file that has grown, or arrived whole where it was damaged before, is not the same any more. */
export const isSameDirectWatchFile = (
  left: DirectWatchRawCacheFile,
  right: DirectWatchRawCacheFile,
): boolean =>
  getDirectWatchFileKey(left.idHex) === getDirectWatchFileKey(right.idHex) &&
  describeDirectWatchFileState(left) === describeDirectWatchFileState(right)

export const describeDirectWatchFileState = (file: DirectWatchRawCacheFile): string =>
  JSON.stringify(
    normalizeDirectWatchRawCacheFile({
      ...file,
      idHex: getDirectWatchFileKey(file.idHex),
      rawHex: null,
      isForgotten: false,
    }),
  )
