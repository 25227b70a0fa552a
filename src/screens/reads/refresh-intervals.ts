/** How often the live refresh looks for something new. */
export const LIVE_DATA_REFRESH_TICK_MS = 5_000

/** What was read within this time is fresh enough for a broad read that nobody has asked for. */
export const FULL_DATA_REFRESH_INTERVAL_MS = 60_000

/** A moment that lies ahead is not recent: somebody has set the phone's clock back since. */
export function isWithinLast(interval: number, moment: number): boolean {
  const age = Date.now() - moment
  return age >= 0 && age < interval
}
