import { normalizeApiBaseUrl } from '../config'
import { isOneOf, isRecord } from '../lib/guards'
import { type MobileSession, type MobileUser, USER_ROLES } from '../types/session'
import type { MobileDataSnapshot } from '../types/snapshot'
import type { PendingSyncAction } from '../types/sync'
import {
  DIRECT_WATCH_CONFIG_KEY,
  normalizeAuthKey,
  setProtectedDirectWatchAuthKey,
} from './direct-watch-config'
import { readJson, tryToStore, writeJson } from './json-records'
import { readProtectedValue, writeProtectedValue } from './secure-store'
import { compactSnapshotForStorage, createEmptySnapshot } from './snapshot'

const SESSION_KEY = 'kaldrin.mobile.session'
const SNAPSHOT_KEY = 'kaldrin.mobile.snapshot'
const SNAPSHOT_OWNER_KEY = 'kaldrin.mobile.snapshotOwnerUserId'
const QUEUE_KEY = 'kaldrin.mobile.syncQueue'
const SELECTED_ATHLETE_KEY = 'kaldrin.mobile.selectedAthleteId'

/** The one place to read the token from: no record holds it. */
let protectedSessionToken: string | null = null

/**
 * Comes before everything else at a start: it opens the protected store and moves a secret that an older
 * version left in an ordinary record there.
 */
export async function initializeProtectedLocalStore(): Promise<void> {
  const session = readJson(SESSION_KEY, null)
  const watch = readJson(DIRECT_WATCH_CONFIG_KEY, null)
  const storedToken = await readProtectedValue('session-token')
  const storedAuthKey = await readProtectedValue('direct-watch-auth-key')
  const token = storedToken ?? (isRecord(session) ? normalizeToken(session['sessionToken']) : null)
  const authKey = storedAuthKey ?? (isRecord(watch) ? normalizeAuthKey(watch['authKeyHex']) : null)
  protectedSessionToken = token
  setProtectedDirectWatchAuthKey(authKey)
  if (token && !storedToken) await writeProtectedValue('session-token', token)
  if (authKey && !storedAuthKey) await writeProtectedValue('direct-watch-auth-key', authKey)
  // Only then: a full phone takes no write at all, and must start all the same.
  if (isRecord(session) && session['sessionToken']) {
    writeJson(SESSION_KEY, { ...session, sessionToken: null })
  }
  if (isRecord(watch) && watch['authKeyHex']) {
    writeJson(DIRECT_WATCH_CONFIG_KEY, { ...watch, authKeyHex: null })
  }
}

export function loadSession(defaultApiBaseUrl: string): MobileSession {
  const stored = readJson(SESSION_KEY, null)
  const { apiBaseUrl, user } = isRecord(stored) ? stored : {}
  return {
    apiBaseUrl: normalizeApiBaseUrl((typeof apiBaseUrl === 'string' && apiBaseUrl) || defaultApiBaseUrl),
    sessionToken: protectedSessionToken,
    user: readUser(user),
  }
}

export async function saveSession(session: MobileSession): Promise<void> {
  protectedSessionToken = normalizeToken(session.sessionToken)
  await writeProtectedValue('session-token', protectedSessionToken)
  writeJson(SESSION_KEY, {
    ...session,
    apiBaseUrl: normalizeApiBaseUrl(session.apiBaseUrl),
    sessionToken: null,
  })
}

export async function clearSession(defaultApiBaseUrl: string): Promise<void> {
  // Should the protected store fail below, the next start must not sign the former user in again.
  localStorage.removeItem(SESSION_KEY)
  await saveSession({ apiBaseUrl: defaultApiBaseUrl, sessionToken: null, user: null })
}

/** Another user's snapshot reads as none. Normalise the result before use: its records are as stored. */
export function loadSnapshot(ownerUserId: string | null | undefined): MobileDataSnapshot {
  const isOwner = Boolean(ownerUserId) && localStorage.getItem(SNAPSHOT_OWNER_KEY) === ownerUserId
  const stored = isOwner ? readJson(SNAPSHOT_KEY, null) : null
  const empty: Record<string, unknown> = { ...createEmptySnapshot() }
  const fields = Object.entries(isRecord(stored) ? stored : {}).filter(
    ([field, value]) => Array.isArray(value) || !Array.isArray(empty[field]),
  )
  return { ...createEmptySnapshot(), ...Object.fromEntries(fields) }
}

/** Never fails: what does not fit goes without its workouts, the largest lists, or is not stored at all. */
export function saveSnapshot(snapshot: MobileDataSnapshot, ownerUserId: string | null | undefined): void {
  if (!ownerUserId) {
    clearSnapshot()
    return
  }
  const compacted = compactSnapshotForStorage(snapshot)
  const withoutWorkouts = { ...compacted, deviceWorkouts: [], deviceWorkoutLinks: [] }
  // The second attempt has the room that the former snapshot took.
  for (const attempt of [compacted, compacted, withoutWorkouts]) {
    try {
      writeJson(SNAPSHOT_KEY, attempt)
      localStorage.setItem(SNAPSHOT_OWNER_KEY, ownerUserId)
      return
    } catch {
      clearSnapshot()
    }
  }
}

export function clearSnapshot(): void {
  localStorage.removeItem(SNAPSHOT_KEY)
  localStorage.removeItem(SNAPSHOT_OWNER_KEY)
}

/** The waiting writes of everyone who signs in on this phone. */
export function loadQueue(): PendingSyncAction[] {
  const stored = readJson(QUEUE_KEY, null)
  return Array.isArray(stored) ? stored.filter(isSendable) : []
}

/**
 * Throws when the queue is not on the phone afterwards. What is stored then is uncertain: read it again.
 * Whoever changes the queue loads it, changes it and saves it without a wait in between.
 */
export function saveQueue(queue: readonly PendingSyncAction[]): void {
  const text = JSON.stringify(queue)
  const isStored = tryToStore(() => localStorage.setItem(QUEUE_KEY, text))
  if (isStored && localStorage.getItem(QUEUE_KEY) === text) return
  throw new Error('Не удалось сохранить очередь на телефоне. Не закрывайте форму и освободите место.')
}

export function loadSelectedAthleteId(): string | null {
  return localStorage.getItem(SELECTED_ATHLETE_KEY)
}

export function saveSelectedAthleteId(athleteId: string | null): void {
  if (athleteId) localStorage.setItem(SELECTED_ATHLETE_KEY, athleteId)
  else localStorage.removeItem(SELECTED_ATHLETE_KEY)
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

function normalizeToken(value: unknown): string | null {
  return typeof value === 'string' ? value.trim() || null : null
}

function isSendable(value: unknown): value is PendingSyncAction {
  return (
    isRecord(value) &&
    isRecord(value['body']) &&
    [value['id'], value['kind'], value['endpoint']].every(text => typeof text === 'string')
  )
}
