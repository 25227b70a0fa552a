/**
 * The result of a start is entered in parts: the weight on the evening before, the place a day later. An empty field
 * says nothing of what was said before.
 */
export function readSaidFields(result: object): Record<string, unknown> {
  const isSaid = (value: unknown) => value !== null && value !== undefined && value !== ''
  return Object.fromEntries(Object.entries(result).filter(([, value]) => isSaid(value)))
}

/** The last part with what the earlier ones say, oldest first; a value that was said anew replaces the old one. */
export function joinParts<Result extends object>(earlier: readonly object[], last: Result): Result {
  return Object.assign({}, last, ...[...earlier, last].map(readSaidFields))
}

/** Whether a later part says all that this one does, though perhaps with other values. */
export function isSaidAgain(part: object, later: object): boolean {
  const said = readSaidFields(later)
  return Object.keys(readSaidFields(part)).every(name => name in said)
}
