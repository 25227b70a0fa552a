import { path } from '../api/paths'
import { createId } from '../lib/ids'
import { isHealthDataSyncAction } from '../privacy/health-data-consent'
import type { PendingSyncAction, SyncActionKind } from '../types/sync'

type ActionBody = PendingSyncAction['body']

const LABELS: Record<SyncActionKind, string> = {
  readiness: 'Готовность',
  execution: 'Результат тренировки',
  'device-health': 'Данные устройства',
  'device-workouts': 'Тренировки устройства',
  'competition-result': 'Результат соревнования',
  'coach-diary': 'Запись тренера',
  'coach-response-acknowledgement': 'Ознакомление с ответом тренера',
}

const ENDPOINTS: Record<SyncActionKind, (body: ActionBody) => string> = {
  readiness: () => '/readiness',
  execution: () => '/execution',
  'device-health': () => '/device-health/daily-summaries',
  'device-workouts': () => '/device-health/workouts',
  'competition-result': () => '/competition-results',
  'coach-diary': () => '/coach/diary',
  'coach-response-acknowledgement': body =>
    path`/diary/${readText(body, 'coachDiaryEntryId')}/acknowledgement`,
}

/** These kinds keep one record on the server for each value of the field: a new write replaces the last. */
const REPLACED_BY: Partial<Record<SyncActionKind, string>> = {
  readiness: 'entryDate',
  'competition-result': 'competitionPlanId',
}

/** A write that may wait for the server. Nothing is stored yet. */
export function createPendingAction(
  kind: SyncActionKind,
  body: object,
  ownerUserId: string | null,
  ownerUserRole: string | null,
): PendingSyncAction {
  const id = createId(kind)
  return {
    id,
    kind,
    label: LABELS[kind],
    endpoint: ENDPOINTS[kind]({ ...body }),
    method: 'POST',
    body: { ...body },
    idempotencyKey: id,
    ownerUserId,
    ownerUserRole,
    createdAt: new Date().toISOString(),
    attempts: 0,
    lastError: null,
    nextAttemptAt: null,
    status: 'pending',
  }
}

export function getActionLabel(kind: SyncActionKind): string {
  return LABELS[kind]
}

/** The queue with the action in it; health data takes the place of what waits for the same day and source. */
export function coalescePendingSyncActions(
  queue: readonly PendingSyncAction[],
  action: PendingSyncAction,
): PendingSyncAction[] {
  const identity = getHealthSyncQueueIdentity(action)
  const isReplaced = (queued: PendingSyncAction) =>
    queued.status !== 'invalid' && getHealthSyncQueueIdentity(queued) === identity
  const place = identity === null ? -1 : queue.findIndex(isReplaced)
  if (place < 0) return [...queue, action]
  return [...queue.slice(0, place), action, ...queue.slice(place).filter(queued => !isReplaced(queued))]
}

/** Names the day and source of a health write; null for every other write. */
export function getHealthSyncQueueIdentity(
  action: Pick<PendingSyncAction, 'kind' | 'ownerUserId' | 'body'>,
): string | null {
  const { kind, ownerUserId, body } = action
  const provider = readText(body, 'provider').trim()
  const entryDate = readText(body, 'entryDate').trim()
  if (!isHealthDataSyncAction(kind) || !ownerUserId || !provider || !entryDate) return null
  return [ownerUserId, kind, provider, entryDate].join('|')
}

/**
 * Names the record of the server that the write replaces, so that an older write of the same record can be
 * told; null for a write that adds something of its own.
 */
export function getReplacedRecord(action: PendingSyncAction): string | null {
  const { kind, ownerUserId, body } = action
  const field = REPLACED_BY[kind]
  if (!field) return getHealthSyncQueueIdentity(action)
  const value = readText(body, field)
  return ownerUserId && value ? [ownerUserId, kind, value].join('|') : null
}

/** A refused write waits no more: it stays for its owner to see. */
export function isWaitingToReplace(record: string, queued: PendingSyncAction): boolean {
  return queued.status !== 'invalid' && getReplacedRecord(queued) === record
}

/** An unreadable time does not hold a write back. */
export function isPendingSyncActionDue(
  { nextAttemptAt }: Pick<PendingSyncAction, 'nextAttemptAt'>,
  now = Date.now(),
): boolean {
  return !nextAttemptAt || !(Date.parse(nextAttemptAt) > now)
}

function readText(body: ActionBody, field: string): string {
  const value = body[field]
  return typeof value === 'string' ? value : ''
}
