type Timestamp = string | null | undefined

/** The latest timestamp as it was given; the first one wins a tie, unreadable ones are skipped. */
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

/** Whole minutes since the timestamp, never below 0; null when it cannot be read. */
export function getIsoTimestampAgeMinutes(value: Timestamp, now = Date.now()): number | null {
  const time = readTime(value)
  return time === null ? null : Math.max(0, Math.round((now - time) / 60_000))
}

/** A missing or unreadable timestamp is not stale: callers test for it themselves. */
export function isIsoTimestampStale(value: Timestamp, thresholdMinutes: number, now = Date.now()): boolean {
  const age = getIsoTimestampAgeMinutes(value, now)
  return age !== null && age > thresholdMinutes
}

/** A moment in its one form, UTC with milliseconds, so that equal ones give equal texts; null when it cannot be read. */
export function normalizeIsoString(value: unknown): string | null {
  const time = typeof value === 'string' ? readTime(value) : null
  return time === null ? null : new Date(time).toISOString()
}

function readTime(value: Timestamp): number | null {
  const time = value ? Date.parse(value) : Number.NaN
  return Number.isNaN(time) ? null : time
}
