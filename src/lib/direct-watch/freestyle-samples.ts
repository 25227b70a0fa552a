import { normalizeIsoString } from '../timestamp-utils'
import type {
  DirectWatchActivityFile,
  DirectWatchActivitySample,
  DirectWatchDecryptedPacket,
} from './packet-record'

/**
 * The phone does not decode the samples of a freestyle workout, so they are parsed here from the raw bytes of
 * the file. After a header of 52 to 64 bytes there is one record of four bytes for each second. Byte 0 is the
 * heart rate. The other bytes only help to find where the records start.
 */
const RECORD_BYTES = 4
const HEADER_BYTES = { min: 52, max: 64 }
const CHECKSUM_BYTES = 4
const MIN_RECORDS = 10
const MIN_VALID_SHARE = 0.85

/** Returns the samples that the phone has decoded. If there are none, parses them from a freestyle file. */
export function getDirectWatchWorkoutActivitySamples(
  packet: DirectWatchDecryptedPacket,
): DirectWatchActivitySample[] {
  const { activitySamples = [] } = packet
  return activitySamples.length > 0 ? activitySamples : parseDirectWatchFreestyleV3WorkoutSamples(packet)
}

/**
 * True for the file with the samples of a freestyle workout. It has one sample per second, other files one
 * per minute.
 */
export const isFreestyleFile = (file: DirectWatchActivityFile | null | undefined): boolean =>
  file?.type === 1 && file.subtype === 8 && file.detailType === 0

export function parseDirectWatchFreestyleV3WorkoutSamples(
  packet: DirectWatchDecryptedPacket,
): DirectWatchActivitySample[] {
  const { activityFile, activityFileCrcValid, activityFileRawHex } = packet
  const startTime = normalizeIsoString(activityFile?.timestamp)
  const isReadable = isFreestyleFile(activityFile) && activityFile?.version === 3
  if (!isReadable || !startTime || !activityFileRawHex) return []

  const bytes = directWatchHexToBytes(activityFileRawHex)
  const hasChecksum = activityFileCrcValid !== false && bytes.length >= CHECKSUM_BYTES
  const dataEnd = hasChecksum ? bytes.length - CHECKSUM_BYTES : bytes.length
  const recordStart = findDirectWatchFreestyleV3RecordStart(bytes, dataEnd)
  if (recordStart === null) return []

  const samples: DirectWatchActivitySample[] = []
  for (let second = 0; recordStart + (second + 1) * RECORD_BYTES <= dataEnd; second += 1) {
    const heartRate = bytes[recordStart + second * RECORD_BYTES]
    if (!isHeartRateByte(heartRate)) continue
    const sampleTime = new Date(Date.parse(startTime) + second * 1000).toISOString()
    samples.push({ heartRate, sampleTime, spo2: null, steps: null, stress: null })
  }
  return samples.length >= MIN_RECORDS ? samples : []
}

/**
 * Returns the offset at which the most records have a valid heart rate, or null if no offset is plausible.
 */
export function findDirectWatchFreestyleV3RecordStart(bytes: Uint8Array, dataEnd: number): number | null {
  let best: { start: number; heartRates: number } | null = null
  for (let start = HEADER_BYTES.min; start <= HEADER_BYTES.max; start += 1) {
    const { records, heartRates, trailers } = countRecords(bytes, start, dataEnd)
    const minMatches = Math.max(MIN_RECORDS, Math.floor(records * MIN_VALID_SHARE))
    const isPlausible = heartRates >= minMatches && trailers >= minMatches
    if (isPlausible && heartRates > (best?.heartRates ?? 0)) best = { start, heartRates }
  }
  return best?.start ?? null
}

function countRecords(bytes: Uint8Array, start: number, dataEnd: number) {
  const count = { records: 0, heartRates: 0, trailers: 0 }
  for (let at = start; at + RECORD_BYTES <= dataEnd; at += RECORD_BYTES) {
    const [first, second = 0, third, fourth] = bytes.subarray(at, at + RECORD_BYTES)
    count.records += 1
    if (isHeartRateByte(first)) count.heartRates += 1
    if (second <= 3 && third === 0 && fourth === 0) count.trailers += 1
  }
  return count
}

const isHeartRateByte = (byte: number | undefined): byte is number =>
  byte !== undefined && byte >= 1 && byte <= 254

export function directWatchHexToBytes(rawHex: string): Uint8Array {
  const digits = rawHex.replace(/[^\da-f]/gi, '')
  if (digits.length % 2 === 1) return new Uint8Array()
  return Uint8Array.from({ length: digits.length / 2 }, (_, index) =>
    Number.parseInt(digits.slice(index * 2, index * 2 + 2), 16),
  )
}
