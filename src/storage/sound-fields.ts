import { isRecord } from '../lib/guards'

/** Checks for records that came from outside, put together from one for each field. */
export type Check = (value: unknown) => boolean

/** Each answer goes through a whole season of records: those that have passed are never changed in place. */
const passed = new WeakMap<Check, WeakSet<object>>()

export function keepSound<Item extends object>(items: readonly Item[], isSound: Check): Item[] {
  if (!Array.isArray(items)) return []
  const known = passed.get(isSound) ?? new WeakSet()
  passed.set(isSound, known)
  return items.filter(item => {
    if (known.has(item)) return true
    if (!isSound(item)) return false
    known.add(item)
    return true
  })
}

/** A record whose named fields pass their checks. */
export function hasFields<Fields extends object>(checks: { [Name in keyof Fields]?: Check }): Check {
  const fields = Object.entries<Check | undefined>(checks)
  return value => isRecord(value) && fields.every(([name, check]) => check?.(value[name]))
}

export function isListOf(isItem: Check): Check {
  return value => Array.isArray(value) && value.every(isItem)
}

export function isMissingOr(check: Check): Check {
  return value => value === undefined || value === null || check(value)
}

export function isText(value: unknown): value is string {
  return typeof value === 'string'
}

export function areBooleans(...values: unknown[]): boolean {
  return values.every(value => typeof value === 'boolean')
}
