export const clearDirectWatchRawCacheEntries = (): void => {}
