import { normalizeApiBaseUrl } from '../config'
import { isDefined, isRecord } from '../lib/guards'
import type { MobileSession } from '../types/session'
import type { PendingSyncAction } from '../types/sync'
import {
  DIRECT_WATCH_CONFIG_KEY,
  normalizeAuthKey,
  setProtectedDirectWatchAuthKey,
} from './direct-watch-config'
import { deleteDirectWatchFileContents } from './direct-watch-files'
import { readJson, tryToStore, writeJson } from './json-records'
import { isFromLinkedWatch, QUEUE_KEY, readQueuedAction } from './queued-action'
import { packQueuedSamples, withoutRereadableSamples } from './queued-samples'
import { saveWithPriority, trySave } from './save-with-cleanup'
import { readProtectedValue, writeProtectedValue } from './secure-store'
import { loadSignedInUserId, readUser, SESSION_KEY } from './signed-in-user'

const SELECTED_ATHLETE_KEY = 'kaldrin.mobile.selectedAthleteId'

const QUEUE_NOT_STORED_MESSAGE =
  'Не удалось сохранить очередь на телефоне. Не закрывайте форму и освободите место.'

/** The token of the login session. Local storage never contains it, only protected storage does. */
let protectedSessionToken: string | null = null
/** True if the stored token can't be read, for example on a new phone. The user has to sign in again. */
let isTokenUnreadable = false
/** The ids of writes that this tab has removed from the queue. A full storage may still contain them. */
const removedWriteIds = new Set<string>()

/**
 * Loads the session token and the key of the watch from protected storage. Call this before any other
 * function of this file. Also moves secrets that older app versions kept in local storage.
 */
export async function initializeProtectedLocalStore(): Promise<void> {
  const session = readJson(SESSION_KEY, null)
  const watch = readJson(DIRECT_WATCH_CONFIG_KEY, null)
  const storedToken = await readProtectedValue('session-token')
  // Ignores the stored key if no watch is linked. It belongs to a user who has signed out, and could not be
  // deleted then.
  const storedAuthKey = isRecord(watch) ? await readProtectedValue('direct-watch-auth-key') : null
  const token = storedToken ?? (isRecord(session) ? normalizeToken(session['sessionToken']) : null)
  const authKey = storedAuthKey ?? (isRecord(watch) ? normalizeAuthKey(watch['authKeyHex']) : null)
  protectedSessionToken = token
  isTokenUnreadable = storedToken === undefined && token === null
  setProtectedDirectWatchAuthKey(authKey)
  if (token && !storedToken) await writeProtectedValue('session-token', token)
  if (authKey && !storedAuthKey) await writeProtectedValue('direct-watch-auth-key', authKey)
  // Writes only if there is a secret to remove. If the storage is full, every write fails, and the app must
  // start anyway.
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
    user: isTokenUnreadable ? null : readUser(user),
  }
}

export async function saveSession(session: MobileSession): Promise<void> {
  // Deletes the stored user first. If the app is closed between the two writes below, the next start must not
  // use the new token for the previous user.
  if (loadSignedInUserId() !== session.user?.id) localStorage.removeItem(SESSION_KEY)
  protectedSessionToken = normalizeToken(session.sessionToken)
  await writeProtectedValue('session-token', protectedSessionToken)
  isTokenUnreadable = false
  writeJson(SESSION_KEY, {
    ...session,
    apiBaseUrl: normalizeApiBaseUrl(session.apiBaseUrl),
    sessionToken: null,
  })
}

export async function clearSession(defaultApiBaseUrl: string): Promise<void> {
  await saveSession({ apiBaseUrl: defaultApiBaseUrl, sessionToken: null, user: null })
}

/** Returns the queued writes of all users of this phone. */
export function loadQueue(): PendingSyncAction[] {
  const stored = readJson(QUEUE_KEY, null)
  const queue = Array.isArray(stored) ? stored.map(readQueuedAction).filter(isDefined) : []
  return queue.filter(({ id }) => !removedWriteIds.has(id))
}

/**
 * Stores the queue and returns what was stored. If the storage is full, leaves out workout samples that can
 * be read again, and then days that are still on a watch, oldest first. Throws if the rest can't be stored.
 *
 * Load, change and save the queue without an `await` in between. After an error, load it again.
 */
export function saveQueue(queue: readonly PendingSyncAction[]): PendingSyncAction[] {
  const isKept = (actions: PendingSyncAction[]) => trySave(QUEUE_KEY, JSON.stringify(actions))
  let kept = queue.map(packQueuedSamples)
  if (isKept(kept)) return kept
  deleteDirectWatchFileContents()
  if (isKept(kept)) return kept
  kept = kept.map(action => withoutRereadableSamples(action) ?? action)
  while (!isKept(kept)) {
    const day = kept.find(isFromLinkedWatch)
    if (day) kept = kept.filter(action => action !== day)
    else if (saveWithPriority(QUEUE_KEY, JSON.stringify(kept))) break
    else throw new Error(QUEUE_NOT_STORED_MESSAGE)
  }
  return kept
}

/**
 * Removes the writes with these ids from the stored queue. Never throws: if the storage is full, the removed
 * writes are ignored until the app is closed.
 */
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
