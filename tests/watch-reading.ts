/*
 * Builds reading results in memory from packets that a test chooses. A packet starts out complete,
 * can be copied as a damaged one, and is then gathered with others into a result whose probe
 * requests are derived from those same packets.
 */
import type {
  DirectWatchActivityFile,
  DirectWatchDecryptedPacket,
} from '../src/lib/direct-watch/packet-record'
import type { DirectWatchProbeResult } from '../src/lib/direct-watch/result-records'

/** Creates the result of reading a linked watch. The constants identify the types of its files. */

export const DAILY_SUMMARY = { type: 0, subtype: 0, detailType: 1 }
export const DAY_DETAILS = { type: 0, subtype: 0, detailType: 0 }
export const NIGHT = { type: 0, subtype: 8, detailType: 0 }
export const RUN_SUMMARY = { type: 1, subtype: 1, detailType: 1 }
export const RUN_DETAILS = { type: 1, subtype: 1, detailType: 0 }
export const FREESTYLE_DETAILS = { type: 1, subtype: 8, detailType: 0, version: 3 }

/** Creates a file that was received completely. */
export function makeWatchFile(
  file: DirectWatchActivityFile,
  content: DirectWatchDecryptedPacket = {},
): DirectWatchDecryptedPacket {
  // Content comes last, so it can override the flags.
  return { activityFile: file, activityFileCrcValid: true, activityFileParsed: true, ...content }
}

/**
 * Returns a shallow copy in which only the checksum flag changes; a packet marked as parsed stays
 * so.
 */
export const damage = (packet: DirectWatchDecryptedPacket): DirectWatchDecryptedPacket => ({
  ...packet,
  activityFileCrcValid: false,
})

export function makeReading(
  files: DirectWatchDecryptedPacket[],
  fields: DirectWatchProbeResult = {},
): DirectWatchProbeResult {
  // A damaged packet still gets the status 'complete', with `crcValid` false. Entries in `fields`
  // replace whole properties, so passing `decryptedPackets` leaves the requests derived from
  // `files`.
  return {
    authKeyStatus: 'valid',
    sentActivityFileProbe: true,
    decryptedPackets: files,
    activityFileProbeRequests: files.map(packet => ({
      activityFile: packet.activityFile ?? null,
      crcValid: packet.activityFileCrcValid ?? null,
      idHex: packet.activityFile?.idHex ?? null,
      parsed: packet.activityFileParsed ?? null,
      status: 'complete',
    })),
    ...fields,
  }
}
