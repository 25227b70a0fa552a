/*
 * Builds the file part of a probe result from the simulated files of a watch. Each file first
 * becomes one or two transfers, each with its own damage, and every transfer then yields both a
 * request entry and a packet. Both take their sizes from the same calculation, so they agree about
 * chunks and bytes. Files that are only listed appear in the file list packet and nowhere else.
 */
import type { DirectWatchDecryptedPacket } from '../src/lib/direct-watch/packet-record'
import type {
  DirectWatchActivityFileProbeRequest,
  DirectWatchProbeResult,
} from '../src/lib/direct-watch/result-records'
import type { WatchFile } from './watch-files'
import type { FileDamage, WristWatch } from './wrist-watch'

const CHUNK_BYTES = 2048

/**
 * Returns the part of a probe that contains the downloaded files (`files`) and the file list of the watch
 * (`listed`).
 */
export function buildFileProbe(
  watch: WristWatch,
  files: WatchFile[],
  listed: WatchFile[] = files,
): DirectWatchProbeResult {
  const transfers = files.flatMap(file => listTransfers(file, watch))
  const requests = transfers.map(({ file, damage }) => buildProbeRequest(file, damage))
  // Interrupted transfers don't count. A file sent in halves gives one interrupted and one
  // complete request, so it adds 1 here and nothing to the failed count below.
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
      ...transfers.map(({ file, damage }) => buildFilePacket(file, damage)),
    ],
    sentActivityFileProbe: true,
    sentPostAuthProbe: true,
  }
}

/** Returns how often and in what state the watch sends this file, depending on `watch.handover`. */
function listTransfers(file: WatchFile, watch: WristWatch): { file: WatchFile; damage: FileDamage | null }[] {
  // The file's own damage applies to the last transfer. With "in halves" the interrupted part
  // comes first and the full attempt follows it.
  const last = { file, damage: watch.getDamage(file) }
  if (watch.handover === 'twice') return [last, last]
  return watch.handover === 'in halves' ? [{ file, damage: 'half a file' }, last] : [last]
}

/**
 * Only half a file is "interrupted". A file with a wrong checksum still has the status "complete",
 * because all bytes arrived; its damage shows in `crcValid` and `parsed`.
 */
function buildProbeRequest(file: WatchFile, damage: FileDamage | null): DirectWatchActivityFileProbeRequest {
  const request = { ...file.about, ...getTransferSize(file, damage), activityFile: file.about }
  if (damage === 'half a file') {
    return {
      ...request,
      crcValid: null,
      error: 'Связь с часами прервалась.',
      parsed: null,
      status: 'interrupted',
    }
  }
  return { ...request, crcValid: damage !== 'wrong checksum', parsed: damage === null, status: 'complete' }
}

/**
 * Cuts the hex text at two digits for each byte received. The checksum field is left out entirely
 * for half a file, and the decoded `content` is added only if nothing is damaged.
 */
function buildFilePacket(file: WatchFile, damage: FileDamage | null): DirectWatchDecryptedPacket {
  const { chunkNumber, chunkTotal, payloadBytes } = getTransferSize(file, damage)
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

/**
 * Two hex digits make one byte. With 10,000 digits the file has 5000 bytes, which gives ceil(5000
 * / 2048) + 1 = 4 chunks. Half of that file ends at chunk 3 with 2500 bytes. An empty file still
 * has 1 chunk.
 */
function getTransferSize({ rawHex }: WatchFile, damage: FileDamage | null) {
  const bytes = rawHex.length / 2
  const chunkTotal = Math.ceil(bytes / CHUNK_BYTES) + 1
  const isHalf = damage === 'half a file'
  return {
    chunkNumber: isHalf ? chunkTotal - 1 : chunkTotal,
    chunkTotal,
    payloadBytes: isHalf ? Math.floor(bytes / 2) : bytes,
  }
}
