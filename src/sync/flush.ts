import type { MobileApiClient } from '../api/client'
import { isHealthDataSyncAction } from '../privacy/health-data-consent'
import { loadQueue, saveQueue } from '../storage/local-store'
import type { PendingSyncAction, SyncActionKind, SyncFlushResult } from '../types/sync'
import { getReplacedRecord, isWaitingToReplace } from './queue-actions'
import { isBeingWrittenDirectly } from './record-turns'
import { normalizePendingAction, type ProcessedAction, sendAction, settleUnsent } from './send-action'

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
  const processed: ProcessedAction[] = []
  for (const stored of loadQueue()) {
    if (isCurrent?.() === false) break
    const action = normalizePendingAction(stored)
    if (action.ownerUserId !== ownerUserId || action.ownerUserRole !== ownerUserRole) continue
    if (healthDataOnly && !isHealthDataSyncAction(action.kind)) continue
    const unsent = settleUnsent(action, healthDataConsentGranted, now)
    if (unsent) processed.push(unsent)
    else if (isNextOfItsRecord(action)) processed.push(await sendAction(client, action, now))
  }
  return summarize(processed, writeBack(processed))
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
  const record = getReplacedRecord(action)
  if (place < 0 || record === null) return place >= 0
  const newer = queue.slice(place + 1)
  return !isBeingWrittenDirectly(record) && !newer.some(queued => isWaitingToReplace(record, queued))
}

/**
 * Only what the pass processed changes: writes that came into the queue meanwhile stay, and those that left
 * it do not come back. Older writes of an accepted record go with it.
 */
function writeBack(processed: readonly ProcessedAction[]): PendingSyncAction[] {
  const outcomes = new Map(processed.map(outcome => [outcome.action.id, outcome]))
  const acceptedRecords = new Set<string>()
  const queue: PendingSyncAction[] = []
  for (const stored of loadQueue().reverse()) {
    const outcome = outcomes.get(stored.id)
    const record = getReplacedRecord(stored)
    const next = outcome ? outcome.next : stored
    const isSuperseded = record !== null && next?.status !== 'invalid' && acceptedRecords.has(record)
    if (next && !isSuperseded) queue.unshift(next)
    if (record !== null && outcome?.end === 'accepted') acceptedRecords.add(record)
  }
  return saveQueue(queue)
}

function summarize(processed: readonly ProcessedAction[], queue: PendingSyncAction[]): SyncFlushResult {
  const ofEnd = (end: ProcessedAction['end']) => processed.filter(outcome => outcome.end === end)
  const countHealthData = (outcomes: ProcessedAction[]) =>
    outcomes.filter(({ action }) => isHealthDataSyncAction(action.kind)).length
  const accepted = ofEnd('accepted')
  return {
    syncedCount: accepted.length,
    syncedKinds: [...new Set<SyncActionKind>(accepted.map(({ action }) => action.kind))],
    invalidatedCount: ofEnd('refused').length,
    deferredCount: ofEnd('deferred').length,
    healthDeferredCount: countHealthData(ofEnd('deferred')),
    consentBlockedCount: ofEnd('consent-blocked').length,
    healthSyncedCount: countHealthData(accepted),
    healthFailedCount: countHealthData(ofEnd('failed')),
    healthWrites: accepted.map(({ action }) => action).filter(({ kind }) => isHealthDataSyncAction(kind)),
    executionAcknowledgements: accepted.flatMap(({ action, result }) => (result ? [{ action, result }] : [])),
    readinessEntries: accepted.flatMap(({ entry }) => entry ?? []),
    coachDiaryEntries: accepted.flatMap(({ coachEntry }) => coachEntry ?? []),
    queue,
  }
}
