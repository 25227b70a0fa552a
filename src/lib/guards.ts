/** Type guards for untrusted values: responses of the server, stored data, results of plugins. */

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** True unless the value is null or undefined. Older servers leave out fields that newer ones set to null. */
export function isDefined<Value>(value: Value): value is NonNullable<Value> {
  return value !== null && value !== undefined
}

export function isFiniteNumber(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value)
}

export function isOneOf<Value extends string>(values: readonly Value[], value: unknown): value is Value {
  return values.some(known => known === value)
}
