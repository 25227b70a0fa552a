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

/**
 * Returns the earliest time at which a failed health write of the owner may be sent again, or null if none
 * has failed.
 */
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

/** Returns the highest number of failed attempts among the owner's pending health writes. */
export function getMaxPendingHealthQueueAttempts(
  queue: readonly PendingSyncAction[],
  ownerUserId: string | null,
  ownerUserRole: string | null,
): number {
  const pending = getPendingHealthQueueItems(queue, ownerUserId, ownerUserRole)
  return Math.max(0, ...pending.map(({ attempts }) => attempts))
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
