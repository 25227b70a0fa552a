import type { DeviceHealthSampleMetric } from '../../types/device-health'
import type { DirectWatchDailySyncPayload } from '../../types/direct-watch'
import {
  collectDirectWatchRawCacheFiles,
  type DirectWatchRawCacheFile,
  describeDirectWatchFileState,
  normalizeDirectWatchRawCacheFile,
} from './raw-cache-file'
import type { DirectWatchProbeResult } from './result-records'
import {
  describeRecord,
  normalizeCount,
  normalizeIdText,
  normalizeListOf,
  normalizeNumber,
  normalizeOneOf,
  normalizeString,
  normalizeStringList,
} from './values'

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
    files: normalizeListOf(normalizeDirectWatchRawCacheFile),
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
    /** What of the day the server has accepted: its summary, and each of its workouts by the id at its source. */
    deliveredWrites: normalizeStringList,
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

/** A watch may be read every few minutes for weeks without anything new; no write waits through so many readings. */
const KNOWN_MOMENTS = 50

/** The same reading made again keeps what is known of it; one that brought something else begins anew. */
export function renewDirectWatchRawCacheEntry(
  entry: DirectWatchRawCacheEntry,
  known: DirectWatchRawCacheEntry | undefined,
): DirectWatchRawCacheEntry {
  const describe = ({ files }: DirectWatchRawCacheEntry) =>
    files.map(describeDirectWatchFileState).sort().join()
  if (!known || describe(entry) !== describe(known)) return entry
  return {
    ...entry,
    ackedAt: known.ackedAt ?? null,
    ackError: known.ackError ?? null,
    capturedAt: known.capturedAt ?? null,
    queuedAt: known.queuedAt ?? null,
    status: known.status ?? null,
    submittedAt: known.submittedAt ?? null,
    syncedAt: [...entry.syncedAt, ...known.syncedAt].slice(0, KNOWN_MOMENTS),
    deliveredWrites: known.deliveredWrites,
  }
}
