import { isRecord } from '../lib/guards'
import type { BaseRecord, PendingSyncAction } from '../types/sync'
import { type KeyValueStore, readJson, tryToStore, writeJson } from './json-records'
import { leaveOutPoints } from './waiting-points'

export const QUEUE_KEY = 'kaldrin.mobile.syncQueue'

/** Makes room on a full phone: the points of waiting workouts can be read again, their figures stay. */
export function dropQueuedPoints(storage: KeyValueStore = localStorage): void {
  tryToStore(() => {
    const queue = readJson(QUEUE_KEY, null, storage)
    if (Array.isArray(queue))
      writeJson(
        QUEUE_KEY,
        queue.map(action => leaveOutPoints(action) ?? action),
        storage,
      )
  })
}

/** A watch keeps the files of a day until the server has it: such a day can be read again. */
export const isHeldByWatch = (action: unknown): boolean =>
  isRecord(action) && isRecord(action['body']) && action['body']['provider'] === 'direct-watch'

type Sendable = Pick<PendingSyncAction, 'id' | 'kind' | 'endpoint' | 'body'> & Record<string, unknown>

/**
 * A stored write, with every field of the kind that its readers rely on: one damaged record must not hold up the
 * others. Somebody has typed what it says, so a field that it can do without is made good; null for a record
 * that could not be sent.
 */
export function readQueuedAction(stored: unknown): PendingSyncAction | null {
  if (!isSendable(stored)) return null
  const { id, kind, endpoint, body, attempts, lastStatusCode } = stored
  const known = readKnownRecord(stored['known'])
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

/** Without it the write goes out unasked, as it did before the application knew of versions. */
function readKnownRecord(value: unknown): BaseRecord | null {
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
