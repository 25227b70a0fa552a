import { listKeys, readJson, tryToStore, writeJson } from '../storage/json-records'
import { loadQueue, removeFromQueue } from '../storage/local-store'
import { readQueuedAction } from '../storage/queued-action'
import type { PendingSyncAction } from '../types/sync'
import { enqueueActions } from './queue-changes'
import { takeDirectTurn } from './record-turns'
import { getTurn, isOutdone } from './related-writes'

const UNDER_WAY = 'kaldrin.mobile.underWay.'

/**
 * Sends a write past the queue. Once the server has accepted it, the owner's older writes that it makes pointless
 * leave the stored queue: sent later, they would put the old value back.
 *
 * `send` waits while a queued write of the record is on its way, so it asks first whether the user who saved
 * is still there and still consents. `unsent` is all that is still to go with it.
 */
export async function writeDirectly<Answer>(
  action: PendingSyncAction,
  send: () => Promise<Answer>,
  unsent: readonly PendingSyncAction[] = [action],
): Promise<Answer> {
  const older = loadQueue().filter(queued => isOutdone(queued, action))
  const key = UNDER_WAY + action.id
  // The server is asked about these before they go again. A comment stays in its form, and would be sent twice.
  if (action.known) tryToStore(() => writeJson(key, unsent))
  try {
    return await takeDirectTurn(getTurn(action), async () => {
      const answer = await send()
      removeFromQueue(older.map(({ id }) => id))
      return answer
    })
  } finally {
    localStorage.removeItem(key)
  }
}

/** For the start of a page: what was on its way as the last one went may not have arrived, and counts as sent. */
export function queueInterruptedWrites(): void {
  for (const key of listKeys(UNDER_WAY)) {
    const stored = readJson(key, null)
    const writes = Array.isArray(stored) ? stored.flatMap(write => readQueuedAction(write) ?? []) : []
    if (tryToStore(() => enqueueActions(writes))) localStorage.removeItem(key)
  }
}
