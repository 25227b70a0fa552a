import { isRecord } from '../guards'

/**
 * Records without a place of their own on the server travel inside free notes: a marker, followed at
 * once by the record as compact JSON. These are the rules that every such record shares.
 */

const FREE_TEXT_LIMIT = 2000
const REFERENCE_ID = /^[A-Za-z0-9:_-]{1,200}$/

export function writeMarkedRecord(marker: string, record: object): string {
  return `${marker}${JSON.stringify(record)}`
}

/** The object behind the marker; null for plain notes and for anything that is not one JSON object. */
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

/** One line of at most 2000 UTF-16 units; normalising it again changes nothing. */
export function normalizeFreeText(value: string | null | undefined): string {
  return (value ?? '').replace(/\s+/g, ' ').trim().slice(0, FREE_TEXT_LIMIT).trimEnd()
}

export function isReferenceId(value: unknown): value is string {
  return typeof value === 'string' && REFERENCE_ID.test(value)
}
