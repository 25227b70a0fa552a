import type { PendingSyncAction } from '../types/sync'

/**
 * Returns the writes that the user made in this role. Writes from another role of the same user are not sent.
 */
export function getQueueItemsForOwner(
  queue: readonly PendingSyncAction[],
  ownerUserId: string | null,
  ownerUserRole: string | null,
): PendingSyncAction[] {
  return queue.filter(action => action.ownerUserId === ownerUserId && action.ownerUserRole === ownerUserRole)
}

export function getPendingQueueItems(
  queue: readonly PendingSyncAction[],
  ownerUserId: string | null,
  ownerUserRole: string | null,
): PendingSyncAction[] {
  return getQueueItemsForOwner(queue, ownerUserId, ownerUserRole).filter(
    action => action.status !== 'invalid',
  )
}

export function getInvalidQueueItems(
  queue: readonly PendingSyncAction[],
  ownerUserId: string | null,
  ownerUserRole: string | null,
): PendingSyncAction[] {
  return getQueueItemsForOwner(queue, ownerUserId, ownerUserRole).filter(
    action => action.status === 'invalid',
  )
}
