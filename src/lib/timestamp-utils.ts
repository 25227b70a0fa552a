type Timestamp = string | null | undefined

/** Returns the latest timestamp as it was written. Skips invalid ones. Of equal ones, returns the first. */
export function getLatestIsoTimestamp(values: readonly Timestamp[]): string | null {
  let latest: string | null = null
  let latestTime = Number.NEGATIVE_INFINITY
  for (const value of values) {
    const time = readTime(value)
    if (!value || time === null || time <= latestTime) continue
    latest = value
    latestTime = time
  }
  return latest
}

/** Returns the age of the timestamp in whole minutes, at least 0. Returns null for an invalid timestamp. */
export function getIsoTimestampAgeMinutes(value: Timestamp, now = Date.now()): number | null {
  const time = readTime(value)
  return time === null ? null : Math.max(0, Math.round((now - time) / 60_000))
}

/**
 * True if the timestamp is older than the threshold. False for a missing or invalid timestamp, which callers
 * check themselves.
 */
export function isIsoTimestampStale(value: Timestamp, thresholdMinutes: number, now = Date.now()): boolean {
  const age = getIsoTimestampAgeMinutes(value, now)
  return age !== null && age > thresholdMinutes
}

/**
 * Returns the timestamp in UTC with milliseconds, so that equal times have equal texts. Returns null for an
 * invalid one.
 */
export function normalizeIsoString(value: unknown): string | null {
  const time = typeof value === 'string' ? readTime(value) : null
  return time === null ? null : new Date(time).toISOString()
}

function readTime(value: Timestamp): number | null {
  const time = value ? Date.parse(value) : Number.NaN
  return Number.isNaN(time) ? null : time
}
