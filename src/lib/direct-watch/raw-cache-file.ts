import { isDirectWatchPacketOfDay, listDirectWatchDataDates } from './entry-dates'
import type { DirectWatchDecryptedPacket } from './packet-record'
import {
  buildDirectWatchFileMetadata,
  collectCompleteDirectWatchPackets,
  getDirectWatchFileKey,
  getDirectWatchPacketKey,
  hasDirectWatchActivityFile,
} from './packets'
import type { DirectWatchProbeResult } from './result-records'
import {
  createRecordNormalizer,
  isTrue,
  normalizeIdText,
  normalizeNullableBoolean,
  normalizeNumber,
  normalizeString,
  normalizeStringList,
} from './values'
import { getDirectWatchPackets } from './workout-times'

/** An activity file in the raw cache. */
export const normalizeDirectWatchRawCacheFile = createRecordNormalizer(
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
    /** The dates that would lack data without this file. */
    entryDates: normalizeStringList,
    /**
     * True if the file was downloaded completely, so that the watch may delete it later. For a workout, its
     * other files and the day samples of the same time must be complete too.
     */
    isWhole: isTrue,
    /** True if the watch has confirmed that it deleted the file. */
    isForgotten: isTrue,
  },
  { idHex: '', entryDates: [], isWhole: false, isForgotten: false },
)
export type DirectWatchRawCacheFile = ReturnType<typeof normalizeDirectWatchRawCacheFile>

/**
 * Returns the files of one date from a device read, including damaged ones. The cache must contain a damaged
 * file, so that the watch doesn't delete it before it was downloaded undamaged.
 */
export function collectDirectWatchRawCacheFiles(
  entryDate: string,
  probe: DirectWatchProbeResult,
  ackFileIds: readonly string[],
): DirectWatchRawCacheFile[] {
  const completePackets = new Map(
    collectCompleteDirectWatchPackets(probe).map(
      packet => [getDirectWatchPacketKey(packet), packet] as const,
    ),
  )
  const acknowledgeableKeys = new Set(ackFileIds.map(getDirectWatchFileKey))
  const files = new Map<string, DirectWatchRawCacheFile>()
  for (const packet of getDirectWatchPackets(probe)) {
    const idHex = packet.activityFile?.idHex?.trim()
    const isOfDay = hasDirectWatchActivityFile(packet) && isDirectWatchPacketOfDay(packet, entryDate)
    if (!idHex || !isOfDay || files.has(idHex)) continue
    const key = getDirectWatchPacketKey(packet)
    files.set(
      idHex,
      createRawCacheFile(idHex, completePackets.get(key) ?? packet, acknowledgeableKeys.has(key)),
    )
  }
  return [...files.values()]
}

function createRawCacheFile(
  idHex: string,
  packet: DirectWatchDecryptedPacket,
  isWhole: boolean,
): DirectWatchRawCacheFile {
  return {
    ...buildDirectWatchFileMetadata(packet),
    idHex,
    rawHex: packet.activityFileRawHex ?? null,
    entryDates: listDirectWatchDataDates(packet),
    isWhole,
    isForgotten: false,
  }
}

/**
 * True if both describe the same file in the same state. The state changes if a file grows, or if it was
 * damaged and is downloaded again undamaged.
 */
export const isSameDirectWatchFileState = (
  left: DirectWatchRawCacheFile,
  right: DirectWatchRawCacheFile,
): boolean =>
  getDirectWatchFileKey(left.idHex) === getDirectWatchFileKey(right.idHex) &&
  serializeDirectWatchFileState(left) === serializeDirectWatchFileState(right)

export const serializeDirectWatchFileState = (file: DirectWatchRawCacheFile): string =>
  JSON.stringify(
    normalizeDirectWatchRawCacheFile({
      ...file,
      idHex: getDirectWatchFileKey(file.idHex),
      rawHex: null,
      isForgotten: false,
    }),
  )
