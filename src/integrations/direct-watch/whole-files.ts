import { LONGEST_WORKOUT_MINUTES } from '../../lib/device-health/workouts/one-training'
import { isGiven } from '../../lib/guards'
import { groupBy } from '../../lib/lists'
import { getDirectWatchTimestampMs, isDirectWatchDayDetailFile } from './entry-dates'
import { collectDirectWatchActivityFiles } from './named-files'
import type { DirectWatchActivityFile, DirectWatchDecryptedPacket } from './packet-record'
import { collectCompleteDirectWatchPackets, getDirectWatchFileKey, getDirectWatchPacketKey } from './packets'
import type {
  DirectWatchActivityFileProbeRequest,
  DirectWatchBackgroundSyncResult,
  DirectWatchProbeResult,
} from './result-records'
import { getDirectWatchWorkoutFileGroupKey } from './workout-files'
import { getDirectWatchWorkoutEndMs } from './workouts'

const MINUTE_MS = 60_000
/** What the watch has not closed by then does not come any more. */
const LONGEST_WAIT_MS = 2 * 24 * 60 * MINUTE_MS
/** How far the minutes wait for a workout of which only the beginning is known. */
const LIKELY_WORKOUT_MS = 4 * 60 * MINUTE_MS

type Packets = readonly DirectWatchDecryptedPacket[]
type Reading = DirectWatchProbeResult & DirectWatchBackgroundSyncResult

/**
 * The ids of those files among the packets that were read whole, as the watch wrote them. A workout counts only with
 * all its files, and with the minutes of its time: the watch closes those hours later, and most of its pulse stands
 * there. The minutes wait for a workout in the same way.
 */
export function collectDirectWatchAckFileIds(probe: Reading, dayPackets: Packets): string[] {
  const oldest = getReadingMs(probe) - LONGEST_WAIT_MS
  const requests = probe.activityFileProbeRequests ?? []
  const arrived = collectCompleteDirectWatchPackets(probe)
  const arrivedKeys = new Set(arrived.map(getDirectWatchPacketKey))
  const ids = requests
    .filter(isWholeFile)
    .map(({ idHex }) => (idHex ?? '').trim())
    .filter(id => id !== '' && arrivedKeys.has(getDirectWatchFileKey(id)))
  const whole = new Set(ids.map(getDirectWatchFileKey))
  const named = [
    ...collectDirectWatchActivityFiles(probe),
    ...requests.map(({ activityFile }) => activityFile),
  ].filter(isGiven)
  const isOpen = (file: DirectWatchActivityFile) => !whole.has(getDirectWatchFileKey(file.idHex))
  const openWorkoutFiles = named.filter(file => file.type === 1 && isOpen(file))
  const openWorkouts = new Set([
    ...openWorkoutFiles.map(getDirectWatchWorkoutFileGroupKey),
    ...findWorkoutsBeforeTheirMinutes(arrived, findOpenMinutes(named, isOpen), oldest),
  ])
  const workoutTimes = openWorkoutFiles.map(getDirectWatchTimestampMs).map(start => ({
    start,
    end: start + LIKELY_WORKOUT_MS,
  }))
  const wanted = new Set(
    dayPackets
      .filter(({ activityFile }) => !openWorkouts.has(getDirectWatchWorkoutFileGroupKey(activityFile) ?? ''))
      .filter(packet => !isAwaited(readMinutes(packet), workoutTimes, oldest))
      .map(getDirectWatchPacketKey),
  )
  return [...new Set(ids)].filter(id => wanted.has(getDirectWatchFileKey(id)))
}

const isWholeFile = ({ status, crcValid, parsed }: DirectWatchActivityFileProbeRequest): boolean =>
  status === 'complete' && crcValid === true && parsed === true

interface Span {
  start: number
  end: number
}

/** The minutes that have not come: each file of them goes on to the next. */
function findOpenMinutes(
  named: readonly DirectWatchActivityFile[],
  isOpen: (file: DirectWatchActivityFile) => boolean,
): Span[] {
  const files = named.filter(isDirectWatchDayDetailFile)
  const starts = files.map(getDirectWatchTimestampMs)
  return files.filter(isOpen).map(file => {
    const start = getDirectWatchTimestampMs(file)
    return { start, end: Math.min(...starts.filter(next => next > start)) }
  })
}

function findWorkoutsBeforeTheirMinutes(
  packets: Packets,
  openMinutes: readonly Span[],
  oldest: number,
): string[] {
  const measuredUntil = Math.max(...packets.map(packet => readMinutes(packet)?.end ?? 0))
  const groups = groupBy(packets, ({ activityFile }) => getDirectWatchWorkoutFileGroupKey(activityFile) ?? '')
  groups.delete('')
  return [...groups]
    .filter(([, files]) => {
      const start = getDirectWatchTimestampMs(files[0]?.activityFile)
      if (start + LONGEST_WORKOUT_MINUTES * MINUTE_MS <= oldest) return false
      const end = getDirectWatchWorkoutEndMs(files) ?? start
      return end > oldest && (end > measuredUntil || isAwaited({ start, end }, openMinutes, oldest))
    })
    .map(([key]) => key)
}

/** Whether something is to come of this time. */
const isAwaited = (time: Span | null, open: readonly Span[], oldest: number): boolean =>
  time !== null && time.end > oldest && open.some(({ start, end }) => start <= time.end && time.start < end)

/** The phone may have read the watch days before the application takes it over. */
function getReadingMs({ backgroundSavedAt, probedAt, syncedAt }: Reading): number {
  const moments = [probedAt, syncedAt, backgroundSavedAt].map(text => Date.parse(text ?? ''))
  return Math.min(Date.now(), ...moments.filter(moment => !Number.isNaN(moment)))
}

function readMinutes({ activityFile, activitySamples }: DirectWatchDecryptedPacket): Span | null {
  if (!isDirectWatchDayDetailFile(activityFile) || !activitySamples?.length) return null
  const [start = 0, end = 0] = [activitySamples[0], activitySamples.at(-1)].map(
    sample => Date.parse(sample?.sampleTime ?? '') || 0,
  )
  return { start, end }
}
