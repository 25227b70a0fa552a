/**
 * Works something out of a record or a list once, for as long as that object lives. Nothing in the
 * snapshot is changed in place, so what was found in an object stays true.
 */
export function remember<Source extends object, Result>(
  workOut: (source: Source) => Result,
): (source: Source) => Result {
  const known = new WeakMap<Source, { result: Result }>()
  return source => {
    let entry = known.get(source)
    if (!entry) {
      entry = { result: workOut(source) }
      known.set(source, entry)
    }
    return entry.result
  }
}
