import { type KeyValueStore, readJson, tryToStore } from './json-records'

/** The readings of a linked watch; it holds their files itself until the server has them. */
export const DIRECT_WATCH_RAW_CACHE_KEY = 'kaldrin.mobile.directWatchRawCache'

/** Makes room on a full phone: the content of the files goes, and which of them the watch may forget stays known. */
export function dropDirectWatchRawFiles(storage: KeyValueStore = localStorage): void {
  const withoutContent = (name: string, value: unknown) => (name === 'rawHex' ? null : value)
  tryToStore(() => {
    const entries = readJson(DIRECT_WATCH_RAW_CACHE_KEY, null, storage)
    if (entries) storage.setItem(DIRECT_WATCH_RAW_CACHE_KEY, JSON.stringify(entries, withoutContent))
  })
}
