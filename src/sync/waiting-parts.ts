import { isSaidAgain, joinParts } from '../lib/training/starts/result-parts'
import type { PendingSyncAction } from '../types/sync'
import { listWaitingWrites } from './related-writes'

/** What a coach has entered of the result of a start, with the parts of it that still wait. */
export function withWaitingParts<Result extends object>(
  queue: readonly PendingSyncAction[],
  result: Result,
  ownerUserId: string | null,
): Result {
  const waiting = listWaitingWrites(queue, 'competition-result', result, ownerUserId)
  return joinParts(
    waiting.map(part => part.body),
    result,
  )
}

/** An older version of the application has kept the parts of one result apart: the newest goes with the others. */
export function joinQueuedParts(
  queue: readonly PendingSyncAction[],
  newest: PendingSyncAction,
): PendingSyncAction {
  if (newest.kind !== 'competition-result') return newest
  const body = withWaitingParts(queue, newest.body, newest.ownerUserId)
  // The server may know the former key, and would answer it without reading what is new.
  return isSaidAgain(body, newest.body)
    ? newest
    : { ...newest, body, idempotencyKey: `${newest.idempotencyKey}:whole` }
}
