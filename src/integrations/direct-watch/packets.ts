import { isGiven } from '../../lib/guards'
import { getDirectWatchTimestampMs } from './entry-dates'
import { collectDirectWatchActivityFiles } from './named-files'
import type { DirectWatchDecryptedPacket } from './packet-record'
import type { DirectWatchActivityFileProbeRequest, DirectWatchProbeResult } from './result-records'
import { getDirectWatchWorkoutFileGroupKey } from './workout-files'
import { getDirectWatchPackets } from './workout-times'

/** Which of the packets of a reading count, and which copy of a file that came more than once. */

export const hasDirectWatchActivityFile = ({ activityFile }: DirectWatchDecryptedPacket): boolean =>
  Boolean(activityFile?.timestamp)

export const isCompleteDirectWatchActivityPacket = (packet: DirectWatchDecryptedPacket): boolean =>
  packet.activityFileCrcValid === true

/** The watch writes the id of a file in either letter case. */
export const getDirectWatchFileKey = (idHex: string | null | undefined): string =>
  (idHex ?? '').trim().toUpperCase()

export const getDirectWatchPacketKey = ({ activityFile }: DirectWatchDecryptedPacket): string =>
  getDirectWatchFileKey(activityFile?.idHex)

/** The files of a reading that arrived unharmed, each once. */
export function collectCompleteDirectWatchPackets(
  probe: DirectWatchProbeResult,
): DirectWatchDecryptedPacket[] {
  const packets = getDirectWatchPackets(probe).filter(hasDirectWatchActivityFile)
  return dedupeDirectWatchActivityPackets(packets.filter(isCompleteDirectWatchActivityPacket))
}

/** The best copy of a file takes the place of the first one; a packet without an id is a file of its own. */
export function dedupeDirectWatchActivityPackets(
  packets: readonly DirectWatchDecryptedPacket[],
): DirectWatchDecryptedPacket[] {
  const best = new Map<unknown, DirectWatchDecryptedPacket>()
  for (const packet of packets) {
    const key = getDirectWatchPacketKey(packet) || packet
    const known = best.get(key)
    if (!known || scoreDirectWatchActivityPacket(packet) >= scoreDirectWatchActivityPacket(known)) {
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

/** How much of its file a packet holds. */
export function scoreDirectWatchActivityPacket(packet: DirectWatchDecryptedPacket): number {
  const { activityChunkNumber, activityChunkTotal } = packet
  const isLastChunk = isGiven(activityChunkTotal) && activityChunkNumber === activityChunkTotal
  const sampleCount = Math.max(
    packet.activitySampleCount ?? 0,
    packet.activitySamples?.length ?? 0,
    packet.activityWorkoutGpsSampleCount ?? 0,
    packet.activityWorkoutGpsSamples?.length ?? 0,
  )
  return (
    (isCompleteDirectWatchActivityPacket(packet) ? 1_000_000 : 0) +
    (isLastChunk ? 100_000 : 0) +
    SUMMARY_FIELDS.filter(field => isGiven(packet[field]) && packet[field] !== '').length * 10_000 +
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

/**
 * The ids of those files among the packets that were read whole, as the watch wrote them. A workout counts only with
 * all its files: the server would replace it by what a later reading makes of the rest.
 */
export function collectDirectWatchAckFileIds(
  probe: DirectWatchProbeResult,
  dayPackets: readonly DirectWatchDecryptedPacket[],
): string[] {
  const requests = probe.activityFileProbeRequests ?? []
  const arrived = new Set(collectCompleteDirectWatchPackets(probe).map(getDirectWatchPacketKey))
  const ids = requests
    .filter(isWholeFile)
    .map(({ idHex }) => (idHex ?? '').trim())
    .filter(id => id !== '' && arrived.has(getDirectWatchFileKey(id)))
  const whole = new Set(ids.map(getDirectWatchFileKey))
  const named = [
    ...collectDirectWatchActivityFiles(probe),
    ...requests.map(({ activityFile }) => activityFile),
  ]
  const openWorkouts = new Set(
    named
      .filter(file => !whole.has(getDirectWatchFileKey(file?.idHex)))
      .map(getDirectWatchWorkoutFileGroupKey)
      .filter(isGiven),
  )
  const wanted = new Set(
    dayPackets
      .map(({ activityFile }) => activityFile)
      .filter(file => !openWorkouts.has(getDirectWatchWorkoutFileGroupKey(file) ?? ''))
      .map(file => getDirectWatchFileKey(file?.idHex)),
  )
  return [...new Set(ids)].filter(id => wanted.has(getDirectWatchFileKey(id)))
}

const isWholeFile = ({ status, crcValid, parsed }: DirectWatchActivityFileProbeRequest): boolean =>
  status === 'complete' && crcValid === true && parsed === true
