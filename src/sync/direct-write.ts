import { tryToStore } from '../storage/json-records'
import { loadQueue, removeFromQueue } from '../storage/local-store'
import type { PendingSyncAction } from '../types/sync'
import { enqueueActions } from './queue-changes'
import { takeDirectTurn } from './record-turns'
import { getTurn, isOutdone, isOvertaken, isSettledBy } from './related-writes'
import { forgetAccepted, forgetUnderWay, noteUnderWay, readUnderWay } from './under-way'

/**
 * Sends a write past the queue. Once the server has accepted it, the owner's older writes that it makes pointless
 * leave the stored queue: sent later, they would put the old value back. Another tab may have queued a newer one.
 *
 * `send` waits while a queued write of the record is on its way, so it asks first whether the user who saved
 * is still there and still consents. `unsent` is all that is still to go with it.
 */
export async function writeDirectly<Answer>(
  action: PendingSyncAction,
  send: () => Promise<Answer>,
  unsent: readonly PendingSyncAction[] = [action],
): Promise<Answer> {
  const older = loadQueue().filter(queued => isOutdone(queued, action) && !isOvertaken(action, queued))
  // The server is asked about these before they go again. A comment stays in its form, and would be sent twice.
  if (action.known) noteUnderWay(unsent)
  try {
    return await takeDirectTurn(getTurn(action), async () => {
      const answer = await send()
      // A page that has started meanwhile may have queued the same, and what was on its way before.
      const settled = loadQueue().filter(queued => isSettledBy(queued, action))
      removeFromQueue([...older, ...settled].map(({ id }) => id))
      forgetAccepted(action)
      return answer
    })
  } catch (error) {
    forgetUnderWay(({ id }) => unsent.some(write => write.id === id))
    throw error
  }
}

/** For the start of a page: what was on its way as the last one went may not have arrived, and counts as sent. */
export function queueInterruptedWrites(): void {
  for (const writes of readUnderWay()) tryToStore(() => enqueueActions(writes))
}
