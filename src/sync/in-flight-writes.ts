import { listKeys, readJson, tryToStore, writeJson } from '../storage/json-records'
import { readQueuedAction } from '../storage/queued-action'
import type { PendingSyncAction } from '../types/sync'
import { isDeliveredBy } from './related-writes'

const KEY_PREFIX = 'kaldrin.mobile.underWay.'

/**
 * Stores copies of direct writes while they are in flight, so that they are not lost if the app is closed.
 * The writes of one save are stored together, under the id of the last one. Does nothing if the storage is
 * full.
 */
export function storeInFlightWrites(writes: readonly PendingSyncAction[]): void {
  tryToStore(() => writeJson(KEY_PREFIX + writes.at(-1)?.id, writes))
}

/** Returns the stored writes of all tabs, one list for each save. */
export function loadInFlightWrites(): PendingSyncAction[][] {
  return listKeys(KEY_PREFIX).map(loadWrites)
}

/** Deletes the stored writes for which `isFinished` returns true, also those of other tabs. */
export function deleteInFlightWrites(isFinished: (write: PendingSyncAction) => boolean): void {
  for (const key of listKeys(KEY_PREFIX)) {
    const writes = loadWrites(key)
    const remaining = writes.filter(write => !isFinished(write))
    if (remaining.length === 0) localStorage.removeItem(key)
    else if (remaining.length < writes.length) tryToStore(() => writeJson(key, remaining))
  }
}

/**
 * Deletes the stored copies of a write that the server has accepted, and of older writes that it supersedes.
 */
export function deleteDeliveredInFlightWrites(accepted: PendingSyncAction): void {
  deleteInFlightWrites(write => isDeliveredBy(write, accepted))
}

function loadWrites(key: string): PendingSyncAction[] {
  const stored = readJson(key, null)
  return Array.isArray(stored) ? stored.flatMap(write => readQueuedAction(write) ?? []) : []
}
