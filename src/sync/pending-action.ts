/*
 * Turns a kind and a body into a queue entry. Two tables keyed by kind supply the label and the
 * server path, and the entry starts as pending, with no attempts and no retry time. Whether an
 * entry is due is decided separately, from its retry time alone.
 */
import { path } from '../api/paths'
import { isWaitingForRetry } from '../integrations/health-sync-reliability'
import { createId } from '../lib/ids'
import type { PendingSyncAction, SyncActionKind } from '../types/sync'

/**
 * The Record type demands a label for each kind, so a new kind doesn't compile until it is added
 * here and in ENDPOINTS.
 */
const LABELS: Record<SyncActionKind, string> = {
  readiness: 'Готовность',
  execution: 'Результат тренировки',
  'device-health': 'Данные устройства',
  'device-workouts': 'Тренировки устройства',
  'competition-result': 'Результат соревнования',
  'coach-diary': 'Запись тренера',
  'coach-response-acknowledgement': 'Ознакомление с ответом тренера',
}

/**
 * Holds functions, because the acknowledgement path contains an id from the body.
 */
const ENDPOINTS: Record<SyncActionKind, (body: PendingSyncAction['body']) => string> = {
  readiness: () => '/readiness',
  execution: () => '/execution',
  'device-health': () => '/device-health/daily-summaries',
  'device-workouts': () => '/device-health/workouts',
  'competition-result': () => '/competition-results',
  'coach-diary': () => '/coach/diary',
  'coach-response-acknowledgement': body => path`/diary/${String(body['coachDiaryEntryId'])}/acknowledgement`,
}

export const getActionLabel = (kind: SyncActionKind): string => LABELS[kind]

/** Creates a write for the queue, but doesn't store or send it. */
export function createPendingAction(
  kind: SyncActionKind,
  body: object,
  ownerUserId: string | null,
  ownerUserRole: string | null,
): PendingSyncAction {
  // Also serves as the idempotency key, which lets the server recognize a repeated send.
  const id = createId(kind)
  return {
    id,
    kind,
    label: getActionLabel(kind),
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

/**
 * Ignores status and owner, so callers must check those themselves.
 */
export function isPendingSyncActionDue(
  { nextAttemptAt }: Pick<PendingSyncAction, 'nextAttemptAt'>,
  now = Date.now(),
): boolean {
  return !isWaitingForRetry(nextAttemptAt, now)
}
