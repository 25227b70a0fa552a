import { parseCoachDiaryResponse } from '../lib/diary/coach-diary-response'
import { isContactStop } from '../lib/diary/read-pain'
import { isRecord } from '../lib/guards'
import { isSaidAgain } from '../lib/training/starts/result-parts'
import { isHealthDataSyncAction } from '../privacy/health-data-consent'
import { isHeldByWatch } from '../storage/queued-action'
import type { PendingSyncAction, SyncActionKind } from '../types/sync'

type Identified = Pick<PendingSyncAction, 'kind' | 'ownerUserId' | 'body'>

/**
 * The body fields that identify the record of a write: a new write with the same values replaces the last one.
 * Null for writes that replace nothing, and for health data, which `getHealthSyncQueueIdentity` identifies.
 */
const REPLACED_BY: Record<SyncActionKind, readonly string[] | null> = {
  readiness: ['entryDate'],
  execution: ['assignedPlanId', 'assignedBlockId'],
  'device-health': null,
  'device-workouts': null,
  'competition-result': ['competitionPlanId'],
  'coach-diary': null,
  'coach-response-acknowledgement': null,
}

/** Names the day and source of a health write; null for every other write. */
export function getHealthSyncQueueIdentity({ kind, ownerUserId, body }: Identified): string | null {
  const provider = readText(body, 'provider').trim()
  const entryDate = readText(body, 'entryDate').trim()
  if (!isHealthDataSyncAction(kind) || !ownerUserId || !provider || !entryDate) return null
  return [ownerUserId, kind, provider, entryDate].join('|')
}

/**
 * Names the record of the server that the write replaces, so that an older write of the same record can be
 * told; null for a write that adds something of its own.
 */
export function getReplacedRecord(action: Identified): string | null {
  const { kind, ownerUserId, body } = action
  const fields = REPLACED_BY[kind]
  if (!fields) return getHealthSyncQueueIdentity(action)
  const values = fields.map(field => readText(body, field))
  return ownerUserId && values.every(Boolean) ? [ownerUserId, kind, ...values].join('|') : null
}

/**
 * Names what goes one after another: what a coach tells an athlete about a day, and the reports of one session, which
 * are one question should something newer have come. Other writes go alone, as does what an athlete must know at once.
 */
export function getConversation({ body, id, kind, known, ownerUserId }: PendingSyncAction): string {
  if (kind !== 'coach-diary' && !known?.sessionId) return id
  const answer = parseCoachDiaryResponse(body['notes'])
  if (isContactStop(answer)) return id
  return [ownerUserId, kind, body['assignedPlanId'], known?.sessionId].join('|')
}

/** Writes with the same turn never travel side by side. */
export function getTurn(action: PendingSyncAction): string {
  return getReplacedRecord(action) ?? getConversation(action)
}

/**
 * Whether an accepted write leaves nothing of an older one to send. Its user has said it anew, so a refused one needs
 * no decision any more; what a coach has answered to a report adds up, but for an answer that was refused.
 */
export function isOutdone(queued: PendingSyncAction, accepted: PendingSyncAction): boolean {
  const record = getReplacedRecord(accepted)
  if (record !== null) {
    return getReplacedRecord(queued) === record && isAllSaidAgain(queued, accepted)
  }
  return (
    queued.status === 'invalid' &&
    queued.ownerUserId === accepted.ownerUserId &&
    isSameAnswer(queued, accepted)
  )
}

/**
 * Whether what somebody has typed is newer than a write of the same record, whichever comes first by now. A time to come
 * was given by a wrong clock, and says nothing.
 */
export function isOvertaken(write: PendingSyncAction, by: PendingSyncAction): boolean {
  const madeAt = Date.parse(by.createdAt)
  const isNewer = madeAt > Date.parse(write.createdAt) && madeAt <= Date.now()
  const record = isHealthDataSyncAction(by.kind) ? null : getReplacedRecord(by)
  return isNewer && record !== null && getReplacedRecord(write) === record
}

/** The server has a write: neither it nor an older one that it outdoes has to go again. */
export function isSettledBy(write: PendingSyncAction, accepted: PendingSyncAction): boolean {
  return write.id === accepted.id || (isOvertaken(write, accepted) && isOutdone(write, accepted))
}

/** A start is told of in parts, and after a flight a health store gives one training of a refused day alone. */
function isAllSaidAgain(queued: PendingSyncAction, accepted: PendingSyncAction): boolean {
  if (accepted.kind === 'competition-result') return isSaidAgain(queued.body, accepted.body)
  // What still waited has been joined to the newer write, and a watch gives again whatever the server lacks.
  if (queued.status !== 'invalid' || isHeldByWatch(queued)) return true
  const sent = listTrainingIds(accepted.body)
  return listTrainingIds(queued.body).every(id => sent.includes(id))
}

function listTrainingIds({ workouts }: PendingSyncAction['body']): unknown[] {
  return Array.isArray(workouts)
    ? workouts.filter(isRecord).map(({ sourceWorkoutId }) => sourceWorkoutId)
    : []
}

function isSameAnswer(first: PendingSyncAction, second: PendingSyncAction): boolean {
  const areAnswers =
    first.kind === 'coach-diary' && second.kind === 'coach-diary' && first.known && second.known
  const [blocks, others] = [first.body['assignedBlockIds'], second.body['assignedBlockIds']]
  return (
    Boolean(areAnswers) &&
    first.body['assignedPlanId'] === second.body['assignedPlanId'] &&
    Array.isArray(blocks) &&
    Array.isArray(others) &&
    blocks.some(id => others.includes(id))
  )
}

/** The writes that are one question to their user: the reports of one session, any other write alone. */
export function getWritesAskedTogether(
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

/** The waiting writes of the record whose place a new one with this body will take. */
export function listWaitingWrites(
  queue: readonly PendingSyncAction[],
  kind: SyncActionKind,
  body: object,
  ownerUserId: string | null = null,
): PendingSyncAction[] {
  const record = getReplacedRecord({ kind, ownerUserId, body: { ...body } })
  return queue.filter(queued => record !== null && isWaitingToReplace(record, queued))
}

/** A refused write waits no more: it stays for its owner to see. */
function isWaitingToReplace(record: string, queued: PendingSyncAction): boolean {
  return queued.status !== 'invalid' && getReplacedRecord(queued) === record
}

/** True if the queue has a newer pending write of the same record. The older write is not sent then. */
export function hasNewerWrite(queue: readonly PendingSyncAction[], write: PendingSyncAction): boolean {
  const record = getReplacedRecord(write)
  const place = queue.findIndex(({ id }) => id === write.id)
  return record !== null && queue.slice(place + 1).some(queued => isWaitingToReplace(record, queued))
}

function readText(body: PendingSyncAction['body'], field: string): string {
  const value = body[field]
  return typeof value === 'string' ? value : ''
}
