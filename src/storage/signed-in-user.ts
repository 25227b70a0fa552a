import { isOneOf, isRecord } from '../lib/guards'
import { type MobileUser, USER_ROLES } from '../types/session'
import { readJson } from './json-records'

export const SESSION_KEY = 'kaldrin.mobile.session'

/** Whom the phone's own record names at this moment: another tab of the browser may have changed it. */
export function loadSignedInUserId(): string | null {
  const stored = readJson(SESSION_KEY, null)
  return isRecord(stored) ? (readUser(stored['user'])?.id ?? null) : null
}

/** Without an id and a role of this application nobody is signed in. */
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
