import type { MobileApiClient } from '../api/client'
import { groupBy } from '../lib/lists'
import { type HealthWritePermission, isHealthDataSyncAction } from '../privacy/health-data-consent'
import { loadQueue } from '../storage/local-store'
import type { PendingSyncAction, SyncFlushResult } from '../types/sync'
import { findConflict, sendWithRevisionRetry } from './conflict-check'
import { FlushOutcomes } from './flush-outcomes'
import { deleteDeliveredInFlightWrites } from './in-flight-writes'
import { withEarlierResultParts } from './pending-result-parts'
import { getLockKey, getWriteGroupKey, hasNewerWrite } from './related-writes'
import { getOutcomeWithoutRequest, normalizePendingAction } from './send-action'
import { ServerDayRecords } from './server-day-records'
import { countFinishedDirectWrites, hasDirectWriteSince, hasPendingDirectWrite } from './write-locks'

export interface SyncFlushOptions {
  /**
   * Whether health data may be sent. If this is false, queued health data is deleted. If it is missing,
   * health data stays in the queue. A function is called before each write, because the user can change the
   * consent at any moment.
   */
  healthDataConsentGranted?: boolean | ((write: PendingSyncAction) => HealthWritePermission)
  healthDataOnly?: boolean
  /** Stops the flush if it returns false, for example after a sign-out. */
  isCurrent?: () => boolean
  /**
   * Applies outcomes to the local data. Called several times, each time only with the outcomes since the
   * previous call.
   */
  applyOutcomes?: (answered: SyncFlushResult) => void
  /** The number of responses between two saves of the outcomes. */
  storeAfter?: number
  now?: number
}

const DEFAULT_STORE_AFTER = 10

let flushInProgress: Promise<SyncFlushResult> | null = null

/**
 * Sends the due writes of one user, one after another, and returns their outcomes. Only one flush runs at a
 * time: a second caller waits for the first flush to end and then gets a flush of its own.
 */
export async function flushSyncQueue(
  client: Pick<MobileApiClient, 'request'>,
  ownerUserId: string,
  ownerUserRole: string,
  options: SyncFlushOptions,
): Promise<SyncFlushResult> {
  while (flushInProgress) await flushInProgress.catch(() => undefined)
  const flush = flushSyncQueueOnce(client, ownerUserId, ownerUserRole, options)
  flushInProgress = flush
  try {
    return await flush
  } finally {
    if (flushInProgress === flush) flushInProgress = null
  }
}

async function flushSyncQueueOnce(
  client: Pick<MobileApiClient, 'request'>,
  ownerUserId: string,
  ownerUserRole: string,
  options: SyncFlushOptions,
): Promise<SyncFlushResult> {
  const { applyOutcomes, healthDataConsentGranted, healthDataOnly, isCurrent, now = Date.now() } = options
  const { storeAfter = DEFAULT_STORE_AFTER } = options
  const directWriteCount = countFinishedDirectWrites()
  const outcomes = new FlushOutcomes(applyOutcomes)
  let days = new ServerDayRecords(client)
  let responseCount = 0
  for (const { id } of sortFailedLast(loadQueue())) {
    if (isCurrent?.() === false) break
    // Loads the write again, because its base version changes when an earlier write of its record is accepted.
    const queue = loadQueue()
    const stored = queue.find(queued => queued.id === id)
    if (!stored) continue
    const action = normalizePendingAction(stored)
    if (action.ownerUserId !== ownerUserId || action.ownerUserRole !== ownerUserRole) continue
    if (healthDataOnly && !isHealthDataSyncAction(action.kind)) continue
    const unsentOutcome = getOutcomeWithoutRequest(
      action,
      getPermission(action, healthDataConsentGranted),
      now,
    )
    if (unsentOutcome) {
      outcomes.add(unsentOutcome)
      continue
    }
    if (!canBeSentNow(queue, action)) continue

    const conflict = action.known ? await findConflict(action, action.known, days, now) : null
    // Checks again, because the user may have signed out or made a newer write during the conflict check.
    if (isCurrent?.() === false) break
    const currentQueue = action.known ? loadQueue() : queue
    if (!canBeSentNow(currentQueue, action) || hasDirectWriteSince(getLockKey(action), directWriteCount))
      continue
    const outcome =
      conflict ??
      (await sendWithRevisionRetry(client, withEarlierResultParts(currentQueue, action), days, now))
    outcomes.add(outcome)
    if (outcome.type === 'accepted') deleteDeliveredInFlightWrites(outcome.action)
    // Stops if the server can't be reached or has an error: the other writes would fail as well.
    if (outcome.type === 'failed') break
    // Doesn't count conflicts, so that the queue is never saved between the reports of one training session.
    // The user decides about all of them together.
    if (outcome.type === 'conflict') continue
    responseCount += 1
    if (responseCount % storeAfter === 0 && outcomes.save()) days = new ServerDayRecords(client)
  }
  return outcomes.finish()
}

function getPermission(
  action: PendingSyncAction,
  granted: SyncFlushOptions['healthDataConsentGranted'],
): HealthWritePermission {
  if (granted === true || !isHealthDataSyncAction(action.kind)) return 'allowed'
  if (typeof granted === 'function') return granted(action)
  return granted === false ? 'forbidden' : 'waiting'
}

/**
 * Sorts the writes by their number of failed attempts, so that a write that always fails doesn't block the
 * others. The writes of one group stay together (see `getWriteGroupKey`).
 */
function sortFailedLast(queue: readonly PendingSyncAction[]): PendingSyncAction[] {
  const getAttempts = ({ attempts, status }: PendingSyncAction) => (status === 'invalid' ? 0 : attempts)
  const getMaxAttempts = (actions: PendingSyncAction[]) => Math.max(...actions.map(getAttempts))
  // Keeps the entries of a coach in the order in which they were written.
  const getOrder = (action: PendingSyncAction) => (action.kind === 'coach-diary' ? 0 : getAttempts(action))
  return [...groupBy(queue, getWriteGroupKey).values()]
    .sort((left, right) => getMaxAttempts(left) - getMaxAttempts(right))
    .flatMap(actions => actions.sort((left, right) => getOrder(left) - getOrder(right)))
}

/**
 * True if the write is still pending, no direct write with its lock key is pending, and the queue contains no
 * newer write of its record. The server may already have stored the newer write, although the response was
 * lost. If the older write were sent first, the server would ignore the newer one as a duplicate, and the
 * older value would stay.
 */
function canBeSentNow(queue: readonly PendingSyncAction[], action: PendingSyncAction): boolean {
  const isPending = queue.some(({ id, status }) => id === action.id && status !== 'invalid')
  return isPending && !hasPendingDirectWrite(getLockKey(action)) && !hasNewerWrite(queue, action)
}
