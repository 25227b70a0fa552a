export const DIRECT_WATCH_RAW_CACHE_KEY = 'kaldrin.mobile.directWatchRawCache'

/** Its entries tell the watch which of its files the server has. */
export function clearDirectWatchRawCacheEntries(): void {
  localStorage.removeItem(DIRECT_WATCH_RAW_CACHE_KEY)
}
