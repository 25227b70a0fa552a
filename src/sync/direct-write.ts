import type { MobileApiClient } from '../api/client'
import { MobileApiError } from '../api/request'
import { tryToStore } from '../storage/json-records'
import { loadQueue, removeFromQueue } from '../storage/local-store'
import type { PendingSyncAction } from '../types/sync'
import { findConflict } from './conflict-check'
import {
  deleteDeliveredInFlightWrites,
  deleteInFlightWrites,
  loadInFlightWrites,
  storeInFlightWrites,
} from './in-flight-writes'
import { enqueueActions } from './queue-changes'
import { getLockKey, getWriteGroupKey, isDeliveredBy, isOlderThan, isSupersededBy } from './related-writes'
import { ServerDayRecords } from './server-day-records'
import { sendRequest, sendWithOlderKeys } from './unanswered-writes'
import { runAfterQueuedWrite } from './write-locks'

/**
 * Sends a write without adding it to the queue. If the server accepts it, removes older writes from the queue
 * that it supersedes, because they would restore the old value.
 *
 * `send` may be called late, after a queued write of the same record, so it must check again that the user is
 * still signed in and still consents. `unsent` lists this write and the later writes of the same save: if the
 * app is closed during the request, the next start queues all of them.
 */
export async function sendDirectly<Result>(
  client: Pick<MobileApiClient, 'request'>,
  action: PendingSyncAction,
  send: () => Promise<Result>,
  unsent: readonly PendingSyncAction[] = [action],
): Promise<Result> {
  const superseded = loadQueue().filter(
    queued => isSupersededBy(queued, action) && !isOlderThan(action, queued),
  )
  // Stores the unsent writes, so that the next start queues them if the app is closed before the response
  // arrives. Skips writes without a base version, such as comments: the flush can't check whether they have
  // arrived, so the server would store them twice.
  if (action.known) storeInFlightWrites(unsent)
  try {
    return await runAfterQueuedWrite(getLockKey(action), async () => {
      const result = await sendWithOlderKeys(client, action, send)
      // Also removes the copy of this write that another tab may have queued: a tab that opens during the
      // request takes the write for an interrupted one.
      const delivered = loadQueue().filter(queued => isDeliveredBy(queued, action))
      removeFromQueue([...superseded, ...delivered].map(({ id }) => id))
      deleteDeliveredInFlightWrites(action)
      return result
    })
  } catch (error) {
    deleteInFlightWrites(({ id }) => unsent.some(write => write.id === id))
    throw error
  }
}

/**
 * Sends the queued coach entries about the plan day of `action`. Call this before a direct write of a new
 * coach entry, because the athlete sees the entry that arrives last as the newest. Throws if the server can't
 * be reached, so that the new entry is queued behind the older ones.
 */
export async function sendOlderCoachEntries(
  client: Pick<MobileApiClient, 'request'>,
  action: PendingSyncAction,
): Promise<void> {
  if (action.kind !== 'coach-diary') return
  const groupKey = getWriteGroupKey(action)
  const days = new ServerDayRecords(client)
  for (const entry of loadQueue()) {
    if (entry.status === 'invalid' || getWriteGroupKey(entry) !== groupKey) continue
    try {
      // Leaves the entry in the queue. The next flush sends it again with the same key and applies the
      // response. Skips an entry with a conflict, because the user decides about it.
      const problem = entry.known ? await findConflict(entry, entry.known, days, Date.now()) : null
      if (!problem) await sendRequest(client, entry)
      else if (problem.type === 'failed')
        throw new MobileApiError(problem.next?.lastError ?? '', problem.next?.lastStatusCode ?? null)
    } catch (error) {
      // Ignores an error response, which may concern only the older entry. Otherwise the new entry would have
      // to wait in the queue behind it.
      if (error instanceof MobileApiError && error.statusCode === null) throw error
    }
  }
}

/**
 * Queues the writes that were in flight when the app was closed, because it is not known if they have arrived.
 * Call this when the app starts.
 */
export function queueInterruptedWrites(): void {
  for (const writes of loadInFlightWrites()) tryToStore(() => enqueueActions(writes))
}
