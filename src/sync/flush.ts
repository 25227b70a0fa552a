import type { MobileApiClient } from '../api/client'
import { TIME_OUT_MESSAGE } from '../api/request'
import { isHealthDataSyncAction } from '../privacy/health-data-consent'
import { loadQueue, saveQueue } from '../storage/local-store'
import type { PendingSyncAction, SyncActionKind, SyncFlushResult } from '../types/sync'
import { findObstacle, sendLateAction } from './late-writes'
import {
  getConversation,
  getReplacedRecord,
  getTurn,
  isOutdone,
  isWaitingToReplace,
  joinQueuedParts,
} from './queue-actions'
import { countDirectWrites, isBeingWrittenDirectly, wasWrittenDirectlySince } from './record-turns'
import { withAcceptedRecord } from './replaced-records'
import { normalizePendingAction, type ProcessedAction, settleUnsent } from './send-action'
import { ServerDays } from './server-days'

export interface SyncFlushOptions {
  healthDataConsentGranted: boolean
  healthDataOnly?: boolean
  /** Whether the sign-in that started the pass still holds. */
  isCurrent?: () => boolean
  now?: number
}

let passInProgress: Promise<SyncFlushResult> | null = null

/**
 * Sends the due writes of one owner, one after another, and gives what became of them. Passes never overlap:
 * a caller waits for the one under way and then gets a pass of its own.
 */
export async function flushSyncQueue(
  client: Pick<MobileApiClient, 'request'>,
  ownerUserId: string,
  ownerUserRole: string,
  options: SyncFlushOptions,
): Promise<SyncFlushResult> {
  while (passInProgress) await passInProgress.catch(() => undefined)
  const pass = flushSyncQueueOnce(client, ownerUserId, ownerUserRole, options)
  passInProgress = pass
  try {
    return await pass
  } finally {
    if (passInProgress === pass) passInProgress = null
  }
}

async function flushSyncQueueOnce(
  client: Pick<MobileApiClient, 'request'>,
  ownerUserId: string,
  ownerUserRole: string,
  options: SyncFlushOptions,
): Promise<SyncFlushResult> {
  const { healthDataConsentGranted, healthDataOnly, isCurrent, now = Date.now() } = options
  const days = new ServerDays(client)
  const directCount = countDirectWrites()
  const processed: ProcessedAction[] = []
  const unsentConversations = new Set<string>()
  for (const stored of putUnansweredLast(loadQueue())) {
    if (isCurrent?.() === false) break
    const action = normalizePendingAction(stored)
    if (action.ownerUserId !== ownerUserId || action.ownerUserRole !== ownerUserRole) continue
    if (healthDataOnly && !isHealthDataSyncAction(action.kind)) continue
    const unsent = settleUnsent(action, healthDataConsentGranted, now)
    if (unsent) {
      processed.push(unsent)
      continue
    }
    if (unsentConversations.has(getConversation(action)) || !isNextOfItsRecord(action)) continue

    const obstacle = action.known ? await findObstacle(action, action.known, days, now) : null
    // The user may have signed out, or written anew, while the question was on its way.
    if (isCurrent?.() === false) break
    if (!isNextOfItsRecord(action) || wasWrittenDirectlySince(getTurn(action), directCount)) continue
    const outcome =
      obstacle ?? (await sendLateAction(client, joinQueuedParts(loadQueue(), action), days, now))
    processed.push(outcome)
    if (outcome.end === 'failed') unsentConversations.add(getConversation(action))
    // On a line that hangs each further write would take as long; the next pass begins with the others.
    if (outcome.next && isUnanswered(outcome.next)) break
  }
  return summarize(processed, writeBack(processed))
}

/** A write that the server never answers in time does not hold up the others. */
function putUnansweredLast(queue: readonly PendingSyncAction[]): PendingSyncAction[] {
  const unanswered = new Set(queue.filter(isUnanswered).map(getConversation))
  const isLast = (action: PendingSyncAction) => unanswered.has(getConversation(action))
  return [...queue.filter(action => !isLast(action)), ...queue.filter(isLast)]
}

function isUnanswered({ lastError, status }: PendingSyncAction): boolean {
  return status !== 'invalid' && lastError === TIME_OUT_MESSAGE
}

/**
 * Asked right before a send, because the queue may have changed while earlier answers were awaited: a write
 * that has left it is not sent any more. Nor is one with a newer write of its record behind it. That one may
 * have reached the server already with its answer lost, and a repeat under the same key would not undo an
 * old value that had come after it.
 */
function isNextOfItsRecord(action: PendingSyncAction): boolean {
  const queue = loadQueue()
  const place = queue.findIndex(({ id }) => id === action.id)
  if (place < 0 || isBeingWrittenDirectly(getTurn(action))) return false
  const record = getReplacedRecord(action)
  return record === null || !queue.slice(place + 1).some(queued => isWaitingToReplace(record, queued))
}

/**
 * Only what the pass processed changes: writes that came into the queue meanwhile stay, and those that left
 * it do not come back. Older writes of an accepted record go with it, and newer ones know of it.
 */
function writeBack(processed: readonly ProcessedAction[]): PendingSyncAction[] {
  const outcomes = new Map(processed.map(outcome => [outcome.action.id, outcome]))
  const accepted = processed.filter(({ end }) => end === 'accepted')
  const newer: PendingSyncAction[] = []
  const queue: PendingSyncAction[] = []
  for (const stored of loadQueue().reverse()) {
    const outcome = outcomes.get(stored.id)
    const next = outcome ? outcome.next : stored
    const isPointless = newer.some(write => isOutdone(stored, write))
    if (next && !isPointless) queue.unshift(accepted.reduce(withAcceptedRecord, next))
    // The newest check-in of a day is what its user is asked about, not each that it has replaced.
    const isAsked = outcome?.end === 'held' && getReplacedRecord(stored) !== null
    if (outcome && (outcome.end === 'accepted' || isAsked)) newer.push(outcome.action)
  }
  return saveQueue(queue)
}

function summarize(processed: readonly ProcessedAction[], queue: PendingSyncAction[]): SyncFlushResult {
  const ofEnd = (end: ProcessedAction['end']) => processed.filter(outcome => outcome.end === end)
  const countHealthData = (outcomes: ProcessedAction[]) =>
    outcomes.filter(({ action }) => isHealthDataSyncAction(action.kind)).length
  const accepted = ofEnd('accepted')
  const refused = [...ofEnd('refused'), ...ofEnd('held')]
  return {
    syncedCount: accepted.length,
    syncedKinds: [...new Set<SyncActionKind>(accepted.map(({ action }) => action.kind))],
    invalidatedCount: refused.length,
    refusedWrites: refused.flatMap(({ next }) => next ?? []),
    deferredCount: ofEnd('deferred').length,
    healthDeferredCount: countHealthData(ofEnd('deferred')),
    consentBlockedCount: ofEnd('consent-blocked').length,
    healthSyncedCount: countHealthData(accepted),
    healthFailedCount: countHealthData(ofEnd('failed')),
    healthWrites: accepted.map(({ action }) => action).filter(({ kind }) => isHealthDataSyncAction(kind)),
    executionAcknowledgements: accepted.flatMap(({ action, record }) =>
      record?.result ? [{ action, result: record.result }] : [],
    ),
    readinessEntries: accepted.flatMap(({ record }) => record?.entry ?? []),
    coachDiaryEntries: accepted.flatMap(({ record }) => record?.coachEntry ?? []),
    newerRecords: ofEnd('held').flatMap(({ record }) => record ?? []),
    queue,
  }
}
