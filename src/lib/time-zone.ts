/**
 * The time zone of the device can change while the app is open. Formatters keep the time zone in which they
 * were created, so everything that contains one must be created again after a change.
 */
let zone = readZone()
let changeCount = 0

function readZone(): string {
  return new Intl.DateTimeFormat().resolvedOptions().timeZone
}

/** Updates the current time zone. Returns true if it has changed since the last call. */
export function updateTimeZone(): boolean {
  const current = readZone()
  if (current === zone) return false
  zone = current
  changeCount += 1
  return true
}

/**
 * Returns a function that creates a value when it is first called, and again after each change of the time
 * zone.
 */
export function cachePerTimeZone<Value>(create: () => Value): () => Value {
  let cached: { value: Value; changeCount: number } | null = null
  return () => {
    if (cached?.changeCount !== changeCount) cached = { value: create(), changeCount }
    return cached.value
  }
}
