import type { PendingSyncAction } from '../../types/sync'

/** The reports of these blocks that wait on the phone, refused ones included, in the order of the queue. */
export function getQueuedReports(
  queue: readonly PendingSyncAction[],
  ownerUserId: string | null | undefined,
  assignedPlanId: string,
  blockIds: readonly string[],
): PendingSyncAction[] {
  return queue.filter(
    ({ body, kind, ownerUserId: owner }) =>
      kind === 'execution' &&
      owner === ownerUserId &&
      body['assignedPlanId'] === assignedPlanId &&
      blockIds.some(id => id === body['assignedBlockId']),
  )
}
