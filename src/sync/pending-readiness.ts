import type { MobileSession } from '../types/session'
import type { PendingSyncAction } from '../types/sync'
import { getPendingQueueItems } from './queue-owner'

interface HasQueue {
  queue: readonly PendingSyncAction[]
  session: Pick<MobileSession, 'user'>
}

/** Returns the newest pending readiness entry of the signed-in user for this day. */
export function findPendingReadiness({ queue, session }: HasQueue, day: string): PendingSyncAction | null {
  const { id = null, role = null } = session.user ?? {}
  const pending = getPendingQueueItems(queue, id, role).filter(
    ({ body, kind }) => kind === 'readiness' && body['entryDate'] === day,
  )
  return pending.at(-1) ?? null
}
