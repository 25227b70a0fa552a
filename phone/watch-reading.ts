/*
 * Builds the result that the app would get from a real download of watch files. Each file becomes
 * one or two deliveries, depending on the handover mode of the watch, and each delivery yields
 * both a request entry and a decrypted packet. Both take their sizes from the same calculation, so
 * they agree about how much of a damaged file arrived.
 */
import type { DirectWatchDecryptedPacket } from '../src/integrations/direct-watch/packet-record'
import type {
  DirectWatchActivityFileProbeRequest,
  DirectWatchProbeResult,
} from '../src/integrations/direct-watch/result-records'
import type { WatchFile } from './watch-files'
import type { FileDamage, WristWatch } from './wrist-watch'

const CHUNK_BYTES = 2048

/** What the phone tells of the files that it has fetched, and of those that it has only seen in the watch's list. */
export function readFiles(
  watch: WristWatch,
  files: WatchFile[],
  listed: WatchFile[] = files,
): DirectWatchProbeResult {
  // Requests and file packets follow deliveries, not files: "in halves" turns two undamaged files
  // into four requests, of which two are complete.
  const deliveries = files.flatMap(file => deliver(file, watch))
  const requests = deliveries.map(({ file, damage }) => describeRequest(file, damage))
  const completed = requests.filter(({ status }) => status === 'complete').length
  return {
    activityFileProbeCompletedCount: completed,
    activityFileProbeCount: files.length,
    activityFileProbeFailedCount: files.length - completed,
    activityFileProbeRequests: requests,
    decryptedPackets: [
      {
        batteryLevel: 76,
        deviceModel: watch.name,
        heartRateInterval: 10,
        isWorn: true,
        label: 'device-status',
      },
      {
        activityFileCount: listed.length,
        activityFiles: listed.map(({ about }) => about),
        label: 'file-list',
      },
      ...deliveries.map(({ file, damage }) => openFile(file, damage)),
    ],
    sentActivityFileProbe: true,
    sentPostAuthProbe: true,
  }
}

/** Each time that a file is handed over. */
function deliver(file: WatchFile, watch: WristWatch): { file: WatchFile; damage: FileDamage | null }[] {
  const last = { file, damage: watch.damageOf(file) }
  if (watch.handover === 'twice') return [last, last]
  // The interrupted attempt comes first, and the second one still carries the file's own damage.
  return watch.handover === 'in halves' ? [{ file, damage: 'half a file' }, last] : [last]
}

function describeRequest(file: WatchFile, damage: FileDamage | null): DirectWatchActivityFileProbeRequest {
  const request = { ...file.about, ...measure(file, damage), activityFile: file.about }
  if (damage === 'half a file') {
    return {
      ...request,
      crcValid: null,
      error: 'Связь с часами прервалась.',
      parsed: null,
      status: 'interrupted',
    }
  }
  // A file of unknown format has a valid checksum but isn't parsed; with a wrong checksum both are
  // false.
  return { ...request, crcValid: damage !== 'wrong checksum', parsed: damage === null, status: 'complete' }
}

function openFile(file: WatchFile, damage: FileDamage | null): DirectWatchDecryptedPacket {
  const { chunkNumber, chunkTotal, payloadBytes } = measure(file, damage)
  // Half a file has no checksum field at all, because spreading `false` adds nothing. The content
  // is added only for an undamaged file.
  return {
    activityChunkNumber: chunkNumber,
    activityChunkTotal: chunkTotal,
    activityFile: file.about,
    activityFileKind: file.about.kind ?? null,
    ...(damage !== 'half a file' && { activityFileCrcValid: damage !== 'wrong checksum' }),
    activityFileParsed: damage === null,
    activityFilePayloadBytes: payloadBytes,
    activityFileRawHex: file.rawHex.slice(0, payloadBytes * 2),
    label: 'activity-file',
    ...(damage === null && file.content),
  }
}

function measure({ rawHex }: WatchFile, damage: FileDamage | null) {
  // Two hex digits are one byte. 5000 bytes give 3 + 1 = 4 chunks; half of that file stops at
  // chunk 3 with 2500 bytes.
  const bytes = rawHex.length / 2
  const chunkTotal = Math.ceil(bytes / CHUNK_BYTES) + 1
  const isHalf = damage === 'half a file'
  return {
    chunkNumber: isHalf ? chunkTotal - 1 : chunkTotal,
    chunkTotal,
    payloadBytes: isHalf ? Math.floor(bytes / 2) : bytes,
  }
}
