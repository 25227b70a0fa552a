import { isRecord } from '../lib/guards'
import type { MobileDataSnapshot } from '../types/snapshot'
import { DIRECT_WATCH_RAW_CACHE_KEY } from './direct-watch-files'
import { type KeyValueStore, listKeys } from './json-records'
import { NUTRITION_RECIPE_CATALOG_CACHE_KEY_PREFIX } from './nutrition/store-records'
import { dropQueuedPoints, isHeldByWatch, QUEUE_KEY } from './queued-action'
import { createEmptySnapshot } from './snapshot'
import { SNAPSHOT_KEY } from './stored-snapshot'
import { SNAPSHOT_THINNERS } from './thin-snapshot'

/**
 * What the phone keeps although it could be read again, in the order in which it gives way to what somebody has
 * typed: recipe catalogs, what the watch or the health store still holds, old reviews, what watches have recorded, and
 * last the whole copy of the data: without its plans an athlete could not even open the session that a draft is about.
 */
const GIVES_WAY: readonly ((storage: KeyValueStore) => void)[] = [
  storage => {
    const catalogs = listKeys(NUTRITION_RECIPE_CATALOG_CACHE_KEY_PREFIX, storage)
    for (const key of catalogs) storage.removeItem(key)
  },
  storage => storage.removeItem(DIRECT_WATCH_RAW_CACHE_KEY),
  dropQueuedPoints,
  storage => {
    const queue: unknown = JSON.parse(storage.getItem(QUEUE_KEY) ?? 'null')
    if (!Array.isArray(queue)) return
    storage.setItem(QUEUE_KEY, JSON.stringify(queue.filter(action => !isHeldByWatch(action))))
  },
  storage => thinCopy(storage, copy => ({ ...copy, coachAiReviews: [] })),
  ...SNAPSHOT_THINNERS.map(thin => (storage: KeyValueStore) => thinCopy(storage, thin)),
  storage => storage.removeItem(SNAPSHOT_KEY),
]

/**
 * For what nobody could type a second time: a queued write, a draft. On a full phone the rest makes room for it.
 * True only when the text is stored afterwards.
 */
export function storeFirst(key: string, text: string, storage: KeyValueStore = localStorage): boolean {
  if (isStored(key, text, storage)) return true
  const copy = readText(SNAPSHOT_KEY, storage)
  for (const giveWay of GIVES_WAY) {
    try {
      giveWay(storage)
    } catch {
      // What cannot give way leaves it to the next.
    }
    if (isStored(key, text, storage)) return true
  }
  // A phone that takes nothing at all: the copy has given way in vain.
  if (copy !== null) isStored(SNAPSHOT_KEY, copy, storage)
  return false
}

function thinCopy(storage: KeyValueStore, thin: (copy: MobileDataSnapshot) => MobileDataSnapshot): void {
  const copy: unknown = JSON.parse(storage.getItem(SNAPSHOT_KEY) ?? 'null')
  if (!isRecord(copy)) return
  storage.setItem(SNAPSHOT_KEY, JSON.stringify(thin({ ...createEmptySnapshot(), ...copy })))
}

/** Some storages drop a write without a word. */
export function isStored(key: string, text: string, storage: KeyValueStore = localStorage): boolean {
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
