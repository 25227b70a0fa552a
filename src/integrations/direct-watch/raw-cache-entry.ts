import { isGiven } from '../../lib/guards'
import type { DeviceHealthSampleMetric } from '../../types/device-health'
import type { DirectWatchDailySyncPayload } from '../../types/direct-watch'
import { getDirectWatchFedEntryDates, isDirectWatchPacketOfDay } from './entry-dates'
import type { DirectWatchDecryptedPacket } from './packet-record'
import {
  collectCompleteDirectWatchPackets,
  getDirectWatchFileKey,
  hasDirectWatchActivityFile,
} from './packets'
import type { DirectWatchProbeResult } from './result-records'
import {
  describeRecord,
  isTrue,
  normalizeCount,
  normalizeIdText,
  normalizeListOf,
  normalizeNullableBoolean,
  normalizeNumber,
  normalizeOneOf,
  normalizeString,
  normalizeStringList,
} from './values'

/** One file of a reading, as the phone remembers it until the watch may forget it. */
const normalizeFile = describeRecord(
  {
    crcValid: normalizeNullableBoolean,
    detailType: normalizeNumber,
    idHex: normalizeIdText,
    kind: normalizeString,
    parsed: normalizeNullableBoolean,
    payloadBytes: normalizeNumber,
    rawHex: normalizeString,
    sampleCount: normalizeNumber,
    subtype: normalizeNumber,
    timestamp: normalizeString,
    type: normalizeNumber,
    version: normalizeNumber,
    /** The days that would lack something without it. */
    entryDates: normalizeStringList,
    /** Complete, with its checksum right, and understood. */
    isWhole: isTrue,
    /** The watch has confirmed that it let go of it. */
    isForgotten: isTrue,
  },
  { idHex: '', entryDates: [], isWhole: false, isForgotten: false },
)
export type DirectWatchRawCacheFile = ReturnType<typeof normalizeFile>

const DIRECT_WATCH_WRITE_KINDS = ['summary', 'workouts'] as const
/** Which of a day's two writes the server has accepted. */
export type DirectWatchWriteKind = (typeof DIRECT_WATCH_WRITE_KINDS)[number]

const normalizeWriteKind = normalizeOneOf(DIRECT_WATCH_WRITE_KINDS)

/** One reading of one day from one watch. */
export const normalizeDirectWatchRawCacheEntry = describeRecord(
  {
    ackedAt: normalizeString,
    ackError: normalizeString,
    ackFileIds: normalizeStringList,
    capturedAt: normalizeString,
    deviceId: normalizeIdText,
    deviceName: normalizeString,
    entryDate: normalizeIdText,
    files: normalizeListOf(normalizeFile),
    id: normalizeIdText,
    status: normalizeOneOf(['captured', 'queued', 'submitted', 'acked', 'ack-error']),
    submittedAt: normalizeString,
    summary: describeRecord(
      {
        fileCount: normalizeCount,
        heartRateSampleCount: normalizeCount,
        oxygenSampleCount: normalizeCount,
        sleepMinutes: normalizeNumber,
        workoutCount: normalizeCount,
        workoutSampleCount: normalizeCount,
      },
      { workoutCount: 0 },
    ),
    queuedAt: normalizeString,
    /** The moments that its writes bear: those of another reading of the same files say nothing of this one. */
    syncedAt: normalizeStringList,
    deliveredWrites: (value: unknown) =>
      Array.isArray(value) ? value.map(normalizeWriteKind).filter(isGiven) : [],
  },
  {
    ackFileIds: [],
    deviceId: '',
    entryDate: '',
    files: [],
    id: '',
    summary: { workoutCount: 0 },
    syncedAt: [],
    deliveredWrites: [],
  },
)
export type DirectWatchRawCacheEntry = ReturnType<typeof normalizeDirectWatchRawCacheEntry>

/** Null for a day whose files have no ids: no watch could be told to forget them. */
export function createDirectWatchRawCacheEntry(
  entryDate: string,
  deviceId: string,
  probe: DirectWatchProbeResult,
  payload: DirectWatchDailySyncPayload,
): DirectWatchRawCacheEntry | null {
  const files = collectDirectWatchRawCacheFiles(entryDate, probe, payload.ackFileIds)
  if (files.length === 0) return null
  const { summary, workouts } = payload
  const countSamples = (metric: DeviceHealthSampleMetric) =>
    (summary.samples ?? []).filter(sample => sample.metric === metric).length
  return {
    ackedAt: null,
    ackError: null,
    ackFileIds: payload.ackFileIds,
    capturedAt: new Date().toISOString(),
    deviceId,
    deviceName: probe.deviceName ?? null,
    entryDate,
    files,
    id: createDirectWatchRawCacheId(entryDate, deviceId, files),
    status: 'captured',
    submittedAt: null,
    summary: {
      fileCount: files.length,
      heartRateSampleCount: countSamples('heart_rate'),
      oxygenSampleCount: countSamples('oxygen_saturation'),
      sleepMinutes: summary.sleep?.durationMinutes ?? null,
      workoutCount: workouts.workouts.length,
      workoutSampleCount: workouts.workouts.reduce((count, { samples }) => count + samples.length, 0),
    },
    queuedAt: null,
    syncedAt: [...new Set([summary, ...workouts.workouts].map(record => record.syncedAt))],
    deliveredWrites: [],
  }
}

export function createDirectWatchRawCacheId(
  entryDate: string,
  deviceId: string,
  files: readonly Pick<DirectWatchRawCacheFile, 'idHex'>[],
): string {
  const ids = files.map(({ idHex }) => idHex).sort()
  return `direct-watch:${entryDate}:${deviceId}:${ids.join('-')}`
}

/** Damaged files too, also those of which nothing arrived: the phone has to know that the watch must keep them. */
export function collectDirectWatchRawCacheFiles(
  entryDate: string,
  probe: DirectWatchProbeResult,
  ackFileIds: readonly string[],
): DirectWatchRawCacheFile[] {
  const { activityFileProbeRequests = [], decryptedPackets = [] } = probe
  const chosen = new Map(
    collectCompleteDirectWatchPackets(probe).map(packet => [getFileKey(packet), packet] as const),
  )
  const whole = new Set(ackFileIds.map(getDirectWatchFileKey))
  const asked = activityFileProbeRequests.map(({ activityFile = null }) => ({ activityFile }))
  const files = new Map<string, DirectWatchRawCacheFile>()
  for (const packet of [...decryptedPackets, ...asked]) {
    const idHex = packet.activityFile?.idHex?.trim()
    const isOfDay = hasDirectWatchActivityFile(packet) && isDirectWatchPacketOfDay(packet, entryDate)
    if (!idHex || !isOfDay || files.has(idHex)) continue
    const key = getFileKey(packet)
    files.set(idHex, describeFile(idHex, chosen.get(key) ?? packet, whole.has(key)))
  }
  return [...files.values()]
}

const getFileKey = ({ activityFile }: DirectWatchDecryptedPacket): string =>
  getDirectWatchFileKey(activityFile?.idHex)

function describeFile(
  idHex: string,
  packet: DirectWatchDecryptedPacket,
  isWhole: boolean,
): DirectWatchRawCacheFile {
  const { activityFile } = packet
  return {
    crcValid: packet.activityFileCrcValid ?? null,
    detailType: activityFile?.detailType ?? null,
    idHex,
    kind: packet.activityFileKind ?? activityFile?.kind ?? null,
    parsed: packet.activityFileParsed ?? null,
    payloadBytes: packet.activityFilePayloadBytes ?? null,
    rawHex: packet.activityFileRawHex ?? null,
    sampleCount: packet.activitySampleCount ?? null,
    subtype: activityFile?.subtype ?? null,
    timestamp: activityFile?.timestamp ?? null,
    type: activityFile?.type ?? null,
    version: activityFile?.version ?? null,
    entryDates: getDirectWatchFedEntryDates(packet),
    isWhole,
    isForgotten: false,
  }
}

/** A file that has grown, or arrived whole where it was damaged before, is not the same any more. */
export const isSameDirectWatchFile = (
  left: DirectWatchRawCacheFile,
  right: DirectWatchRawCacheFile,
): boolean =>
  getDirectWatchFileKey(left.idHex) === getDirectWatchFileKey(right.idHex) &&
  describeState(left) === describeState(right)

const describeState = (file: DirectWatchRawCacheFile): string =>
  JSON.stringify(
    normalizeFile({ ...file, idHex: getDirectWatchFileKey(file.idHex), rawHex: null, isForgotten: false }),
  )

/** The same reading made again keeps what is known of it; one that brought something else begins anew. */
export function renewDirectWatchRawCacheEntry(
  entry: DirectWatchRawCacheEntry,
  known: DirectWatchRawCacheEntry | undefined,
): DirectWatchRawCacheEntry {
  const describe = ({ files }: DirectWatchRawCacheEntry) => files.map(describeState).sort().join()
  if (!known || describe(entry) !== describe(known)) return entry
  return {
    ...entry,
    ackedAt: known.ackedAt ?? null,
    ackError: known.ackError ?? null,
    capturedAt: known.capturedAt ?? null,
    queuedAt: known.queuedAt ?? null,
    status: known.status ?? null,
    submittedAt: known.submittedAt ?? null,
    syncedAt: [...entry.syncedAt, ...known.syncedAt],
    deliveredWrites: known.deliveredWrites,
  }
}
