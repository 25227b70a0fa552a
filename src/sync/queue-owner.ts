import type { PendingSyncAction } from '../types/sync'

/** A queued write belongs to the user and the role that made it. */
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
