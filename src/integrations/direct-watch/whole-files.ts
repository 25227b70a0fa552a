import { LONGEST_WORKOUT_MINUTES } from '../../lib/device-health/one-training'
import { isGiven } from '../../lib/guards'
import { groupBy } from '../../lib/lists'
import { getDirectWatchTimestampMs, isDirectWatchDayDetailFile } from './entry-dates'
import { collectDirectWatchActivityFiles } from './named-files'
import type { DirectWatchActivityFile, DirectWatchDecryptedPacket } from './packet-record'
import { collectCompleteDirectWatchPackets, getDirectWatchFileKey, getDirectWatchPacketKey } from './packets'
import type { DirectWatchActivityFileProbeRequest, DirectWatchProbeResult } from './result-records'
import { getDirectWatchWorkoutFileGroupKey } from './workout-files'
import { getDirectWatchWorkoutEndMs } from './workouts'

const LONGEST_FILE_MS = LONGEST_WORKOUT_MINUTES * 60_000
/** What has not come by then does not come any more. */
const LONGEST_WAIT_MS = 2 * LONGEST_FILE_MS

type Packets = readonly DirectWatchDecryptedPacket[]

/**
 * The ids of those files among the packets that were read whole, as the watch wrote them. A workout counts only with
 * all its files, and with the minutes of its time: the watch closes those hours later, and most of its pulse stands
 * there. The minutes wait for a workout in the same way.
 */
export function collectDirectWatchAckFileIds(probe: DirectWatchProbeResult, dayPackets: Packets): string[] {
  const requests = probe.activityFileProbeRequests ?? []
  const arrived = collectCompleteDirectWatchPackets(probe)
  const arrivedKeys = new Set(arrived.map(getDirectWatchPacketKey))
  const ids = requests
    .filter(isWholeFile)
    .map(({ idHex }) => (idHex ?? '').trim())
    .filter(id => id !== '' && arrivedKeys.has(getDirectWatchFileKey(id)))
  const whole = new Set(ids.map(getDirectWatchFileKey))
  const isOpen = (file: DirectWatchActivityFile) => !whole.has(getDirectWatchFileKey(file.idHex))
  const openFiles = requests
    .map(({ activityFile }) => activityFile)
    .filter(isGiven)
    .filter(isOpen)
  const openWorkouts = new Set([
    ...[...collectDirectWatchActivityFiles(probe).filter(isOpen), ...openFiles].map(
      getDirectWatchWorkoutFileGroupKey,
    ),
    ...findWorkoutsBeforeTheirMinutes(arrived, openFiles.filter(isDirectWatchDayDetailFile)),
  ])
  const openWorkoutFiles = openFiles.filter(({ type }) => type === 1)
  const wanted = new Set(
    dayPackets
      .filter(({ activityFile }) => !openWorkouts.has(getDirectWatchWorkoutFileGroupKey(activityFile) ?? ''))
      .filter(packet => !mayMeet(readMinutes(packet), openWorkoutFiles))
      .map(getDirectWatchPacketKey),
  )
  return [...new Set(ids)].filter(id => wanted.has(getDirectWatchFileKey(id)))
}

const isWholeFile = ({ status, crcValid, parsed }: DirectWatchActivityFileProbeRequest): boolean =>
  status === 'complete' && crcValid === true && parsed === true

function findWorkoutsBeforeTheirMinutes(
  packets: Packets,
  openMinutes: readonly DirectWatchActivityFile[],
): string[] {
  const measuredUntil = Math.max(...packets.map(packet => readMinutes(packet)?.end ?? 0))
  const groups = groupBy(packets, ({ activityFile }) => getDirectWatchWorkoutFileGroupKey(activityFile) ?? '')
  groups.delete('')
  return [...groups]
    .filter(([, files]) => {
      const start = getDirectWatchTimestampMs(files[0]?.activityFile)
      if (!isRecent(start + LONGEST_FILE_MS)) return false
      const end = getDirectWatchWorkoutEndMs(files) ?? start
      return isRecent(end) && (end > measuredUntil || mayMeet({ start, end }, openMinutes))
    })
    .map(([key]) => key)
}

interface Span {
  start: number
  end: number
}

/** Whether one of these files could hold something of the time; nobody knows yet where they end. */
function mayMeet(time: Span | null, openFiles: readonly DirectWatchActivityFile[]): boolean {
  if (!time || !isRecent(time.end)) return false
  return openFiles
    .map(getDirectWatchTimestampMs)
    .some(start => start <= time.end && time.start <= start + LONGEST_FILE_MS)
}

const isRecent = (moment: number): boolean => moment > Date.now() - LONGEST_WAIT_MS

function readMinutes({ activityFile, activitySamples }: DirectWatchDecryptedPacket): Span | null {
  if (!isDirectWatchDayDetailFile(activityFile) || !activitySamples?.length) return null
  const [start = 0, end = 0] = [activitySamples[0], activitySamples.at(-1)].map(
    sample => Date.parse(sample?.sampleTime ?? '') || 0,
  )
  return { start, end }
}
