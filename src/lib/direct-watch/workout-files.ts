import type { RawHealthPayload } from '../../types/device-health'
import { normalizeIsoString } from '../timestamp-utils'
import type { DirectWatchActivityFile, DirectWatchDecryptedPacket } from './packet-record'
import type { DirectWatchActivityFileProbeRequest, DirectWatchProbeResult } from './result-records'

/** The data of a workout is in several files. Their ids start with the same ten characters. */

const WORKOUT_ID_DIGITS = 10

const WORKOUT_TYPES = new Map([
  [1, 'outdoor-run'],
  [2, 'outdoor-walk'],
  [3, 'treadmill'],
  [6, 'outdoor-cycling'],
  [7, 'indoor-cycling'],
  [8, 'freestyle'],
  [9, 'pool-swim'],
  [11, 'elliptical'],
  [13, 'rowing'],
  [14, 'jump-rope'],
  [16, 'hiit'],
  [22, 'walking'],
  [23, 'cycling'],
])

export function getDirectWatchWorkoutTypeLabel(subtype: number | null | undefined): string | null {
  return subtype == null ? null : (WORKOUT_TYPES.get(subtype) ?? `workout-${subtype}`)
}

/**
 * Returns the same key for all files of a workout. Returns null if the file is not part of a workout, or if
 * it has neither a complete id nor a timestamp.
 */
export function getDirectWatchWorkoutFileGroupKey(
  file: Pick<DirectWatchActivityFile, 'idHex' | 'subtype' | 'timestamp' | 'type'> | null | undefined,
): string | null {
  if (file?.type !== 1) return null
  const idHex = file.idHex ?? ''
  const hasOwnId = idHex.length >= WORKOUT_ID_DIGITS
  const identity = hasOwnId
    ? idHex.slice(0, WORKOUT_ID_DIGITS).toUpperCase()
    : normalizeIsoString(file.timestamp)
  return identity && `workout-file:1:${file.subtype ?? ''}:${identity}`
}

/** Like `getDirectWatchWorkoutFileGroupKey`, but uses other data of the packet where that returns null. */
export function getDirectWatchWorkoutGroupKey(packet: DirectWatchDecryptedPacket): string {
  const { activityFile, activityWorkoutStartTime, rawHex } = packet
  const startTime = normalizeIsoString(activityWorkoutStartTime)
  const fileTime = normalizeIsoString(activityFile?.timestamp)
  return (
    getDirectWatchWorkoutFileGroupKey(activityFile) ??
    (startTime && `workout:summary:${startTime}`) ??
    (fileTime && `workout:file:${fileTime}`) ??
    activityFile?.idHex ??
    rawHex ??
    ''
  )
}

/** Returns the outcome of each file download of this workout. */
export function getDirectWatchWorkoutProbeRequests(
  { activityFileProbeRequests = [] }: DirectWatchProbeResult,
  sourceWorkoutGroupId: string | null,
): RawHealthPayload[] {
  if (!sourceWorkoutGroupId) return []
  return activityFileProbeRequests
    .filter(({ activityFile }) => getDirectWatchWorkoutFileGroupKey(activityFile) === sourceWorkoutGroupId)
    .map(buildDirectWatchProbeRequestMetadata)
}

export function buildDirectWatchProbeRequestMetadata(
  request: DirectWatchActivityFileProbeRequest,
): RawHealthPayload {
  const file = request.activityFile
  return {
    crcValid: request.crcValid ?? null,
    detailType: file?.detailType ?? request.detailType ?? null,
    error: request.error ?? null,
    idHex: request.idHex ?? file?.idHex ?? null,
    kind: request.kind ?? file?.kind ?? null,
    parsed: request.parsed ?? null,
    payloadBytes: request.payloadBytes ?? null,
    status: request.status ?? null,
    subtype: file?.subtype ?? request.subtype ?? null,
    timestamp: file?.timestamp ?? request.timestamp ?? null,
    type: file?.type ?? request.type ?? null,
    version: file?.version ?? request.version ?? null,
  }
}
