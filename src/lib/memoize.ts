import { cachePerTimeZone } from './time-zone'

/**
 * Returns a function that caches its result for each object. The result stays valid because records in the
 * state are never changed in place. The cache is cleared when the time zone changes.
 */
export function memoize<Source extends object, Result>(
  compute: (source: Source) => Result,
): (source: Source) => Result {
  const getCache = cachePerTimeZone(() => new WeakMap<Source, { result: Result }>())
  return source => {
    const cache = getCache()
    let entry = cache.get(source)
    if (!entry) {
      entry = { result: compute(source) }
      cache.set(source, entry)
    }
    return entry.result
  }
}

/**
 * Like `memoize`, for results that also depend on other values. `key` must contain all of these values. Each
 * object keeps its newest results, up to `limit`.
 */
export function memoizeVariants<Source extends object, Result>(
  limit: number,
): (source: Source, key: string, compute: () => Result) => Result {
  const getCache = cachePerTimeZone(() => new WeakMap<Source, Map<string, { result: Result }>>())
  return (source, key, compute) => {
    const cache = getCache()
    const variants = cache.get(source) ?? new Map<string, { result: Result }>()
    cache.set(source, variants)
    const cached = variants.get(key)
    if (cached) return cached.result

    const result = compute()
    const [oldest] = variants.keys()
    if (oldest !== undefined && variants.size >= limit) variants.delete(oldest)
    variants.set(key, { result })
    return result
  }
}
