import { isRecord } from '../lib/guards'

/**
 * Checks a value from the server or from local storage. Validators of records are built from those of their
 * fields.
 */
export type Validator = (value: unknown) => boolean

/**
 * The records that have passed each validator, so that they are not checked again after every response. This
 * is safe, because records are never modified in place.
 */
const knownValidRecords = new WeakMap<Validator, WeakSet<object>>()

export function filterValid<Item extends object>(items: readonly Item[], isValid: Validator): Item[] {
  if (!Array.isArray(items)) return []
  const known = knownValidRecords.get(isValid) ?? new WeakSet()
  knownValidRecords.set(isValid, known)
  return items.filter(item => {
    if (known.has(item)) return true
    if (!isValid(item)) return false
    known.add(item)
    return true
  })
}

/** Returns a validator for records. Fields that are not listed may have any value. */
export function hasFields<Fields extends object>(checks: { [Name in keyof Fields]?: Validator }): Validator {
  const fields = Object.entries<Validator | undefined>(checks)
  return value => isRecord(value) && fields.every(([name, check]) => check?.(value[name]))
}

export function isListOf(isItem: Validator): Validator {
  return value => Array.isArray(value) && value.every(isItem)
}

export function isMissingOr(check: Validator): Validator {
  return value => value === undefined || value === null || check(value)
}

export function isText(value: unknown): value is string {
  return typeof value === 'string'
}

export function areBooleans(...values: unknown[]): boolean {
  return values.every(value => typeof value === 'boolean')
}
