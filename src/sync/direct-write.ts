import { loadQueue, removeFromQueue } from '../storage/local-store'
import type { PendingSyncAction } from '../types/sync'
import { takeDirectTurn } from './record-turns'
import { getTurn, isOutdone } from './related-writes'

/**
 * Sends a write past the queue. Once the server has accepted it, the owner's older writes that it makes pointless
 * leave the stored queue: sent later, they would put the old value back.
 *
 * `send` waits while a queued write of the record is on its way, so it asks first whether the user who saved
 * is still there and still consents.
 */
export async function writeDirectly<Answer>(
  action: PendingSyncAction,
  send: () => Promise<Answer>,
): Promise<Answer> {
  const older = loadQueue().filter(queued => isOutdone(queued, action))
  return takeDirectTurn(getTurn(action), async () => {
    const answer = await send()
    removeFromQueue(older.map(({ id }) => id))
    return answer
  })
}
