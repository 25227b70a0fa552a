import type { MobileSession } from '../types/session'
import type { PendingSyncAction } from '../types/sync'
import { getPendingQueueItems } from './queue-owner'

interface HasQueue {
  queue: readonly PendingSyncAction[]
  session: Pick<MobileSession, 'user'>
}

/** The user's own check-in of a day that the server has yet to accept, as it was corrected last. */
export function findWaitingReadiness({ queue, session }: HasQueue, day: string): PendingSyncAction | null {
  const { id = null, role = null } = session.user ?? {}
  const waiting = getPendingQueueItems(queue, id, role).filter(
    ({ body, kind }) => kind === 'readiness' && body['entryDate'] === day,
  )
  return waiting.at(-1) ?? null
}
