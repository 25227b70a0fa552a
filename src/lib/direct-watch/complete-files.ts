import { MAX_WORKOUT_MINUTES } from '../device-health/workouts/workout-records'
import { isDefined } from '../guards'
import { groupBy } from '../lists'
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
/** Data that is still missing after this time is not expected anymore. */
const MAX_WAIT_MS = 2 * 24 * 60 * MINUTE_MS
/** The assumed length of a workout whose files are missing, so that only its start is known. */
const ASSUMED_WORKOUT_MS = 4 * 60 * MINUTE_MS

type Packets = readonly DirectWatchDecryptedPacket[]
type DeviceRead = DirectWatchProbeResult & DirectWatchBackgroundSyncResult

/**
 * Returns the ids of the files in `dayPackets` that the watch may delete: completely downloaded ones whose
 * data is not needed again. The watch provides day samples hours after a workout, and they contain most of
 * its heart rate. A workout and its day samples are therefore returned only when both are complete, or after
 * two days.
 */
export function collectDirectWatchAckFileIds(probe: DeviceRead, dayPackets: Packets): string[] {
  const waitLimitMs = getDeviceReadMs(probe) - MAX_WAIT_MS
  const requests = probe.activityFileProbeRequests ?? []
  const completePackets = collectCompleteDirectWatchPackets(probe)
  const completeKeys = new Set(completePackets.map(getDirectWatchPacketKey))
  const downloadedIds = requests
    .filter(isFullyDownloaded)
    .map(({ idHex }) => (idHex ?? '').trim())
    .filter(id => id !== '' && completeKeys.has(getDirectWatchFileKey(id)))
  const downloadedKeys = new Set(downloadedIds.map(getDirectWatchFileKey))
  const listedFiles = [
    ...collectDirectWatchActivityFiles(probe),
    ...requests.map(({ activityFile }) => activityFile),
  ].filter(isDefined)
  const isMissing = (file: DirectWatchActivityFile) => !downloadedKeys.has(getDirectWatchFileKey(file.idHex))
  const missingWorkoutFiles = listedFiles.filter(file => file.type === 1 && isMissing(file))
  const incompleteWorkoutKeys = new Set([
    ...missingWorkoutFiles.map(getDirectWatchWorkoutFileGroupKey),
    ...listWorkoutsWithMissingSamples(
      completePackets,
      listMissingSampleRanges(listedFiles, isMissing),
      waitLimitMs,
    ),
  ])
  const missingWorkoutRanges = missingWorkoutFiles.map(getDirectWatchTimestampMs).map(start => ({
    start,
    end: start + ASSUMED_WORKOUT_MS,
  }))
  const acknowledgeableKeys = new Set(
    dayPackets
      .filter(
        ({ activityFile }) =>
          !incompleteWorkoutKeys.has(getDirectWatchWorkoutFileGroupKey(activityFile) ?? ''),
      )
      .filter(packet => !overlapsMissingRange(getDaySampleRange(packet), missingWorkoutRanges, waitLimitMs))
      .map(getDirectWatchPacketKey),
  )
  return [...new Set(downloadedIds)].filter(id => acknowledgeableKeys.has(getDirectWatchFileKey(id)))
}

const isFullyDownloaded = ({ status, crcValid, parsed }: DirectWatchActivityFileProbeRequest): boolean =>
  status === 'complete' && crcValid === true && parsed === true

interface TimeRange {
  start: number
  end: number
}

/**
 * Returns the times for which day samples are missing. Each file with day samples lasts until the next one
 * starts.
 */
function listMissingSampleRanges(
  files: readonly DirectWatchActivityFile[],
  isMissing: (file: DirectWatchActivityFile) => boolean,
): TimeRange[] {
  const sampleFiles = files.filter(isDirectWatchDayDetailFile)
  const starts = sampleFiles.map(getDirectWatchTimestampMs)
  return sampleFiles.filter(isMissing).map(file => {
    const start = getDirectWatchTimestampMs(file)
    return { start, end: Math.min(...starts.filter(next => next > start)) }
  })
}

function listWorkoutsWithMissingSamples(
  packets: Packets,
  missingSampleRanges: readonly TimeRange[],
  waitLimitMs: number,
): string[] {
  const measuredUntil = Math.max(...packets.map(packet => getDaySampleRange(packet)?.end ?? 0))
  const groups = groupBy(packets, ({ activityFile }) => getDirectWatchWorkoutFileGroupKey(activityFile) ?? '')
  groups.delete('')
  return [...groups]
    .filter(([, files]) => {
      const start = getDirectWatchTimestampMs(files[0]?.activityFile)
      if (start + MAX_WORKOUT_MINUTES * MINUTE_MS <= waitLimitMs) return false
      const end = getDirectWatchWorkoutEndMs(files) ?? start
      return (
        end > waitLimitMs &&
        (end > measuredUntil || overlapsMissingRange({ start, end }, missingSampleRanges, waitLimitMs))
      )
    })
    .map(([key]) => key)
}

/** True if data of this time is missing and still expected. */
const overlapsMissingRange = (
  time: TimeRange | null,
  missingRanges: readonly TimeRange[],
  waitLimitMs: number,
): boolean =>
  time !== null &&
  time.end > waitLimitMs &&
  missingRanges.some(({ start, end }) => start <= time.end && time.start < end)

/** Returns when the watch was read. A background read can be days old when the app processes it. */
function getDeviceReadMs({ backgroundSavedAt, probedAt, syncedAt }: DeviceRead): number {
  const timestamps = [probedAt, syncedAt, backgroundSavedAt].map(text => Date.parse(text ?? ''))
  return Math.min(Date.now(), ...timestamps.filter(timestamp => !Number.isNaN(timestamp)))
}

function getDaySampleRange({ activityFile, activitySamples }: DirectWatchDecryptedPacket): TimeRange | null {
  if (!isDirectWatchDayDetailFile(activityFile) || !activitySamples?.length) return null
  const [start = 0, end = 0] = [activitySamples[0], activitySamples.at(-1)].map(
    sample => Date.parse(sample?.sampleTime ?? '') || 0,
  )
  return { start, end }
}
