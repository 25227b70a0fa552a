import { canSubmitSyncAction } from '../lib/permissions'
import { isHealthDataSyncAction } from '../privacy/health-data-consent'
import { loadQueue, saveQueue } from '../storage/local-store'
import type { PendingSyncAction } from '../types/sync'
import { deleteInFlightWrites } from './in-flight-writes'
import {
  getHealthSyncQueueIdentity,
  isOlderThan,
  isSupersededBy,
  listWritesDecidedTogether,
} from './related-writes'

/** Adds a write to the stored queue and returns the new queue. Throws if the storage is full. */
export function enqueueAction(action: PendingSyncAction): PendingSyncAction[] {
  return enqueueActions([action])
}

/**
 * Adds the writes of one save to the stored queue and returns the new queue. Adds none of them and throws if
 * the storage is full. Removes refused writes that the new ones supersede, so that the user doesn't have to
 * decide about them.
 */
export function enqueueActions(actions: readonly PendingSyncAction[]): PendingSyncAction[] {
  const isSupersededRefusal = (queued: PendingSyncAction) =>
    queued.status === 'invalid' &&
    !isHealthDataSyncAction(queued.kind) &&
    actions.some(action => isSupersededBy(queued, action))
  const isAdded = ({ id }: PendingSyncAction) => actions.some(action => action.id === id)
  // Keeps newer writes of the same record behind the added ones. The added ones can be old: a write that was
  // interrupted when the app was closed is queued at the next start.
  const isNewer = (queued: PendingSyncAction) => actions.some(action => isOlderThan(action, queued))
  const others = loadQueue().filter(queued => !isAdded(queued))
  const kept = others.filter(queued => !isNewer(queued) && !isSupersededRefusal(queued))
  const added = actions.reduce<PendingSyncAction[]>(coalescePendingSyncActions, kept)
  const queue = [...added, ...others.filter(isNewer)]
  const stored = saveQueue(queue)
  deleteInFlightWrites(isAdded)
  const isStored = (action: PendingSyncAction) => stored.some(({ id }) => id === action.id)
  const isLeftOut = actions.some(action => queue.includes(action) && !isStored(action))
  if (isLeftOut) throw new Error('На телефоне нет места для данных часов. Они остались на часах.')
  return stored
}

/**
 * Lets the next flush send a pending write without waiting for `nextAttemptAt`. Also retries a report that
 * was refused because its training session was cancelled, together with the other reports of the session.
 * Returns false if the user can't retry the write.
 */
export function retryQueuedAction(id: string, ownerUserId: string, role: string | null): boolean {
  const queue = loadQueue()
  const action = queue.find(queued => queued.id === id && queued.ownerUserId === ownerUserId)
  if (!action || !canSubmitSyncAction(role, action.kind)) return false
  if (action.status === 'invalid' && !action.isSessionCancelled) return false
  const retried = action.isSessionCancelled ? listWritesDecidedTogether(queue, action) : [action]
  const withPendingStatus = ({ isSessionCancelled: _, ...queued }: PendingSyncAction): PendingSyncAction => ({
    ...queued,
    nextAttemptAt: null,
    status: 'pending',
  })
  saveQueue(queue.map(queued => (retried.includes(queued) ? withPendingStatus(queued) : queued)))
  return true
}

/**
 * Removes a refused write, and with it the other refused reports of the same training session. Returns false
 * for a pending write, which can't be discarded.
 */
export function discardInvalidQueuedAction(id: string, ownerUserId: string): boolean {
  const queue = loadQueue()
  const action = queue.find(
    queued => queued.id === id && queued.ownerUserId === ownerUserId && queued.status === 'invalid',
  )
  if (!action) return false
  const discarded = listWritesDecidedTogether(queue, action)
  saveQueue(queue.filter(queued => !discarded.includes(queued)))
  return true
}

/** Returns the queue with the write added. Health data replaces the pending write of the same day and source. */
export function coalescePendingSyncActions(
  queue: readonly PendingSyncAction[],
  action: PendingSyncAction,
): PendingSyncAction[] {
  const identity = getHealthSyncQueueIdentity(action)
  const isReplaced = (queued: PendingSyncAction) =>
    queued.status !== 'invalid' && getHealthSyncQueueIdentity(queued) === identity
  const index = identity === null ? -1 : queue.findIndex(isReplaced)
  if (index < 0) return [...queue, action]
  return [...queue.slice(0, index), action, ...queue.slice(index).filter(queued => !isReplaced(queued))]
}
