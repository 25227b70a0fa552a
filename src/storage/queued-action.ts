import { isRecord } from '../lib/guards'
import type { BaseRecord, PendingSyncAction } from '../types/sync'
import { type KeyValueStore, readJson, tryToStore, writeJson } from './json-records'
import { withoutRereadableSamples } from './queued-samples'

export const QUEUE_KEY = 'kaldrin.mobile.syncQueue'

/**
 * Frees storage by deleting the samples of queued workouts, which can be read again from the phone's health
 * store. The rest of each workout stays.
 */
export function deleteQueuedSamples(storage: KeyValueStore = localStorage): void {
  tryToStore(() => {
    const queue = readJson(QUEUE_KEY, null, storage)
    if (Array.isArray(queue))
      writeJson(
        QUEUE_KEY,
        queue.map(action => withoutRereadableSamples(action) ?? action),
        storage,
      )
  })
}

/**
 * True for data from a linked watch. The watch keeps it until the server has stored it, so the data can be
 * read again.
 */
export const isFromLinkedWatch = (action: unknown): boolean =>
  isRecord(action) && isRecord(action['body']) && action['body']['provider'] === 'direct-watch'

type Sendable = Pick<PendingSyncAction, 'id' | 'kind' | 'endpoint' | 'body'> & Record<string, unknown>

/**
 * Parses a stored write. Fills in missing and invalid fields, so that no user input is lost. Returns null if
 * the write can't be sent.
 */
export function readQueuedAction(stored: unknown): PendingSyncAction | null {
  if (!isSendable(stored)) return null
  const { id, kind, endpoint, body, attempts, lastStatusCode } = stored
  const known = readBaseRecord(stored['known'])
  return {
    id,
    kind,
    label: readText(stored['label']) ?? '',
    endpoint,
    method: 'POST',
    body,
    idempotencyKey: readText(stored['idempotencyKey']) ?? id,
    ownerUserId: readText(stored['ownerUserId']),
    ownerUserRole: readText(stored['ownerUserRole']),
    createdAt: readText(stored['createdAt']) ?? '',
    attempts: typeof attempts === 'number' ? attempts : 0,
    lastError: readText(stored['lastError']),
    nextAttemptAt: readTime(stored['nextAttemptAt']),
    status: stored['status'] === 'invalid' ? 'invalid' : 'pending',
    ...((typeof lastStatusCode === 'number' || lastStatusCode === null) && { lastStatusCode }),
    ...(known && { known }),
    ...(stored['isSessionCancelled'] === true && { isSessionCancelled: true }),
  }
}

/**
 * Returns null if the base version is missing or damaged. The write is then sent without a conflict check.
 */
function readBaseRecord(value: unknown): BaseRecord | null {
  if (!isRecord(value)) return null
  const { athleteId, day, sessionId } = value
  if (typeof athleteId !== 'string' || typeof day !== 'string') return null
  const version = typeof value['version'] === 'string' ? value['version'] : null
  return { athleteId, day, version, ...(typeof sessionId === 'string' && { sessionId }) }
}

function isSendable(value: unknown): value is Sendable {
  return (
    isRecord(value) &&
    isRecord(value['body']) &&
    [value['id'], value['kind'], value['endpoint']].every(text => typeof text === 'string')
  )
}

function readText(value: unknown): string | null {
  return typeof value === 'string' && value ? value : null
}

function readTime(value: unknown): string | null {
  const time = Date.parse(readText(value) ?? '')
  return Number.isNaN(time) ? null : new Date(time).toISOString()
}
