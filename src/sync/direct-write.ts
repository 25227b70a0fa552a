import { loadQueue, removeFromQueue } from '../storage/local-store'
import type { PendingSyncAction } from '../types/sync'
import { getReplacedRecord, isWaitingToReplace } from './queue-actions'
import { takeDirectTurn } from './record-turns'

/**
 * Sends a write past the queue. Once the server has accepted it, the owner's older writes of the same record
 * leave the stored queue: sent later, they would put the old value back.
 *
 * `send` waits while a queued write of the record is on its way, so it asks first whether the user who saved
 * is still there and still consents.
 */
export async function writeDirectly<Answer>(
  action: PendingSyncAction,
  send: () => Promise<Answer>,
): Promise<Answer> {
  const record = getReplacedRecord(action)
  if (record === null) return send()
  const olderIds = new Set(
    loadQueue()
      .filter(queued => isWaitingToReplace(record, queued))
      .map(({ id }) => id),
  )
  return takeDirectTurn(record, async () => {
    const answer = await send()
    // One that was refused meanwhile stays for its owner to see.
    const superseded = loadQueue().filter(({ id, status }) => status !== 'invalid' && olderIds.has(id))
    removeFromQueue(superseded.map(({ id }) => id))
    return answer
  })
}
