export type KeyValueStore = Pick<Storage, 'getItem' | 'setItem' | 'removeItem' | 'key' | 'length'>

/** The fallback stands in for a missing, empty or damaged record; any other shape is the caller's to check. */
export function readJson(key: string, fallback: unknown, storage: KeyValueStore = localStorage): unknown {
  const text = storage.getItem(key)
  if (!text) return fallback
  try {
    return JSON.parse(text)
  } catch {
    return fallback
  }
}

/** Throws when the storage is full or refuses the write. */
export function writeJson(key: string, value: unknown, storage: KeyValueStore = localStorage): void {
  storage.setItem(key, JSON.stringify(value))
}

export function listKeys(prefix: string, storage: KeyValueStore = localStorage): string[] {
  const keys = Array.from({ length: storage.length }, (_, index) => storage.key(index) ?? '')
  return keys.filter(key => key.startsWith(prefix))
}

/** For what may get lost with the next start: a full phone must not stop the work around it. */
export function tryToStore(store: () => void): boolean {
  try {
    store()
    return true
  } catch {
    return false
  }
}
