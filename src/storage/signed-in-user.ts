import { isOneOf, isRecord } from '../lib/guards'
import { type MobileUser, USER_ROLES } from '../types/session'
import { readJson } from './json-records'

export const SESSION_KEY = 'kaldrin.mobile.session'

/** Returns the user in local storage. Another tab may have changed the user since this tab was opened. */
export function loadSignedInUserId(): string | null {
  const stored = readJson(SESSION_KEY, null)
  return isRecord(stored) ? (readUser(stored['user'])?.id ?? null) : null
}

/**
 * Returns the user from a stored or received record. Returns null if the id or the role is missing or
 * unknown.
 */
export function readUser(value: unknown): MobileUser | null {
  if (!isRecord(value)) return null
  const { id, fullName, email, role, athleteId, sex } = value
  if (typeof id !== 'string' || !id || !isOneOf(USER_ROLES, role)) return null
  return {
    id,
    fullName: typeof fullName === 'string' ? fullName : '',
    email: typeof email === 'string' ? email : '',
    role,
    athleteId: typeof athleteId === 'string' ? athleteId : null,
    ...(typeof sex === 'string' && { sex }),
  }
}
