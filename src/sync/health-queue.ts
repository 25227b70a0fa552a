import { isHealthDataSyncAction } from '../privacy/health-data-consent'
import type { PendingSyncAction } from '../types/sync'
import { getPendingQueueItems } from './queue-owner'

export function getPendingHealthQueueCount(
  queue: readonly PendingSyncAction[],
  ownerUserId: string | null,
  ownerUserRole: string | null,
): number {
  return getPendingHealthQueueItems(queue, ownerUserId, ownerUserRole).length
}

/** When the first of the owner's waiting health writes may be sent; null when none of them has to wait. */
export function getEarliestPendingHealthQueueAttempt(
  queue: readonly PendingSyncAction[],
  ownerUserId: string | null,
  ownerUserRole: string | null,
): string | null {
  const attempts = getPendingHealthQueueItems(queue, ownerUserId, ownerUserRole)
    .map(({ nextAttemptAt }) => Date.parse(nextAttemptAt ?? ''))
    .filter(time => !Number.isNaN(time))
  return attempts.length > 0 ? new Date(Math.min(...attempts)).toISOString() : null
}

/** How often the server has been tried in vain for the unluckiest of the owner's waiting health writes. */
export function getMaxPendingHealthQueueAttempts(
  queue: readonly PendingSyncAction[],
  ownerUserId: string | null,
  ownerUserRole: string | null,
): number {
  const waiting = getPendingHealthQueueItems(queue, ownerUserId, ownerUserRole)
  return Math.max(0, ...waiting.map(({ attempts }) => attempts))
}

function getPendingHealthQueueItems(
  queue: readonly PendingSyncAction[],
  ownerUserId: string | null,
  ownerUserRole: string | null,
): PendingSyncAction[] {
  return getPendingQueueItems(queue, ownerUserId, ownerUserRole).filter(({ kind }) =>
    isHealthDataSyncAction(kind),
  )
}
