/**
 * Returns the fields that are filled in. Athletes enter a competition result in parts, first the weight and a
 * day later the place, so an empty field must not delete an earlier value.
 */
export function getFilledFields(result: object): Record<string, unknown> {
  const isFilled = (value: unknown) => value !== null && value !== undefined && value !== ''
  return Object.fromEntries(Object.entries(result).filter(([, value]) => isFilled(value)))
}

/**
 * Merges the parts of a result. `earlier` is sorted oldest first. Values of later parts replace those
 * of earlier ones.
 */
export function mergeResultParts<Result extends object>(earlier: readonly object[], last: Result): Result {
  return Object.assign({}, last, ...[...earlier, last].map(getFilledFields))
}

/** True if `later` fills in every field that `part` fills in, even with other values. */
export function isCoveredByLaterPart(part: object, later: object): boolean {
  const filled = getFilledFields(later)
  return Object.keys(getFilledFields(part)).every(name => name in filled)
}
