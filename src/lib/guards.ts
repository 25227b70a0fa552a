/** Tests for values that come from outside: answers, stored texts, plug-ins. */

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** Records of older servers may lack a value where newer ones say null. */
export function isGiven<Value>(value: Value): value is NonNullable<Value> {
  return value !== null && value !== undefined
}

export function isFiniteNumber(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value)
}

export function isOneOf<Value extends string>(values: readonly Value[], value: unknown): value is Value {
  return values.some(known => known === value)
}
