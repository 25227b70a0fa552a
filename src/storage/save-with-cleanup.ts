import { isRecord } from '../lib/guards'
import type { MobileDataSnapshot } from '../types/snapshot'
import { DIRECT_WATCH_RAW_CACHE_KEY } from './direct-watch-files'
import { type KeyValueStore, listKeys } from './json-records'
import { NUTRITION_RECIPE_CATALOG_CACHE_KEY_PREFIX } from './nutrition/recipe-cache'
import { deleteQueuedSamples, isFromLinkedWatch, QUEUE_KEY } from './queued-action'
import { SNAPSHOT_REDUCTIONS } from './reduce-snapshot'
import { createEmptySnapshot } from './snapshot'
import { SNAPSHOT_KEY } from './stored-snapshot'

/**
 * The steps that free storage for user input, in this order. Each one deletes data that can be loaded again.
 * The snapshot comes last: without its plans, an athlete could not open the training session to which a draft
 * belongs.
 */
const EVICTION_STEPS: readonly ((storage: KeyValueStore) => void)[] = [
  storage => {
    const catalogs = listKeys(NUTRITION_RECIPE_CATALOG_CACHE_KEY_PREFIX, storage)
    for (const key of catalogs) storage.removeItem(key)
  },
  storage => storage.removeItem(DIRECT_WATCH_RAW_CACHE_KEY),
  deleteQueuedSamples,
  storage => {
    const queue: unknown = JSON.parse(storage.getItem(QUEUE_KEY) ?? 'null')
    if (!Array.isArray(queue)) return
    storage.setItem(QUEUE_KEY, JSON.stringify(queue.filter(action => !isFromLinkedWatch(action))))
  },
  storage => reduceStoredSnapshot(storage, copy => ({ ...copy, coachAiReviews: [] })),
  ...SNAPSHOT_REDUCTIONS.map(reduce => (storage: KeyValueStore) => reduceStoredSnapshot(storage, reduce)),
  storage => storage.removeItem(SNAPSHOT_KEY),
]

/**
 * Saves a text that the user can't enter again, such as a draft or a queued write. If the storage is full,
 * deletes data that can be loaded again. Returns false if the text could not be saved.
 */
export function saveWithPriority(key: string, text: string, storage: KeyValueStore = localStorage): boolean {
  if (trySave(key, text, storage)) return true
  const copy = readText(SNAPSHOT_KEY, storage)
  for (const freeStorage of EVICTION_STEPS) {
    try {
      freeStorage(storage)
    } catch {
      // Continues with the next step.
    }
    if (trySave(key, text, storage)) return true
  }
  // Deleting data has not helped, so tries to restore the snapshot.
  if (copy !== null) trySave(SNAPSHOT_KEY, copy, storage)
  return false
}

function reduceStoredSnapshot(
  storage: KeyValueStore,
  reduce: (copy: MobileDataSnapshot) => MobileDataSnapshot,
): void {
  const copy: unknown = JSON.parse(storage.getItem(SNAPSHOT_KEY) ?? 'null')
  if (!isRecord(copy)) return
  storage.setItem(SNAPSHOT_KEY, JSON.stringify(reduce({ ...createEmptySnapshot(), ...copy })))
}

/**
 * Saves a text. Returns false if it is not stored afterwards: some storages ignore a write without an error.
 */
export function trySave(key: string, text: string, storage: KeyValueStore = localStorage): boolean {
  try {
    storage.setItem(key, text)
  } catch {
    return false
  }
  return readText(key, storage) === text
}

function readText(key: string, storage: KeyValueStore): string | null {
  try {
    return storage.getItem(key)
  } catch {
    return null
  }
}
