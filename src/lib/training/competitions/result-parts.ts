/**
 * Returns the fields that are filled in. Athletes enter a competition result in parts: the weight on the
 * evening before, the place a day later. An empty field doesn't delete the value of an earlier part.
 */
export function getFilledFields(result: object): Record<string, unknown> {
  const isSaid = (value: unknown) => value !== null && value !== undefined && value !== ''
  return Object.fromEntries(Object.entries(result).filter(([, value]) => isSaid(value)))
}

/** Merges the parts of a result. Later parts replace the values of earlier ones, which come oldest first. */
export function mergeResultParts<Result extends object>(earlier: readonly object[], last: Result): Result {
  return Object.assign({}, last, ...[...earlier, last].map(getFilledFields))
}

/** True if `later` fills in every field that `part` fills in, even with other values. */
export function isCoveredByLaterPart(part: object, later: object): boolean {
  const said = getFilledFields(later)
  return Object.keys(getFilledFields(part)).every(name => name in said)
}
