import type { MobileApiClient } from '../api/client'
import { groupBy } from '../lib/lists'
import { type HealthWriteJudgement, isHealthDataSyncAction } from '../privacy/health-data-consent'
import { loadQueue } from '../storage/local-store'
import type { PendingSyncAction, SyncFlushResult } from '../types/sync'
import { findObstacle, sendLateAction } from './late-writes'
import { PassOutcomes } from './pass-outcomes'
import { countDirectWrites, isBeingWrittenDirectly, wasWrittenDirectlySince } from './record-turns'
import { getConversation, getTurn, hasNewerWrite } from './related-writes'
import { normalizePendingAction, settleUnsent } from './send-action'
import { ServerDays } from './server-days'
import { forgetAccepted } from './under-way'
import { joinQueuedParts } from './waiting-parts'

export interface SyncFlushOptions {
  /** Yes, no, or the question before each write: the owner may change it at any moment. Without it health data waits. */
  healthDataConsentGranted?: boolean | ((write: PendingSyncAction) => HealthWriteJudgement)
  healthDataOnly?: boolean
  /** Whether the sign-in that started the pass still holds. */
  isCurrent?: () => boolean
  /** Takes what the server has answered into the phone's copy, again and again as the pass goes on. */
  enter?: (answered: SyncFlushResult) => void
  /** How many answered writes a page that is closed may have to send again. */
  storeAfter?: number
  now?: number
}

const STORE_AFTER = 10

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
  const { enter, healthDataConsentGranted, healthDataOnly, isCurrent, now = Date.now() } = options
  const { storeAfter = STORE_AFTER } = options
  const directCount = countDirectWrites()
  const outcomes = new PassOutcomes(enter)
  let days = new ServerDays(client)
  let answeredCount = 0
  for (const { id } of putFailedLast(loadQueue())) {
    if (isCurrent?.() === false) break
    // By now it may know of a record that an earlier write of this pass has made.
    const queue = loadQueue()
    const stored = queue.find(queued => queued.id === id)
    if (!stored) continue
    const action = normalizePendingAction(stored)
    if (action.ownerUserId !== ownerUserId || action.ownerUserRole !== ownerUserRole) continue
    if (healthDataOnly && !isHealthDataSyncAction(action.kind)) continue
    const unsent = settleUnsent(action, judge(action, healthDataConsentGranted), now)
    if (unsent) {
      outcomes.add(unsent)
      continue
    }
    if (!isNextOfItsRecord(queue, action)) continue

    const obstacle = action.known ? await findObstacle(action, action.known, days, now) : null
    // The user may have signed out, or written anew, while the question was on its way.
    if (isCurrent?.() === false) break
    const present = action.known ? loadQueue() : queue
    if (!isNextOfItsRecord(present, action) || wasWrittenDirectlySince(getTurn(action), directCount)) continue
    const outcome = obstacle ?? (await sendLateAction(client, joinQueuedParts(present, action), days, now))
    outcomes.add(outcome)
    if (outcome.end === 'accepted') forgetAccepted(outcome.action)
    // The server has refused no write: it would do the same to all others. The next pass begins with them.
    if (outcome.end === 'failed') break
    // Writes that are one question to their user are held one after another, and none of them alone.
    if (outcome.end === 'held') continue
    answeredCount += 1
    if (answeredCount % storeAfter === 0 && outcomes.store()) days = new ServerDays(client)
  }
  return outcomes.finish()
}

function judge(
  action: PendingSyncAction,
  granted: SyncFlushOptions['healthDataConsentGranted'],
): HealthWriteJudgement {
  if (granted === true || !isHealthDataSyncAction(action.kind)) return 'allowed'
  if (typeof granted === 'function') return granted(action)
  return granted === false ? 'forbidden' : 'waiting'
}

/** One write that the server always fails at must not hold up all others. */
function putFailedLast(queue: readonly PendingSyncAction[]): PendingSyncAction[] {
  const countAttempts = ({ attempts, status }: PendingSyncAction) => (status === 'invalid' ? 0 : attempts)
  const countAll = (actions: PendingSyncAction[]) => Math.max(...actions.map(countAttempts))
  // What a coach says stays in its order.
  const countOwn = (action: PendingSyncAction) => (action.kind === 'coach-diary' ? 0 : countAttempts(action))
  return [...groupBy(queue, getConversation).values()]
    .sort((one, other) => countAll(one) - countAll(other))
    .flatMap(actions => actions.sort((one, other) => countOwn(one) - countOwn(other)))
}

/**
 * Asked right before a send, because the queue may have changed while earlier answers were awaited: a write
 * that has left it is not sent any more. Nor is one with a newer write of its record behind it. That one may
 * have reached the server already with its answer lost, and a repeat under the same key would not undo an
 * old value that had come after it.
 */
function isNextOfItsRecord(queue: readonly PendingSyncAction[], action: PendingSyncAction): boolean {
  const isPending = queue.some(({ id, status }) => id === action.id && status !== 'invalid')
  return isPending && !isBeingWrittenDirectly(getTurn(action)) && !hasNewerWrite(queue, action)
}
