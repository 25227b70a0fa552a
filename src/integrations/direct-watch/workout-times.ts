import { isGiven } from '../../lib/guards'
import { remember } from '../../lib/remember'
import { normalizeIsoString } from '../../lib/timestamp-utils'
import type { DirectWatchDecryptedPacket } from './packet-record'
import type { DirectWatchProbeResult } from './result-records'
import { getDirectWatchWorkoutFileGroupKey } from './workout-files'

/**
 * Everything that a reading holds. The files of a workout that bear no readable time have the one at which it began:
 * without a day of its own a workout would never be built.
 */
export const getDirectWatchPackets = remember(
  ({ decryptedPackets = [] }: DirectWatchProbeResult): DirectWatchDecryptedPacket[] => {
    if (!decryptedPackets.some(isTimeless)) return decryptedPackets
    return decryptedPackets.map(packet => {
      const timestamp = isTimeless(packet) && findStart(packet, decryptedPackets)
      return timestamp ? { ...packet, activityFile: { ...packet.activityFile, timestamp } } : packet
    })
  },
)

const isTimeless = ({ activityFile }: DirectWatchDecryptedPacket): boolean =>
  activityFile?.type === 1 && !normalizeIsoString(activityFile.timestamp)

function findStart(
  packet: DirectWatchDecryptedPacket,
  packets: readonly DirectWatchDecryptedPacket[],
): string | undefined {
  const key = getDirectWatchWorkoutFileGroupKey(packet.activityFile)
  const others = packets.filter(
    ({ activityFile }) => key !== null && getDirectWatchWorkoutFileGroupKey(activityFile) === key,
  )
  const ofWorkout = [packet, ...others]
  const starts = [
    ...ofWorkout.map(({ activityWorkoutStartTime }) => activityWorkoutStartTime),
    ...ofWorkout.map(({ activitySamples }) => activitySamples?.[0]?.sampleTime),
  ]
  return starts.map(normalizeIsoString).find(isGiven)
}
