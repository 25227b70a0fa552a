import { canSubmitSyncAction } from '../lib/permissions'
import { isHealthDataSyncAction } from '../privacy/health-data-consent'
import { loadQueue, saveQueue } from '../storage/local-store'
import type { PendingSyncAction } from '../types/sync'
import { getHealthSyncQueueIdentity, getWritesAskedTogether, isOutdone, isOvertaken } from './related-writes'
import { forgetUnderWay } from './under-way'

/** Puts a write into the stored queue and gives the new queue; throws when the phone does not take it. */
export function enqueueAction(action: PendingSyncAction): PendingSyncAction[] {
  return enqueueActions([action])
}

/**
 * The writes of one save go into the queue together: all of them or none. What was refused and is said anew goes, or
 * its user would be asked about both. Another tab may have taken a write on its way for one of a page that has gone. Such
 * a write comes late: what its user has said since stays behind it, and counts.
 */
export function enqueueActions(actions: readonly PendingSyncAction[]): PendingSyncAction[] {
  const isSaidAnew = (queued: PendingSyncAction) =>
    queued.status === 'invalid' &&
    !isHealthDataSyncAction(queued.kind) &&
    actions.some(action => isOutdone(queued, action))
  const isThere = ({ id }: PendingSyncAction) => actions.some(action => action.id === id)
  const isNewer = (queued: PendingSyncAction) => actions.some(action => isOvertaken(action, queued))
  const others = loadQueue().filter(queued => !isThere(queued))
  const kept = others.filter(queued => !isNewer(queued) && !isSaidAnew(queued))
  const added = actions.reduce<PendingSyncAction[]>(coalescePendingSyncActions, kept)
  const queue = [...added, ...others.filter(isNewer)]
  const stored = saveQueue(queue)
  forgetUnderWay(isThere)
  const isStored = (action: PendingSyncAction) => stored.some(({ id }) => id === action.id)
  const isLeftOut = actions.some(action => queue.includes(action) && !isStored(action))
  if (isLeftOut) throw new Error('На телефоне нет места для данных часов. Они остались на часах.')
  return stored
}

/**
 * Lets a waiting write go with the next pass, and a report whose session was called off with all that was reported of
 * it. False when this user cannot ask for it.
 */
export function retryQueuedAction(id: string, ownerUserId: string, role: string | null): boolean {
  const queue = loadQueue()
  const action = queue.find(queued => queued.id === id && queued.ownerUserId === ownerUserId)
  if (!action || !canSubmitSyncAction(role, action.kind)) return false
  if (action.status === 'invalid' && !action.isSessionCancelled) return false
  const asked = action.isSessionCancelled ? getWritesAskedTogether(queue, action) : [action]
  const release = ({ isSessionCancelled: _, ...queued }: PendingSyncAction): PendingSyncAction => ({
    ...queued,
    nextAttemptAt: null,
    status: 'pending',
  })
  saveQueue(queue.map(queued => (asked.includes(queued) ? release(queued) : queued)))
  return true
}

/** Removes a write that was refused, with all that is the same question. One that still waits cannot be discarded. */
export function discardInvalidQueuedAction(id: string, ownerUserId: string): boolean {
  const queue = loadQueue()
  const action = queue.find(
    queued => queued.id === id && queued.ownerUserId === ownerUserId && queued.status === 'invalid',
  )
  if (!action) return false
  const asked = getWritesAskedTogether(queue, action)
  saveQueue(queue.filter(queued => !asked.includes(queued)))
  return true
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
