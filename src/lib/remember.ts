import { oncePerZone } from './time-zone'

/**
 * Works something out of a record or a list once, for as long as that object lives. Nothing in the
 * snapshot is changed in place, so what was found in an object stays true: until its times are read in another zone.
 */
export function remember<Source extends object, Result>(
  workOut: (source: Source) => Result,
): (source: Source) => Result {
  const getKnown = oncePerZone(() => new WeakMap<Source, { result: Result }>())
  return source => {
    const known = getKnown()
    let entry = known.get(source)
    if (!entry) {
      entry = { result: workOut(source) }
      known.set(source, entry)
    }
    return entry.result
  }
}

/**
 * The same where the result also depends on something that `key` describes in full. Each object keeps its last few
 * variants: the one that came first leaves first.
 */
export function rememberVariants<Source extends object, Result>(
  limit: number,
): (source: Source, key: string, workOut: () => Result) => Result {
  const getKnown = oncePerZone(() => new WeakMap<Source, Map<string, { result: Result }>>())
  return (source, key, workOut) => {
    const known = getKnown()
    const variants = known.get(source) ?? new Map<string, { result: Result }>()
    known.set(source, variants)
    const held = variants.get(key)
    if (held) return held.result

    const result = workOut()
    const [oldest] = variants.keys()
    if (oldest !== undefined && variants.size >= limit) variants.delete(oldest)
    variants.set(key, { result })
    return result
  }
}
