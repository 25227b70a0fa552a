import { canSubmitSyncAction } from '../lib/permissions'
import { loadQueue, saveQueue } from '../storage/local-store'
import type { PendingSyncAction } from '../types/sync'
import { coalescePendingSyncActions } from './queue-actions'

/** Puts a write into the stored queue and gives the new queue; throws when the phone does not take it. */
export function enqueueAction(action: PendingSyncAction): PendingSyncAction[] {
  return enqueueActions([action])
}

/** The writes of one save go into the queue together: all of them or none. */
export function enqueueActions(actions: readonly PendingSyncAction[]): PendingSyncAction[] {
  const queue = actions.reduce<PendingSyncAction[]>(coalescePendingSyncActions, loadQueue())
  const stored = saveQueue(queue)
  const isLeftOut = actions.some(action => queue.includes(action) && !stored.includes(action))
  if (isLeftOut) throw new Error('На телефоне нет места для данных часов. Они остались на часах.')
  return stored
}

/** Lets a waiting write go with the next pass. False when this user cannot ask for it. */
export function retryQueuedAction(id: string, ownerUserId: string, role: string | null): boolean {
  const queue = loadQueue()
  const action = queue.find(queued => queued.id === id && queued.ownerUserId === ownerUserId)
  if (!action || action.status === 'invalid' || !canSubmitSyncAction(role, action.kind)) return false
  saveQueue(queue.map(queued => (queued === action ? { ...action, nextAttemptAt: null } : queued)))
  return true
}

/** Removes a write that the server refused. One that still waits cannot be discarded. */
export function discardInvalidQueuedAction(id: string, ownerUserId: string): boolean {
  const queue = loadQueue()
  const action = queue.find(
    queued => queued.id === id && queued.ownerUserId === ownerUserId && queued.status === 'invalid',
  )
  if (!action) return false
  saveQueue(queue.filter(queued => queued !== action))
  return true
}
