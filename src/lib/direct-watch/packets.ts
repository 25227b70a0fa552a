import { isDefined } from '../guards'
import { getDirectWatchTimestampMs } from './entry-dates'
import type { DirectWatchDecryptedPacket } from './packet-record'
import type { DirectWatchProbeResult } from './result-records'
import { getDirectWatchPackets } from './workout-times'

/**
 * Selects the packets with complete files. If the watch sent a file several times, the most complete copy
 * counts.
 */

export const hasDirectWatchActivityFile = ({ activityFile }: DirectWatchDecryptedPacket): boolean =>
  Boolean(activityFile?.timestamp)

export const isCompleteDirectWatchActivityPacket = (packet: DirectWatchDecryptedPacket): boolean =>
  packet.activityFileCrcValid === true

/** Returns the file id in upper case for comparisons, because the watch uses both cases. */
export const getDirectWatchFileKey = (idHex: string | null | undefined): string =>
  (idHex ?? '').trim().toUpperCase()

export const getDirectWatchPacketKey = ({ activityFile }: DirectWatchDecryptedPacket): string =>
  getDirectWatchFileKey(activityFile?.idHex)

/**
 * Returns the properties of a file without its data, as they are stored in the raw cache and in raw payloads.
 */
export function buildDirectWatchFileMetadata(packet: DirectWatchDecryptedPacket) {
  const { activityFile } = packet
  return {
    crcValid: packet.activityFileCrcValid ?? null,
    detailType: activityFile?.detailType ?? null,
    idHex: activityFile?.idHex ?? null,
    kind: packet.activityFileKind ?? activityFile?.kind ?? null,
    parsed: packet.activityFileParsed ?? null,
    payloadBytes: packet.activityFilePayloadBytes ?? null,
    sampleCount: packet.activitySampleCount ?? null,
    subtype: activityFile?.subtype ?? null,
    timestamp: activityFile?.timestamp ?? null,
    type: activityFile?.type ?? null,
    version: activityFile?.version ?? null,
  }
}

/** Returns the packets with a valid checksum, one for each file. */
export function collectCompleteDirectWatchPackets(
  probe: DirectWatchProbeResult,
): DirectWatchDecryptedPacket[] {
  const packets = getDirectWatchPackets(probe).filter(hasDirectWatchActivityFile)
  return dedupeDirectWatchActivityPackets(packets.filter(isCompleteDirectWatchActivityPacket))
}

/** Keeps the most complete packet of each file. Packets without a file id are all kept. */
export function dedupeDirectWatchActivityPackets(
  packets: readonly DirectWatchDecryptedPacket[],
): DirectWatchDecryptedPacket[] {
  const best = new Map<unknown, DirectWatchDecryptedPacket>()
  for (const packet of packets) {
    const key = getDirectWatchPacketKey(packet) || packet
    const bestSoFar = best.get(key)
    if (!bestSoFar || scoreDirectWatchActivityPacket(packet) >= scoreDirectWatchActivityPacket(bestSoFar)) {
      best.set(key, packet)
    }
  }
  return [...best.values()]
}

const SUMMARY_FIELDS = [
  'activityWorkoutStartTime',
  'activityWorkoutEndTime',
  'activityWorkoutDurationMinutes',
  'activityWorkoutDistanceMeters',
  'activityWorkoutSteps',
  'activityWorkoutType',
  'activityCalories',
  'activityHeartRateAvg',
  'activitySpo2Avg',
  'activityStressAvg',
] as const

/**
 * Rates how complete the file in this packet is. A valid checksum counts most, followed by the last chunk,
 * the number of summary fields, the number of samples and the size.
 */
export function scoreDirectWatchActivityPacket(packet: DirectWatchDecryptedPacket): number {
  const { activityChunkNumber, activityChunkTotal } = packet
  const isLastChunk = isDefined(activityChunkTotal) && activityChunkNumber === activityChunkTotal
  const sampleCount = Math.max(
    packet.activitySampleCount ?? 0,
    packet.activitySamples?.length ?? 0,
    packet.activityWorkoutGpsSampleCount ?? 0,
    packet.activityWorkoutGpsSamples?.length ?? 0,
  )
  return (
    (isCompleteDirectWatchActivityPacket(packet) ? 1_000_000 : 0) +
    (isLastChunk ? 100_000 : 0) +
    SUMMARY_FIELDS.filter(field => isDefined(packet[field]) && packet[field] !== '').length * 10_000 +
    sampleCount * 100 +
    (packet.activityFilePayloadBytes ?? 0) +
    (packet.activityFileRawHex?.length ?? 0)
  )
}

export function mergeDirectWatchPackets(
  left: readonly DirectWatchDecryptedPacket[],
  right: readonly DirectWatchDecryptedPacket[],
): DirectWatchDecryptedPacket[] {
  return [...new Set([...left, ...right])]
}

/**
 * Returns the newest packet for which `predicate` is true. Prefers any complete packet to an incomplete one.
 */
export function pickLatestDirectWatchPacket(
  packets: readonly DirectWatchDecryptedPacket[],
  predicate: (packet: DirectWatchDecryptedPacket) => boolean,
): DirectWatchDecryptedPacket | null {
  const [latest = null] = packets
    .filter(predicate)
    .sort(
      (left, right) =>
        Number(isCompleteDirectWatchActivityPacket(right)) -
          Number(isCompleteDirectWatchActivityPacket(left)) ||
        getDirectWatchTimestampMs(right.activityFile) - getDirectWatchTimestampMs(left.activityFile),
    )
  return latest
}
