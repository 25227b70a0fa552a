import type { MobileApiClient } from '../api/client'
import { MobileApiError, TIME_OUT_MESSAGE } from '../api/request'
import { getHealthSyncRetryDelayMs } from '../integrations/health-sync-reliability'
import { isRecord } from '../lib/guards'
import {
  canSubmitSyncAction,
  getSyncActionRestrictionMessage,
  isPermanentPermissionError,
} from '../lib/permissions'
import { translateApiErrorMessage } from '../lib/server-messages'
import { type HealthWriteJudgement, isHealthDataSyncAction } from '../privacy/health-data-consent'
import { isDiaryEntry, isReadinessEntry } from '../storage/sound-snapshot'
import { unpackQueuedPoints } from '../storage/waiting-points'
import type { PendingSyncAction, ServerRecord } from '../types/sync'
import type { ExecutionResult } from '../types/training'
import { isPendingSyncActionDue } from './pending-action'
import { takeQueuedTurn } from './record-turns'
import { getTurn } from './related-writes'

/** What one pass made of one action. */
export interface ProcessedAction {
  /** As it was made. */
  action: PendingSyncAction
  end: 'accepted' | 'failed' | 'refused' | 'held' | 'deferred' | 'consent-blocked' | 'left-invalid'
  /** As it goes back into the queue; null when it leaves. */
  next: PendingSyncAction | null
  /** What the server has now, where it has said so; otherwise the next read brings it. */
  record?: ServerRecord
}

const FINAL_STATUSES = new Set<number | null>([400, 403, 404, 409, 422])
const SEND_LIMIT_MS = 120_000

/** An older version kept the server's own words. */
export function normalizePendingAction(action: PendingSyncAction): PendingSyncAction {
  return { ...action, lastError: action.lastError && translateApiErrorMessage(action.lastError) }
}

/** How the action ends without a request; null for one that is to be sent. */
export function settleUnsent(
  action: PendingSyncAction,
  judgement: HealthWriteJudgement,
  now: number,
): ProcessedAction | null {
  const { kind, ownerUserRole, status } = action
  if (status === 'invalid') return { action, end: 'left-invalid', next: action }
  if (judgement === 'forbidden') return { action, end: 'consent-blocked', next: null }
  if (judgement === 'waiting' || !isPendingSyncActionDue(action, now)) {
    return { action, end: 'deferred', next: action }
  }
  if (!canSubmitSyncAction(ownerUserRole, kind)) return refuseForRole(action)
  return null
}

export async function sendAction(
  client: Pick<MobileApiClient, 'request'>,
  action: PendingSyncAction,
  now: number,
): Promise<ProcessedAction> {
  try {
    const answer = await takeQueuedTurn(getTurn(action), () => requestAction(client, action))
    return { action, end: 'accepted', next: null, record: readAcceptedRecord(action, answer) }
  } catch (error) {
    return settleFailure(action, error, now)
  }
}

function requestAction(
  client: Pick<MobileApiClient, 'request'>,
  action: PendingSyncAction,
): Promise<unknown> {
  const { endpoint, method, body, idempotencyKey } = unpackQueuedPoints(action)
  return endInTime(client.request(endpoint, { method, body: JSON.stringify(body), idempotencyKey }))
}

function readAcceptedRecord({ kind, body }: PendingSyncAction, answer: unknown): ServerRecord {
  if (kind === 'execution') return { result: readExecutionResult(answer, body) }
  const entry = isRecord(answer) ? answer['entry'] : null
  if (kind === 'readiness' && isReadinessEntry(entry)) return { entry }
  if (kind === 'coach-diary' && isDiaryEntry(entry)) return { coachEntry: entry }
  return {}
}

/** A reply may stall after its head, where no time-out of the request applies; nobody must wait for ever. */
export async function endInTime<Answer>(request: Promise<Answer>, limitMs = SEND_LIMIT_MS): Promise<Answer> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const limit = new Promise<never>((_, reject) => {
    const error = new MobileApiError(TIME_OUT_MESSAGE, null)
    timer = setTimeout(reject, limitMs, error)
  })
  try {
    return await Promise.race([request, limit])
  } finally {
    clearTimeout(timer)
  }
}

/** The stored report, when the answer holds it. Any other answer leaves open whether it was stored. */
export function readExecutionResult(answer: unknown, body: PendingSyncAction['body']): ExecutionResult {
  const result = isRecord(answer) ? answer['result'] : null
  if (isResultOf(body, result)) return result
  throw new MobileApiError(
    'Не удалось подтвердить сохранённый результат тренировки. Повторим проверку отправки.',
    null,
  )
}

function isResultOf(body: PendingSyncAction['body'], result: unknown): result is ExecutionResult {
  return (
    isRecord(result) &&
    [result['id'], result['athleteId'], result['notes']].every(text => typeof text === 'string') &&
    result['assignedPlanId'] === body['assignedPlanId'] &&
    result['assignedBlockId'] === body['assignedBlockId']
  )
}

/** The user has to decide, as after a refusal: it goes no further by itself. */
export function holdForUser(
  action: PendingSyncAction,
  record: ServerRecord,
): ProcessedAction & { next: PendingSyncAction } {
  const next = { ...markActionInvalid(action, 'Данные на сервере изменились.'), lastStatusCode: 409 }
  return { action, end: 'held', next, record }
}

export function settleFailure(action: PendingSyncAction, error: unknown, now: number): ProcessedAction {
  const message = toSyncErrorMessage(error)
  const statusCode = error instanceof MobileApiError ? error.statusCode : null
  if (isPermanentPermissionError(action.kind, message)) return refuseForRole(action)
  if (FINAL_STATUSES.has(statusCode)) {
    const next = { ...markActionInvalid(action, message), lastStatusCode: statusCode }
    return { action, end: 'refused', next }
  }
  const attempts = action.attempts + 1
  const retryAt = new Date(now + getHealthSyncRetryDelayMs(attempts)).toISOString()
  const nextAttemptAt = isHealthDataSyncAction(action.kind) ? retryAt : null
  const next = { ...action, attempts, lastError: message, nextAttemptAt, lastStatusCode: statusCode }
  return { action, end: 'failed', next }
}

function refuseForRole(action: PendingSyncAction): ProcessedAction {
  const message = getSyncActionRestrictionMessage(action.ownerUserRole, action.kind)
  return { action, end: 'refused', next: markActionInvalid(action, message) }
}

function markActionInvalid(action: PendingSyncAction, lastError: string): PendingSyncAction {
  return { ...action, attempts: action.attempts + 1, lastError, nextAttemptAt: null, status: 'invalid' }
}

function toSyncErrorMessage(error: unknown): string {
  return error instanceof Error ? translateApiErrorMessage(error.message) : 'Не удалось синхронизировать'
}
