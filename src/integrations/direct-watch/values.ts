import { isFiniteNumber, isOneOf, isRecord } from '../../lib/guards'
import { isPositiveNumber } from '../../lib/text'

/** What the native link says is outside data: each value is read by its kind, and one of another kind is none. */

export function normalizeString(value: unknown): string | null {
  return typeof value === 'string' && value !== '' ? value : null
}

export function normalizeNumber(value: unknown): number | null {
  return isFiniteNumber(value) ? value : null
}

/** A number that can have been measured: one that cannot would have the whole day refused, each time anew. */
export const normalizeUpTo =
  (most: number) =>
  (value: unknown): number | null => {
    const number = normalizeNumber(value)
    return number !== null && Math.abs(number) <= most ? number : null
  }

/** A damaged clock may be thousands of years off. */
export function normalizeMomentText(value: unknown): string | null {
  const text = normalizeString(value)
  return text !== null && new Date(text).getUTCFullYear() > 9999 ? null : text
}

export function normalizeNullableBoolean(value: unknown): boolean | null {
  return typeof value === 'boolean' ? value : null
}

export function normalizeBoolean(value: unknown): boolean | undefined {
  return normalizeNullableBoolean(value) ?? undefined
}

export const normalizeIdText = (value: unknown): string => normalizeString(value) ?? ''
export const normalizeCount = (value: unknown): number => normalizeNumber(value) ?? 0
export const isTrue = (value: unknown): boolean => value === true

export function normalizeStringList(value: unknown): string[] {
  return Array.isArray(value) ? value.map(normalizeString).filter(text => text !== null) : []
}

export function normalizeOneOf<Value extends string>(values: readonly Value[]) {
  return (value: unknown): Value | null => (isOneOf(values, value) ? value : null)
}

/** An element that is no record keeps its place. */
export function normalizeListOf<Item>(normalize: (value: unknown) => Item) {
  return (value: unknown): Item[] => (Array.isArray(value) ? value.map(normalize) : [])
}

export function normalizeRecordOrNull<Item>(normalize: (value: unknown) => Item) {
  return (value: unknown): Item | null => (isRecord(value) ? normalize(value) : null)
}

type Shape = Record<string, (value: unknown) => unknown>
type Fields<Of extends Shape> = { [Name in keyof Of]: ReturnType<Of[Name]> }
/** Only the fields of the fallback are there for certain. */
type Read<Of extends Shape, Sure> = Partial<Fields<Of>> & Pick<Fields<Of>, keyof Of & keyof Sure>

/** Reads a record field by field and drops every other field; `fallback` stands for whatever is no record. */
export function describeRecord<
  const Of extends Shape,
  Sure extends Partial<Fields<Of>> = Record<never, never>,
>(shape: Of, fallback?: Sure): (value: unknown) => Read<Of, Sure> {
  const readers = Object.entries(shape)
  return value => {
    if (!isRecord(value)) return { ...fallback } as Read<Of, Sure>
    const record: Record<string, unknown> = {}
    for (const [name, read] of readers) record[name] = read(value[name])
    return record as Read<Of, Sure>
  }
}

/** A pulse or a saturation of 0 is no reading. */
export const isMeaningfulDirectWatchNumber = isPositiveNumber

export function normalizeSleepMetric(value: unknown): number | null {
  const number = normalizeNumber(value)
  return number !== null && number >= 0 ? number : null
}

type Numbers = readonly (number | null | undefined)[]
const keepNumbers = (values: Numbers): number[] =>
  values.filter(value => normalizeNumber(value) !== null) as number[]

/** Lists of seconds are too long to be spread into `Math.min`. */
function combine(values: Numbers, join: (left: number, right: number) => number): number | null {
  const numbers = keepNumbers(values)
  return numbers.length > 0 ? numbers.reduce(join) : null
}

export const sumDirectWatchNumbers = (values: Numbers): number | null =>
  combine(values, (left, right) => left + right)
export const minDirectWatchNumber = (values: Numbers): number | null =>
  combine(values, (left, right) => Math.min(left, right))
export const maxDirectWatchNumber = (values: Numbers): number | null =>
  combine(values, (left, right) => Math.max(left, right))

/** The rounded mean. */
export function averageDirectWatchNumber(values: readonly number[]): number | null {
  const sum = sumDirectWatchNumbers(values)
  return sum === null ? null : Math.round(sum / values.length)
}
