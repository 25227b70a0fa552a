export type KeyValueStore = Pick<Storage, 'getItem' | 'setItem' | 'removeItem' | 'key' | 'length'>

/**
 * Returns a parsed record from local storage. Returns the fallback if the record is missing, empty or
 * damaged. The caller must check the type of the result.
 */
export function readJson(key: string, fallback: unknown, storage: KeyValueStore = localStorage): unknown {
  const text = storage.getItem(key)
  if (!text) return fallback
  try {
    return JSON.parse(text)
  } catch {
    return fallback
  }
}

/** Stores a value as JSON. Throws if the storage is full or refuses the write. */
export function writeJson(key: string, value: unknown, storage: KeyValueStore = localStorage): void {
  storage.setItem(key, JSON.stringify(value))
}

export function listKeys(prefix: string, storage: KeyValueStore = localStorage): string[] {
  const keys = Array.from({ length: storage.length }, (_, index) => storage.key(index) ?? '')
  return keys.filter(key => key.startsWith(prefix))
}

/**
 * Runs a write to local storage. Returns false if it fails. Use this for data that may be lost: a full
 * storage must not stop the operation.
 */
export function tryToStore(store: () => void): boolean {
  try {
    store()
    return true
  } catch {
    return false
  }
}
