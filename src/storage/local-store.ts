import { normalizeApiBaseUrl } from '../config'
import { isGiven, isRecord } from '../lib/guards'
import type { MobileSession } from '../types/session'
import type { PendingSyncAction } from '../types/sync'
import {
  DIRECT_WATCH_CONFIG_KEY,
  normalizeAuthKey,
  setProtectedDirectWatchAuthKey,
} from './direct-watch-config'
import { dropDirectWatchRawFiles } from './direct-watch-files'
import { readJson, tryToStore, writeJson } from './json-records'
import { isHeldByWatch, QUEUE_KEY, readQueuedAction } from './queued-action'
import { readProtectedValue, writeProtectedValue } from './secure-store'
import { loadSignedInUserId, readUser, SESSION_KEY } from './signed-in-user'
import { isStored, storeFirst } from './store-first'
import { leaveOutPoints, packQueuedPoints } from './waiting-points'

const SELECTED_ATHLETE_KEY = 'kaldrin.mobile.selectedAthleteId'

const NO_ROOM_FOR_QUEUE = 'Не удалось сохранить очередь на телефоне. Не закрывайте форму и освободите место.'

/** The one place to read the token from: no record holds it. */
let protectedSessionToken: string | null = null
/** The phone cannot open the token of its last user, who signs in again. */
let isTokenLost = false
/** Writes that have left the queue, whether or not the phone has taken the change. */
const removedWriteIds = new Set<string>()

/**
 * Comes before everything else at a start: it opens the protected store and moves a secret that an older
 * version left in an ordinary record there.
 */
export async function initializeProtectedLocalStore(): Promise<void> {
  const session = readJson(SESSION_KEY, null)
  const watch = readJson(DIRECT_WATCH_CONFIG_KEY, null)
  const storedToken = await readProtectedValue('session-token')
  // Without the record it is the key of somebody who has signed out, and the store did not let go of it.
  const storedAuthKey = isRecord(watch) ? await readProtectedValue('direct-watch-auth-key') : null
  const token = storedToken ?? (isRecord(session) ? normalizeToken(session['sessionToken']) : null)
  const authKey = storedAuthKey ?? (isRecord(watch) ? normalizeAuthKey(watch['authKeyHex']) : null)
  protectedSessionToken = token
  isTokenLost = storedToken === undefined && token === null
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
    user: isTokenLost ? null : readUser(user),
  }
}

export async function saveSession(session: MobileSession): Promise<void> {
  // Should the page end between the two writes below, the next start must not take one user's token for another's.
  if (loadSignedInUserId() !== session.user?.id) localStorage.removeItem(SESSION_KEY)
  protectedSessionToken = normalizeToken(session.sessionToken)
  await writeProtectedValue('session-token', protectedSessionToken)
  isTokenLost = false
  writeJson(SESSION_KEY, {
    ...session,
    apiBaseUrl: normalizeApiBaseUrl(session.apiBaseUrl),
    sessionToken: null,
  })
}

export async function clearSession(defaultApiBaseUrl: string): Promise<void> {
  await saveSession({ apiBaseUrl: defaultApiBaseUrl, sessionToken: null, user: null })
}

/** The waiting writes of everyone who signs in on this phone. */
export function loadQueue(): PendingSyncAction[] {
  const stored = readJson(QUEUE_KEY, null)
  const queue = Array.isArray(stored) ? stored.map(readQueuedAction).filter(isGiven) : []
  return queue.filter(({ id }) => !removedWriteIds.has(id))
}

/**
 * Gives the queue as it is stored: on a full phone the points of workouts that the phone can read again give way, then
 * days that a watch still holds, the oldest first.
 * Throws when the rest is not on the phone afterwards. What is stored then is uncertain: read it again.
 * Whoever changes the queue loads it, changes it and saves it without a wait in between.
 */
export function saveQueue(queue: readonly PendingSyncAction[]): PendingSyncAction[] {
  const isKept = (actions: PendingSyncAction[]) => isStored(QUEUE_KEY, JSON.stringify(actions))
  let kept = queue.map(packQueuedPoints)
  if (isKept(kept)) return kept
  dropDirectWatchRawFiles()
  if (isKept(kept)) return kept
  kept = kept.map(action => leaveOutPoints(action) ?? action)
  while (!isKept(kept)) {
    const day = kept.find(isHeldByWatch)
    if (day) kept = kept.filter(action => action !== day)
    else if (storeFirst(QUEUE_KEY, JSON.stringify(kept))) break
    else throw new Error(NO_ROOM_FOR_QUEUE)
  }
  return kept
}

/** Never fails: what the phone keeps against all orders is neither read nor written back while the page lives. */
export function removeFromQueue(ids: readonly string[]): void {
  if (ids.length === 0) return
  for (const id of ids) removedWriteIds.add(id)
  tryToStore(() => saveQueue(loadQueue()))
}

export function loadSelectedAthleteId(): string | null {
  return localStorage.getItem(SELECTED_ATHLETE_KEY)
}

export function saveSelectedAthleteId(athleteId: string | null): void {
  if (athleteId) localStorage.setItem(SELECTED_ATHLETE_KEY, athleteId)
  else localStorage.removeItem(SELECTED_ATHLETE_KEY)
}

function normalizeToken(value: unknown): string | null {
  return typeof value === 'string' ? value.trim() || null : null
}
