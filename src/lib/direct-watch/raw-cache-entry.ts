import type { DeviceHealthSampleMetric } from '../../types/device-health'
import type { DirectWatchDailySyncPayload } from '../../types/direct-watch'
import {
  collectDirectWatchRawCacheFiles,
  type DirectWatchRawCacheFile,
  normalizeDirectWatchRawCacheFile,
  serializeDirectWatchFileState,
} from './raw-cache-file'
import type { DirectWatchProbeResult } from './result-records'
import {
  createRecordNormalizer,
  normalizeCount,
  normalizeIdText,
  normalizeListOf,
  normalizeNumber,
  normalizeOneOf,
  normalizeString,
  normalizeStringList,
} from './values'

/** The files of one date from one device read, and what the server has accepted of them. */
export const normalizeDirectWatchRawCacheEntry = createRecordNormalizer(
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
    summary: createRecordNormalizer(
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
    /**
     * The `syncedAt` timestamps of the day summary and the workouts that were built from this entry. Records
     * with other timestamps come from another device read, so they don't count as delivered here.
     */
    syncedAt: normalizeStringList,
    /**
     * What the server has accepted: "summary" for the day summary, and the `sourceWorkoutId` of each workout.
     */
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

/**
 * Creates the entry for the files of one date. Returns null if no file of this date has an ID: files without
 * an ID can't be acknowledged, so they don't have to be cached.
 */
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

/**
 * Limits the list `syncedAt`, which would grow with every device read without new data. No write stays
 * pending during so many device reads.
 */
const MAX_SYNC_TIMESTAMPS = 50

/** Copies the delivery state of the previous entry if none of the files has changed since. */
export function withPreviousDeliveryState(
  entry: DirectWatchRawCacheEntry,
  previous: DirectWatchRawCacheEntry | undefined,
): DirectWatchRawCacheEntry {
  const describe = ({ files }: DirectWatchRawCacheEntry) =>
    files.map(serializeDirectWatchFileState).sort().join()
  if (!previous || describe(entry) !== describe(previous)) return entry
  return {
    ...entry,
    ackedAt: previous.ackedAt ?? null,
    ackError: previous.ackError ?? null,
    capturedAt: previous.capturedAt ?? null,
    queuedAt: previous.queuedAt ?? null,
    status: previous.status ?? null,
    submittedAt: previous.submittedAt ?? null,
    syncedAt: [...entry.syncedAt, ...previous.syncedAt].slice(0, MAX_SYNC_TIMESTAMPS),
    deliveredWrites: previous.deliveredWrites,
  }
}
