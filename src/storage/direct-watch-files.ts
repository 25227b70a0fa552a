import { type KeyValueStore, readJson, tryToStore } from './json-records'

/**
 * The cache of files that were read from the linked watch. The watch also keeps them until the server has
 * stored their data.
 */
export const DIRECT_WATCH_RAW_CACHE_KEY = 'kaldrin.mobile.directWatchRawCache'

/**
 * Frees storage by deleting the contents of the cached files. The rest of each record stays, because it says
 * which files the watch may delete.
 */
export function deleteDirectWatchFileContents(storage: KeyValueStore = localStorage): void {
  const withoutContent = (name: string, value: unknown) => (name === 'rawHex' ? null : value)
  tryToStore(() => {
    const entries = readJson(DIRECT_WATCH_RAW_CACHE_KEY, null, storage)
    if (entries) storage.setItem(DIRECT_WATCH_RAW_CACHE_KEY, JSON.stringify(entries, withoutContent))
  })
}
