import { todayValue } from '../../lib/dates'
import { isDirectWatchDayDetailFile } from '../../lib/direct-watch/entry-dates'
import { getDirectWatchActivityEntryDate } from '../../lib/direct-watch/file-dates'
import type {
  DirectWatchActivityFile,
  DirectWatchDecryptedPacket,
} from '../../lib/direct-watch/packet-record'
import type { DirectWatchProbeResult } from '../../lib/direct-watch/result-records'
import { isDefined } from '../../lib/guards'
import { loadDirectWatchConfig } from '../../storage/direct-watch-config'

type File = Pick<DirectWatchActivityFile, 'detailType' | 'subtype' | 'timestamp' | 'timezone' | 'type'>

/**
 * Removes the files and samples of a previous owner of the watch: everything recorded before `ownSince`.
 * Changes nothing if the user said that all records are theirs. The removed files stay on the watch.
 */
export function removePreviousOwnersRecords<Probe extends DirectWatchProbeResult>(probe: Probe): Probe {
  const ownSinceMs = Date.parse(loadDirectWatchConfig().ownSince ?? '')
  if (Number.isNaN(ownSinceMs)) return probe
  const isOwn = (file: File | null | undefined) => !file || getFileStartMs(file) >= ownSinceMs
  return {
    ...probe,
    ...(probe.decryptedPackets && {
      decryptedPackets: probe.decryptedPackets
        .map(packet =>
          isOwn(packet.activityFile) ? packet : removePreviousOwnersSamples(packet, ownSinceMs),
        )
        .filter(isDefined)
        .map(packet =>
          packet.activityFiles ? { ...packet, activityFiles: packet.activityFiles.filter(isOwn) } : packet,
        ),
    }),
    // Also removes the download requests of these files, so that the files are never acknowledged and stay on
    // the watch.
    ...(probe.activityFileProbeRequests && {
      activityFileProbeRequests: probe.activityFileProbeRequests.filter(request =>
        isOwn(request.activityFile ?? request),
      ),
    }),
  }
}

/**
 * Keeps only the day samples since `ownSinceMs`, which can contain the heart rate of the current user's first
 * workout. Returns null if there are none.
 */
function removePreviousOwnersSamples(
  packet: DirectWatchDecryptedPacket,
  ownSinceMs: number,
): DirectWatchDecryptedPacket | null {
  const { activityFileRawHex: _, ...rest } = packet
  const { activityFile, activitySamples = [] } = rest
  const remainingSamples = activitySamples.filter(
    ({ sampleTime }) => Date.parse(sampleTime ?? '') >= ownSinceMs,
  )
  if (!isDirectWatchDayDetailFile(activityFile) || remainingSamples.length === 0) return null
  return { ...rest, activitySampleCount: remainingSamples.length, activitySamples: remainingSamples }
}

/**
 * True if the watch may have no data of the current user for this date, because it had another owner until
 * then.
 */
export function mayBelongToPreviousOwner(entryDate: string): boolean {
  const ownSinceMs = Date.parse(loadDirectWatchConfig().ownSince ?? '')
  return !Number.isNaN(ownSinceMs) && entryDate <= todayValue(new Date(ownSinceMs))
}

/**
 * Returns when the data in the file begins, or 0 if this is unknown. For the totals of a day this is midnight
 * in the time zone of the watch, because their timestamp only says when they were calculated.
 */
function getFileStartMs(file: File): number {
  const isOfWholeDay = file.type === 0 && file.subtype === 0 && file.detailType === 1
  const date = isOfWholeDay ? getDirectWatchActivityEntryDate(file) : null
  const start = date ? Date.parse(`${date}T00:00:00Z`) - (file.timezone ?? 0) * 15 * 60_000 : Number.NaN
  return start || Date.parse(file.timestamp ?? '') || 0
}
