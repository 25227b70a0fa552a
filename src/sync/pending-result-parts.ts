import { isCoveredByLaterPart, mergeResultParts } from '../lib/training/competitions/result-parts'
import type { PendingSyncAction } from '../types/sync'
import { listPendingWritesOfRecord } from './related-writes'

/**
 * Adds the values of pending earlier parts to a competition result. A coach can enter the weight on one day
 * and the place on the next.
 */
export function withPendingResultParts<Result extends object>(
  queue: readonly PendingSyncAction[],
  result: Result,
  ownerUserId: string | null,
): Result {
  const pending = listPendingWritesOfRecord(queue, 'competition-result', result, ownerUserId)
  return mergeResultParts(
    pending.map(part => part.body),
    result,
  )
}

/**
 * Merges the earlier parts of a competition result into the newest one. Older app versions queued each part
 * as a write of its own.
 */
export function withEarlierResultParts(
  queue: readonly PendingSyncAction[],
  newest: PendingSyncAction,
): PendingSyncAction {
  if (newest.kind !== 'competition-result') return newest
  const body = withPendingResultParts(queue, newest.body, newest.ownerUserId)
  // Uses a new key, because the server could take the write for a repeat and ignore the added values.
  return isCoveredByLaterPart(body, newest.body)
    ? newest
    : { ...newest, body, idempotencyKey: `${newest.idempotencyKey}:whole` }
}
