import type { PendingSyncAction } from '../../types/sync'

/**
 * The reports of these blocks that wait on the phone, in the order of the queue. A refused one is among them until its
 * athlete has made a newer one.
 */
export function getQueuedReports(
  queue: readonly PendingSyncAction[],
  ownerUserId: string | null | undefined,
  assignedPlanId: string,
  blockIds: readonly string[],
): PendingSyncAction[] {
  const reports = queue.filter(
    ({ body, kind, ownerUserId: owner }) =>
      kind === 'execution' &&
      owner === ownerUserId &&
      body['assignedPlanId'] === assignedPlanId &&
      blockIds.some(id => id === body['assignedBlockId']),
  )
  const newest = new Map(reports.map(report => [report.body['assignedBlockId'], report]))
  return reports.filter(report => newest.get(report.body['assignedBlockId']) === report)
}
