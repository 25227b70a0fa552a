import { todayValue } from '../../lib/dates'
import { getDirectWatchActivityEntryDate } from '../../lib/direct-watch/file-dates'
import { isGiven } from '../../lib/guards'
import { loadDirectWatchConfig } from '../../storage/direct-watch-config'
import { isDirectWatchDayDetailFile } from './entry-dates'
import type { DirectWatchActivityFile, DirectWatchDecryptedPacket } from './packet-record'
import type { DirectWatchProbeResult } from './result-records'

type File = Pick<DirectWatchActivityFile, 'detailType' | 'subtype' | 'timestamp' | 'timezone' | 'type'>

/**
 * A reading without what the watch has recorded on another wrist. Whoever has said that the earlier records are not
 * theirs gets only what begins after the linking, and of the minutes that were being written those that follow. The rest
 * stays on the watch, which is never told to forget it.
 */
export function leaveOutForeignFiles<Reading extends DirectWatchProbeResult>(reading: Reading): Reading {
  const since = Date.parse(loadDirectWatchConfig().ownSince ?? '')
  if (Number.isNaN(since)) return reading
  const isOwn = (file: File | null | undefined) => !file || readStart(file) >= since
  return {
    ...reading,
    ...(reading.decryptedPackets && {
      decryptedPackets: reading.decryptedPackets
        .map(packet => (isOwn(packet.activityFile) ? packet : cutMinutes(packet, since)))
        .filter(isGiven)
        .map(packet =>
          packet.activityFiles ? { ...packet, activityFiles: packet.activityFiles.filter(isOwn) } : packet,
        ),
    }),
    // A file without its request has not been read whole, and the watch keeps it.
    ...(reading.activityFileProbeRequests && {
      activityFileProbeRequests: reading.activityFileProbeRequests.filter(request =>
        isOwn(request.activityFile ?? request),
      ),
    }),
  }
}

/** Most of the pulse of a training stands in the minutes of the day, which the watch may have begun before. */
function cutMinutes(packet: DirectWatchDecryptedPacket, since: number): DirectWatchDecryptedPacket | null {
  const { activityFileRawHex: _, ...rest } = packet
  const { activityFile, activitySamples = [] } = rest
  const own = activitySamples.filter(({ sampleTime }) => Date.parse(sampleTime ?? '') >= since)
  if (!isDirectWatchDayDetailFile(activityFile) || own.length === 0) return null
  return { ...rest, activitySampleCount: own.length, activitySamples: own }
}

/** Whether the watch may have nothing of this day for its wearer: what it holds of it was recorded on another wrist. */
export function mayBeForeignDay(entryDate: string): boolean {
  const since = Date.parse(loadDirectWatchConfig().ownSince ?? '')
  return !Number.isNaN(since) && entryDate <= todayValue(new Date(since))
}

/** The totals of a day begin with the day, whenever the watch has summed it up. 0 when nobody can tell. */
function readStart(file: File): number {
  const isOfWholeDay = file.type === 0 && file.subtype === 0 && file.detailType === 1
  const date = isOfWholeDay ? getDirectWatchActivityEntryDate(file) : null
  const start = date ? Date.parse(`${date}T00:00:00Z`) - (file.timezone ?? 0) * 15 * 60_000 : Number.NaN
  return start || Date.parse(file.timestamp ?? '') || 0
}
