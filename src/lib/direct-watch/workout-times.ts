/*
 * Supplies the packets of a probe with usable workout timestamps. A workout file that lacks one
 * gets the start time found in its own packet or in other packets of the same file group. Repaired
 * packets are copies, so the probe keeps its original data. If no start time can be found, the
 * packet stays as it is.
 */
import { isDefined } from '../guards'
import { memoize } from '../memoize'
import { normalizeIsoString } from '../timestamp-utils'
import type { DirectWatchDecryptedPacket } from './packet-record'
import type { DirectWatchProbeResult } from './result-records'
import { getDirectWatchWorkoutFileGroupKey } from './workout-files'

/**
 * Returns all packets of the probe. Workout files without a valid timestamp get the start time of their
 * workout, because a workout without a date would be ignored.
 */
export const getDirectWatchPackets = memoize(
  ({ decryptedPackets = [] }: DirectWatchProbeResult): DirectWatchDecryptedPacket[] => {
    // Without a gap to fill, the caller gets the array of the probe itself and must not modify it.
    if (!decryptedPackets.some(lacksTimestamp)) return decryptedPackets
    return decryptedPackets.map(packet => {
      // The value is false for packets that need no repair and undefined if the search fails. Both
      // lead to the unchanged packet.
      const timestamp = lacksTimestamp(packet) && findWorkoutStartTime(packet, decryptedPackets)
      return timestamp ? { ...packet, activityFile: { ...packet.activityFile, timestamp } } : packet
    })
  },
)

const lacksTimestamp = ({ activityFile }: DirectWatchDecryptedPacket): boolean =>
  activityFile?.type === 1 && !normalizeIsoString(activityFile.timestamp)

function findWorkoutStartTime(
  packet: DirectWatchDecryptedPacket,
  packets: readonly DirectWatchDecryptedPacket[],
): string | undefined {
  const key = getDirectWatchWorkoutFileGroupKey(packet.activityFile)
  // The null check matters: without it, a packet without a group key would match every other
  // packet without one and could take the start of an unrelated workout.
  const workoutPackets = packets.filter(
    ({ activityFile }) => key !== null && getDirectWatchWorkoutFileGroupKey(activityFile) === key,
  )
  // The packet itself comes first, so its own time wins within each kind of source. It is also
  // searched if it has no group key.
  const ofWorkout = [packet, ...workoutPackets]
  // The stated start times of all packets come before the first sample times, so a stated start in
  // another file of the group wins over a sample in this one.
  const starts = [
    ...ofWorkout.map(({ activityWorkoutStartTime }) => activityWorkoutStartTime),
    ...ofWorkout.map(({ activitySamples }) => activitySamples?.[0]?.sampleTime),
  ]
  return starts.map(normalizeIsoString).find(isDefined)
}
