import type { MobileApiClient } from '../api/client'
import { isFinalRefusal, MobileApiError } from '../api/request'
import { getHealthSyncRetryDelayMs } from '../integrations/health-sync-reliability'
import { isRecord } from '../lib/guards'
import {
  canSubmitSyncAction,
  getSyncActionRestrictionMessage,
  isPermanentPermissionError,
} from '../lib/permissions'
import { translateApiErrorMessage } from '../lib/server-messages'
import { type HealthWritePermission, isHealthDataSyncAction } from '../privacy/health-data-consent'
import { isDiaryEntry, isReadinessEntry } from '../storage/valid-snapshot'
import type { PendingSyncAction, ServerRecord } from '../types/sync'
import type { ExecutionResult } from '../types/training'
import { isPendingSyncActionDue } from './pending-action'
import { getLockKey } from './related-writes'
import { sendRequest, sendWithOlderKeys } from './unanswered-writes'
import { trackQueuedWrite } from './write-locks'

/** What one flush has done with a write. */
export interface WriteOutcome {
  /** The write as it was in the queue. */
  action: PendingSyncAction
  /**
   * A "failed" write is sent again later. The user must decide about a "refused" write and about a
   * "conflict".
   */
  type: 'accepted' | 'failed' | 'refused' | 'conflict' | 'deferred' | 'consent-blocked' | 'already-invalid'
  /** The write as it returns to the queue, or null if it is removed. */
  next: PendingSyncAction | null
  /** The server's record of an accepted write, or the newer record that caused a conflict. */
  record?: ServerRecord
}

/** Translates the stored error, because older app versions stored the original text of the server. */
export function normalizePendingAction(action: PendingSyncAction): PendingSyncAction {
  return { ...action, lastError: action.lastError && translateApiErrorMessage(action.lastError) }
}

/**
 * Returns the outcome of a write that must not be sent now, for example because the user has not consented.
 * Returns null if the write can be sent.
 */
export function getOutcomeWithoutRequest(
  action: PendingSyncAction,
  permission: HealthWritePermission,
  now: number,
): WriteOutcome | null {
  const { kind, ownerUserRole, status } = action
  if (status === 'invalid') return { action, type: 'already-invalid', next: action }
  if (permission === 'forbidden') return { action, type: 'consent-blocked', next: null }
  if (permission === 'waiting' || !isPendingSyncActionDue(action, now)) {
    return { action, type: 'deferred', next: action }
  }
  if (!canSubmitSyncAction(ownerUserRole, kind)) return createRoleRefusal(action)
  return null
}

/** Sends a queued write and returns its outcome. Never throws. */
export async function sendAction(
  client: Pick<MobileApiClient, 'request'>,
  action: PendingSyncAction,
  now: number,
): Promise<WriteOutcome> {
  try {
    const response = await trackQueuedWrite(getLockKey(action), () =>
      sendWithOlderKeys(client, action, () => sendRequest(client, action)),
    )
    return { action, type: 'accepted', next: null, record: readAcceptedRecord(action, response) }
  } catch (error) {
    return getFailureOutcome(action, error, now)
  }
}

function readAcceptedRecord({ kind, body }: PendingSyncAction, response: unknown): ServerRecord {
  if (kind === 'execution') return { result: readExecutionResultOrThrow(response, body) }
  const entry = isRecord(response) ? response['entry'] : null
  if (kind === 'readiness' && isReadinessEntry(entry)) return { entry }
  if (kind === 'coach-diary' && isDiaryEntry(entry)) return { coachEntry: entry }
  return {}
}

/**
 * Returns the stored report from the response. Throws if the response doesn't contain it, because then nobody
 * knows whether the server has stored the report.
 */
export function readExecutionResultOrThrow(
  response: unknown,
  body: PendingSyncAction['body'],
): ExecutionResult {
  const result = isRecord(response) ? response['result'] : null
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

/** Returns an outcome that keeps the write in the queue, but doesn't send it before the user has decided. */
export function createConflict(
  action: PendingSyncAction,
  record: ServerRecord,
): WriteOutcome & { next: PendingSyncAction } {
  const next = { ...markActionInvalid(action, 'Данные на сервере изменились.'), lastStatusCode: 409 }
  return { action, type: 'conflict', next, record }
}

/**
 * Returns the outcome of a failed request: "refused" if the server would refuse a repeat as well, and
 * "failed" if the write is sent again later.
 */
export function getFailureOutcome(action: PendingSyncAction, error: unknown, now: number): WriteOutcome {
  const message = toSyncErrorMessage(error)
  const statusCode = error instanceof MobileApiError ? error.statusCode : null
  if (isPermanentPermissionError(action.kind, message)) return createRoleRefusal(action)
  if (isFinalRefusal(error)) {
    const next = { ...markActionInvalid(action, message), lastStatusCode: statusCode }
    return { action, type: 'refused', next }
  }
  const attempts = action.attempts + 1
  const retryAt = new Date(now + getHealthSyncRetryDelayMs(attempts)).toISOString()
  const nextAttemptAt = isHealthDataSyncAction(action.kind) ? retryAt : null
  const next = { ...action, attempts, lastError: message, nextAttemptAt, lastStatusCode: statusCode }
  return { action, type: 'failed', next }
}

function createRoleRefusal(action: PendingSyncAction): WriteOutcome {
  const message = getSyncActionRestrictionMessage(action.ownerUserRole, action.kind)
  return { action, type: 'refused', next: markActionInvalid(action, message) }
}

function markActionInvalid(action: PendingSyncAction, lastError: string): PendingSyncAction {
  return { ...action, attempts: action.attempts + 1, lastError, nextAttemptAt: null, status: 'invalid' }
}

function toSyncErrorMessage(error: unknown): string {
  return error instanceof Error ? translateApiErrorMessage(error.message) : 'Не удалось синхронизировать'
}
