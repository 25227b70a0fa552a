/**
 * Decides which writes belong together. A record key identifies the record on the server that a write
 * replaces: of two writes with the same record key, only the newer one counts. A write group contains writes
 * that must be sent in their order, such as the reports of one training session.
 */
import { parseCoachDiaryResponse } from '../lib/diary/coach-diary-response'
import { isContactStop } from '../lib/diary/reported-restriction'
import { isRecord } from '../lib/guards'
import { isCoveredByLaterPart } from '../lib/training/competitions/result-parts'
import { isHealthDataSyncAction } from '../privacy/health-data-consent'
import { isFromLinkedWatch } from '../storage/queued-action'
import type { PendingSyncAction, SyncActionKind } from '../types/sync'

type Identified = Pick<PendingSyncAction, 'kind' | 'ownerUserId' | 'body'>

/**
 * The body fields that form the record key. Null for writes that replace nothing, and for health data, whose
 * record key is `getHealthSyncQueueIdentity`.
 */
const RECORD_KEY_FIELDS: Record<SyncActionKind, readonly string[] | null> = {
  readiness: ['entryDate'],
  execution: ['assignedPlanId', 'assignedBlockId'],
  'device-health': null,
  'device-workouts': null,
  'competition-result': ['competitionPlanId'],
  'coach-diary': null,
  'coach-response-acknowledgement': null,
}

/** Returns a key for the user, day and source of a health write, or null for other writes. */
export function getHealthSyncQueueIdentity({ kind, ownerUserId, body }: Identified): string | null {
  const provider = readText(body, 'provider').trim()
  const entryDate = readText(body, 'entryDate').trim()
  if (!isHealthDataSyncAction(kind) || !ownerUserId || !provider || !entryDate) return null
  return [ownerUserId, kind, provider, entryDate].join('|')
}

/** Returns a key for the server record that the write replaces, or null if the write adds a new record. */
export function getRecordKey(action: Identified): string | null {
  const { kind, ownerUserId, body } = action
  const fields = RECORD_KEY_FIELDS[kind]
  if (!fields) return getHealthSyncQueueIdentity(action)
  const values = fields.map(field => readText(body, field))
  return ownerUserId && values.every(Boolean) ? [ownerUserId, kind, ...values].join('|') : null
}

/**
 * Returns the same key for all entries of a coach about one plan day, and for all reports of one training
 * session. Every other write is a group of its own, and so is an order to stop contact training, because it
 * must not wait for other writes.
 */
export function getWriteGroupKey({ body, id, kind, known, ownerUserId }: PendingSyncAction): string {
  if (kind !== 'coach-diary' && !known?.sessionId) return id
  const response = parseCoachDiaryResponse(body['notes'])
  if (isContactStop(response)) return id
  return [ownerUserId, kind, body['assignedPlanId'], known?.sessionId].join('|')
}

/**
 * Returns the record key, or the key of the write group if there is no record key. Two writes with the same
 * lock key are never in flight at the same time.
 */
export function getLockKey(action: PendingSyncAction): string {
  return getRecordKey(action) ?? getWriteGroupKey(action)
}

/**
 * True if a queued write doesn't have to be sent after `accepted`, because `accepted` has the same record key
 * and contains all of its data. A coach response has no record key: it only supersedes a refused response to
 * the same report.
 */
export function isSupersededBy(queued: PendingSyncAction, accepted: PendingSyncAction): boolean {
  const recordKey = getRecordKey(accepted)
  if (recordKey !== null) {
    return getRecordKey(queued) === recordKey && isContainedIn(queued, accepted)
  }
  return (
    queued.status === 'invalid' &&
    queued.ownerUserId === accepted.ownerUserId &&
    isResponseToSameReport(queued, accepted)
  )
}

/** True if both writes have the same record key and `other` was created later. Always false for health data. */
export function isOlderThan(write: PendingSyncAction, other: PendingSyncAction): boolean {
  const createdAt = Date.parse(other.createdAt)
  // Ignores a timestamp in the future, because the device clock was wrong when it was stored.
  const isNewer = createdAt > Date.parse(write.createdAt) && createdAt <= Date.now()
  const recordKey = isHealthDataSyncAction(other.kind) ? null : getRecordKey(other)
  return isNewer && recordKey !== null && getRecordKey(write) === recordKey
}

/** True if the server has accepted this write, or a newer one that supersedes it. */
export function isDeliveredBy(write: PendingSyncAction, accepted: PendingSyncAction): boolean {
  return write.id === accepted.id || (isOlderThan(write, accepted) && isSupersededBy(write, accepted))
}

/**
 * True if `accepted` contains all data of an older write of the same record. It can contain less: a coach
 * enters a competition result in several steps, and the phone's health store may return fewer workouts than
 * before.
 */
function isContainedIn(queued: PendingSyncAction, accepted: PendingSyncAction): boolean {
  if (accepted.kind === 'competition-result') return isCoveredByLaterPart(queued.body, accepted.body)
  // Compares workouts only for refused data of a health store. The newer write contains all pending data,
  // because they were merged, and a linked watch keeps refused data until the server has stored it.
  if (queued.status !== 'invalid' || isFromLinkedWatch(queued)) return true
  const acceptedIds = listWorkoutIds(accepted.body)
  return listWorkoutIds(queued.body).every(id => acceptedIds.includes(id))
}

function listWorkoutIds({ workouts }: PendingSyncAction['body']): unknown[] {
  return Array.isArray(workouts)
    ? workouts.filter(isRecord).map(({ sourceWorkoutId }) => sourceWorkoutId)
    : []
}

function isResponseToSameReport(first: PendingSyncAction, second: PendingSyncAction): boolean {
  const areResponses =
    first.kind === 'coach-diary' && second.kind === 'coach-diary' && first.known && second.known
  const [firstBlocks, secondBlocks] = [first.body['assignedBlockIds'], second.body['assignedBlockIds']]
  return (
    Boolean(areResponses) &&
    first.body['assignedPlanId'] === second.body['assignedPlanId'] &&
    Array.isArray(firstBlocks) &&
    Array.isArray(secondBlocks) &&
    firstBlocks.some(id => secondBlocks.includes(id))
  )
}

/**
 * Returns the writes about which the user decides together with this one: the reports of the same training
 * session that have the same status. Other writes are returned alone.
 */
export function listWritesDecidedTogether(
  queue: readonly PendingSyncAction[],
  action: PendingSyncAction,
): PendingSyncAction[] {
  const { kind, known, ownerUserId, status, body } = action
  if (!known?.sessionId) return [action]
  return queue.filter(
    queued =>
      queued.kind === kind &&
      queued.ownerUserId === ownerUserId &&
      queued.status === status &&
      queued.body['assignedPlanId'] === body['assignedPlanId'] &&
      queued.known?.sessionId === known.sessionId,
  )
}

/** Returns the pending writes that have the same record key as a new write with this body. */
export function listPendingWritesOfRecord(
  queue: readonly PendingSyncAction[],
  kind: SyncActionKind,
  body: object,
  ownerUserId: string | null = null,
): PendingSyncAction[] {
  const recordKey = getRecordKey({ kind, ownerUserId, body: { ...body } })
  return queue.filter(queued => recordKey !== null && isPendingWriteOf(recordKey, queued))
}

function isPendingWriteOf(recordKey: string, queued: PendingSyncAction): boolean {
  return queued.status !== 'invalid' && getRecordKey(queued) === recordKey
}

/** True if a newer pending write in the queue has the same record key. The older write is not sent then. */
export function hasNewerWrite(queue: readonly PendingSyncAction[], write: PendingSyncAction): boolean {
  const recordKey = getRecordKey(write)
  const index = queue.findIndex(({ id }) => id === write.id)
  return recordKey !== null && queue.slice(index + 1).some(queued => isPendingWriteOf(recordKey, queued))
}

function readText(body: PendingSyncAction['body'], field: string): string {
  const value = body[field]
  return typeof value === 'string' ? value : ''
}
