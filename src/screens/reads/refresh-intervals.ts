/** How often the live refresh looks for something new. */
export const LIVE_DATA_REFRESH_TICK_MS = 5_000

/** For how long fetched data counts as new. Automatic refreshes don't fetch it again within this time. */
export const FULL_DATA_REFRESH_INTERVAL_MS = 60_000

/**
 * True if the time is less than `interval` milliseconds ago. False for a time in the future, which occurs
 * after the user has set the clock back.
 */
export function isWithinLast(interval: number, moment: number): boolean {
  const age = Date.now() - moment
  return age >= 0 && age < interval
}
