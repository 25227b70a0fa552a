import type { Context } from 'hono'
import { addDays, normalizeDateValue } from '../src/lib/dates'
import { isOneOf, isRecord } from '../src/lib/guards'
import { isReportedIsoTimestamp } from '../src/lib/reported-time'
import { Refusal } from './refusal'

const LONGEST_TEXT = 20_000
/** A workout of half a day has a point for every second. */
const LONGEST_LIST = 50_000
const DEEPEST_RECORD = 50

/** The request's JSON body. */
export async function readInput(c: Context): Promise<Input> {
  const body: unknown = await c.req.json().catch(() => null)
  if (!isRecord(body)) throw new Refusal(400, 'A JSON object is required')
  return new Input(body)
}

/** The calendar day that a read asks for, if it asks for one. */
export function readAskedDay(c: Context, name = 'entryDate'): string | undefined {
  const day = c.req.query(name)
  if (day && !normalizeDateValue(day)) throw new Refusal(400, `${name} must be a calendar day`)
  return day || undefined
}

/** The calendar day that a read asks for, or else the latest ones. */
export function readAskedDays(
  c: Context,
  today: string,
  latestDays: number,
): { day: string } | { since: string } {
  const day = readAskedDay(c)
  return day ? { day } : { since: addDays(today, -latestDays) }
}

/** Reads a record that someone sent, field by field; the first unusable one refuses the request. */
export class Input {
  constructor(private readonly fields: Record<string, unknown>) {}

  has(name: string): boolean {
    return this.fields[name] !== undefined
  }

  /** A text with content. */
  text(name: string, longest = LONGEST_TEXT): string {
    const value = this.fields[name]
    if (typeof value !== 'string' || !value.trim()) throw new Refusal(400, `${name} is required`)
    if (value.length > longest) throw new Refusal(400, `${name} must be at most ${longest} characters long`)
    return value
  }

  /** A text that may be blank or missing. */
  note(name: string, longest = LONGEST_TEXT): string {
    const value = this.fields[name]
    return value == null || (typeof value === 'string' && !value.trim()) ? '' : this.text(name, longest)
  }

  number(name: string, lowest: number, highest: number): number {
    const value = this.fields[name]
    if (typeof value === 'number' && value >= lowest && value <= highest) return value
    throw new Refusal(400, `${name} must be a number from ${lowest} to ${highest}`)
  }

  numberOrNull(name: string, lowest: number, highest: number): number | null {
    return this.fields[name] == null ? null : this.number(name, lowest, highest)
  }

  whole(name: string, lowest: number, highest: number): number {
    const value = this.number(name, lowest, highest)
    if (!Number.isInteger(value)) throw new Refusal(400, `${name} must be a whole number`)
    return value
  }

  wholeOrNull(name: string, lowest: number, highest: number): number | null {
    return this.fields[name] == null ? null : this.whole(name, lowest, highest)
  }

  flag(name: string): boolean {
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

  /** A moment, rewritten in UTC. */
  moment(name: string): string {
    const value = this.fields[name]
    if (!isReportedIsoTimestamp(value)) {
      throw new Refusal(400, `${name} must be a date and time with an offset`)
    }
    return new Date(value).toISOString()
  }

  momentOrNull(name: string): string | null {
    return this.fields[name] == null ? null : this.moment(name)
  }

  oneOf<Value extends string>(name: string, values: readonly Value[]): Value {
    const value = this.fields[name]
    if (!isOneOf(values, value)) throw new Refusal(400, `${name} must be one of: ${values.join(', ')}`)
    return value
  }

  texts(name: string): string[] {
    return this.#list(name).map(value => {
      if (typeof value !== 'string') throw new Refusal(400, `${name} must be a list of texts`)
      return value
    })
  }

  inputs(name: string): Input[] {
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

  /** A record that the server keeps as it came. */
  recordOrNull(name: string): Record<string, unknown> | null {
    const value = this.fields[name]
    if (value == null) return null
    if (!isRecord(value) || !fitsInto(value, DEEPEST_RECORD)) {
      throw new Refusal(400, `${name} must be a record of at most ${DEEPEST_RECORD} levels`)
    }
    return value
  }

  #list(name: string): unknown[] {
    const value = this.fields[name]
    if (!Array.isArray(value)) throw new Refusal(400, `${name} must be a list`)
    if (value.length > LONGEST_LIST) throw new Refusal(400, `${name} must be at most ${LONGEST_LIST} long`)
    return value
  }
}

/** What is nested deeper than the call stack can be read, but never written out again. */
function fitsInto(value: unknown, levels: number): boolean {
  if (typeof value !== 'object' || value === null) return true
  return levels > 0 && Object.values(value).every(part => fitsInto(part, levels - 1))
}
