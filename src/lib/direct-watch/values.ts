import { isFiniteNumber, isOneOf, isRecord } from '../guards'
import { isPositiveNumber } from '../text'

/**
 * Validates the data of the native plugin. A value of an unexpected type becomes null, undefined or a default
 * value.
 */

export function normalizeString(value: unknown): string | null {
  return typeof value === 'string' && value !== '' ? value : null
}

export function normalizeNumber(value: unknown): number | null {
  return isFiniteNumber(value) ? value : null
}

/**
 * Returns a normalizer for numbers between -`max` and `max`. It replaces other numbers by null, because the
 * server would refuse a whole day with one impossible value.
 */
export const normalizeNumberUpTo =
  (max: number) =>
  (value: unknown): number | null => {
    const number = normalizeNumber(value)
    return number !== null && Math.abs(number) <= max ? number : null
  }

/** Returns null for a date after the year 9999, which a watch with a damaged clock can send. */
export function normalizeTimestampText(value: unknown): string | null {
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

/** Returns a normalizer for arrays. Invalid elements are not removed, only normalized. */
export function normalizeListOf<Item>(normalize: (value: unknown) => Item) {
  return (value: unknown): Item[] => (Array.isArray(value) ? value.map(normalize) : [])
}

export function normalizeRecordOrNull<Item>(normalize: (value: unknown) => Item) {
  return (value: unknown): Item | null => (isRecord(value) ? normalize(value) : null)
}

type Normalizers = Record<string, (value: unknown) => unknown>
type NormalizedFields<Shape extends Normalizers> = { [Name in keyof Shape]: ReturnType<Shape[Name]> }
/** All fields are optional, except those with a default value. */
type NormalizedRecord<Shape extends Normalizers, Defaults> = Partial<NormalizedFields<Shape>> &
  Pick<NormalizedFields<Shape>, keyof Shape & keyof Defaults>

/**
 * Returns a function that normalizes a record field by field and removes unknown fields. It returns
 * `fallback` for a value that is not a record.
 */
export function createRecordNormalizer<
  const Shape extends Normalizers,
  Defaults extends Partial<NormalizedFields<Shape>> = Record<never, never>,
>(normalizers: Shape, fallback?: Defaults): (value: unknown) => NormalizedRecord<Shape, Defaults> {
  const readers = Object.entries(normalizers)
  return value => {
    if (!isRecord(value)) return { ...fallback } as NormalizedRecord<Shape, Defaults>
    const record: Record<string, unknown> = {}
    for (const [name, read] of readers) record[name] = read(value[name])
    return record as NormalizedRecord<Shape, Defaults>
  }
}

/** True for a number above 0. The watch sends a heart rate or SpO2 of 0 if it could not measure them. */
export const isMeaningfulDirectWatchNumber = isPositiveNumber

export function normalizeSleepMetric(value: unknown): number | null {
  const number = normalizeNumber(value)
  return number !== null && number >= 0 ? number : null
}

type Numbers = readonly (number | null | undefined)[]
const filterNumbers = (values: Numbers): number[] =>
  values.filter(value => normalizeNumber(value) !== null) as number[]

/** Uses `reduce`, because a workout can have too many samples to pass them to `Math.min` as arguments. */
function reduceNumbers(values: Numbers, combine: (left: number, right: number) => number): number | null {
  const numbers = filterNumbers(values)
  return numbers.length > 0 ? numbers.reduce(combine) : null
}

export const sumDirectWatchNumbers = (values: Numbers): number | null =>
  reduceNumbers(values, (left, right) => left + right)
export const minDirectWatchNumber = (values: Numbers): number | null =>
  reduceNumbers(values, (left, right) => Math.min(left, right))
export const maxDirectWatchNumber = (values: Numbers): number | null =>
  reduceNumbers(values, (left, right) => Math.max(left, right))

/** Returns the rounded mean, or null for an empty list. */
export function averageDirectWatchNumber(values: readonly number[]): number | null {
  const sum = sumDirectWatchNumbers(values)
  return sum === null ? null : Math.round(sum / values.length)
}
