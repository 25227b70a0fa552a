import { isRecord } from '../guards'

/**
 * Marked records: the server has no field for some records, so they are stored in free notes. The notes then
 * consist of a marker and the record as compact JSON.
 */

const FREE_TEXT_LIMIT = 2000
const REFERENCE_ID = /^[A-Za-z0-9:_-]{1,200}$/

export function serializeMarkedRecord(marker: string, record: object): string {
  return `${marker}${JSON.stringify(record)}`
}

/**
 * Returns the object after the marker. Returns null for plain notes and for anything but a single JSON
 * object.
 */
export function readMarkedRecord(marker: string, notes: unknown): Record<string, unknown> | null {
  const text = typeof notes === 'string' ? notes.trim() : ''
  if (!text.startsWith(marker)) return null
  try {
    const value: unknown = JSON.parse(text.slice(marker.length))
    return isRecord(value) ? value : null
  } catch {
    return null
  }
}

/** Returns one line of at most 2000 UTF-16 code units. Normalizing the result again doesn't change it. */
export function normalizeFreeText(value: string | null | undefined): string {
  return (value ?? '').replace(/\s+/g, ' ').trim().slice(0, FREE_TEXT_LIMIT).trimEnd()
}

export function isReferenceId(value: unknown): value is string {
  return typeof value === 'string' && REFERENCE_ID.test(value)
}
