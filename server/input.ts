import type { Context } from 'hono'
import { addDays, normalizeDateValue } from '../src/lib/dates'
import { isOneOf, isRecord } from '../src/lib/guards'
import { isReportedIsoTimestamp } from '../src/lib/reported-time'
import { Refusal } from './http-error'

const MAX_TEXT_LENGTH = 20_000
/** Large enough for a workout of 12 hours with a sample for every second. */
const MAX_LIST_LENGTH = 50_000
const MAX_RECORD_DEPTH = 50

/** Returns the JSON body of the request. Throws a 400 if it isn't a JSON object. */
export async function readInput(c: Context): Promise<Input> {
  const body: unknown = await c.req.json().catch(() => null)
  if (!isRecord(body)) throw new Refusal(400, 'A JSON object is required')
  return new Input(body)
}

/**
 * Returns the calendar day in the query parameter `name`, or undefined without one. Throws a 400 if it isn't
 * a valid date.
 */
export function readDayQuery(c: Context, name = 'entryDate'): string | undefined {
  const day = c.req.query(name)
  if (day && !normalizeDateValue(day)) throw new Refusal(400, `${name} must be a calendar day`)
  return day || undefined
}

/** Returns the day in the query parameter `entryDate`. Without one, returns the range of the latest days. */
export function readDayRangeQuery(
  c: Context,
  today: string,
  latestDays: number,
): { day: string } | { since: string } {
  const day = readDayQuery(c)
  return day ? { day } : { since: addDays(today, -latestDays) }
}

/**
 * Validates the fields of an object that was sent to the server. Each method returns the field with the given
 * name, or throws a 400 if its value is missing or invalid. Methods with `OrNull` accept a missing field.
 */
export class Input {
  constructor(private readonly fields: Record<string, unknown>) {}

  has(name: string): boolean {
    return this.fields[name] !== undefined
  }

  /** Returns a text that isn't blank. */
  text(name: string, maxLength = MAX_TEXT_LENGTH): string {
    const value = this.fields[name]
    if (typeof value !== 'string' || !value.trim()) throw new Refusal(400, `${name} is required`)
    if (value.length > maxLength)
      throw new Refusal(400, `${name} must be at most ${maxLength} characters long`)
    return value
  }

  /** Returns an empty string if the text is blank or missing. */
  optionalText(name: string, maxLength = MAX_TEXT_LENGTH): string {
    const value = this.fields[name]
    return value == null || (typeof value === 'string' && !value.trim()) ? '' : this.text(name, maxLength)
  }

  number(name: string, min: number, max: number): number {
    const value = this.fields[name]
    if (typeof value === 'number' && value >= min && value <= max) return value
    throw new Refusal(400, `${name} must be a number from ${min} to ${max}`)
  }

  numberOrNull(name: string, min: number, max: number): number | null {
    return this.fields[name] == null ? null : this.number(name, min, max)
  }

  integer(name: string, min: number, max: number): number {
    const value = this.number(name, min, max)
    if (!Number.isInteger(value)) throw new Refusal(400, `${name} must be a whole number`)
    return value
  }

  integerOrNull(name: string, min: number, max: number): number | null {
    return this.fields[name] == null ? null : this.integer(name, min, max)
  }

  boolean(name: string): boolean {
    const value = this.fields[name]
    if (typeof value !== 'boolean') throw new Refusal(400, `${name} must be true or false`)
    return value
  }

  day(name: string): string {
    const value = this.fields[name]
    const day = typeof value === 'string' ? normalizeDateValue(value) : null
    if (!day) throw new Refusal(400, `${name} must be a calendar day`)
    return day
  }

  dayOrNull(name: string): string | null {
    return this.fields[name] == null ? null : this.day(name)
  }

  /** Returns a date and time, converted to UTC. */
  timestamp(name: string): string {
    const value = this.fields[name]
    if (!isReportedIsoTimestamp(value)) {
      throw new Refusal(400, `${name} must be a date and time with an offset`)
    }
    return new Date(value).toISOString()
  }

  timestampOrNull(name: string): string | null {
    return this.fields[name] == null ? null : this.timestamp(name)
  }

  oneOf<Value extends string>(name: string, values: readonly Value[]): Value {
    const value = this.fields[name]
    if (!isOneOf(values, value)) throw new Refusal(400, `${name} must be one of: ${values.join(', ')}`)
    return value
  }

  textList(name: string): string[] {
    return this.#list(name).map(value => {
      if (typeof value !== 'string') throw new Refusal(400, `${name} must be a list of texts`)
      return value
    })
  }

  inputList(name: string): Input[] {
    return this.#list(name).map(value => {
      if (!isRecord(value)) throw new Refusal(400, `${name} must be a list of records`)
      return new Input(value)
    })
  }

  inputOrNull(name: string): Input | null {
    const value = this.fields[name]
    if (value == null) return null
    if (!isRecord(value)) throw new Refusal(400, `${name} must be a record`)
    return new Input(value)
  }

  /** Returns an object without checking its fields. Use this for data that the server only stores. */
  rawRecordOrNull(name: string): Record<string, unknown> | null {
    const value = this.fields[name]
    if (value == null) return null
    if (!isRecord(value) || !isNestedAtMost(value, MAX_RECORD_DEPTH)) {
      throw new Refusal(400, `${name} must be a record of at most ${MAX_RECORD_DEPTH} levels`)
    }
    return value
  }

  #list(name: string): unknown[] {
    const value = this.fields[name]
    if (!Array.isArray(value)) throw new Refusal(400, `${name} must be a list`)
    if (value.length > MAX_LIST_LENGTH)
      throw new Refusal(400, `${name} must be at most ${MAX_LIST_LENGTH} long`)
    return value
  }
}

/**
 * Returns true if the value has at most this many levels of nested objects and arrays. `JSON.stringify` would
 * exceed the call stack with deeply nested data.
 */
function isNestedAtMost(value: unknown, levels: number): boolean {
  if (typeof value !== 'object' || value === null) return true
  return levels > 0 && Object.values(value).every(part => isNestedAtMost(part, levels - 1))
}
