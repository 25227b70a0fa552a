import type { MobileApiClient } from '../api/client'
import { isFinalRefusal, isRefusal, MobileApiError, withTimeout } from '../api/request'
import { isRecord } from '../lib/guards'
import { mergeResultParts } from '../lib/training/competitions/result-parts'
import { isHealthDataSyncAction } from '../privacy/health-data-consent'
import { readJson, tryToStore, writeJson } from '../storage/json-records'
import { unpackQueuedSamples } from '../storage/queued-samples'
import type { PendingSyncAction } from '../types/sync'
import { getRecordKey } from './related-writes'

const STORAGE_KEY = 'kaldrin.mobile.unansweredWrites'

/**
 * After this number of failed attempts, a write is sent even if the server always responds to an older key
 * with an error or an invalid body.
 */
const MAX_ATTEMPTS_WITH_SERVER_ERROR = 3

/** A write that was sent to the server and has got no response yet. */
interface UnansweredWrite {
  recordKey: string
  idempotencyKey: string
  createdAt: string
  /**
   * The body of the write if it is a competition result. Such a write contains only some values of the result.
   * A newer write with other values must not drop them.
   */
  resultPart?: PendingSyncAction['body']
}

type Client = Pick<MobileApiClient, 'request'>

/**
 * Calls `send`, which must send the write. If older writes of the same record got no response, first sends the
 * new content under their idempotency keys. The old requests can still reach the server minutes later: the
 * server then takes them for repeats and doesn't store the old content.
 */
export async function sendWithOlderKeys<Result>(
  client: Client,
  action: PendingSyncAction,
  send: () => Promise<Result>,
): Promise<Result> {
  // Ignores health data, because the server merges it, and the requests are large.
  const recordKey = isHealthDataSyncAction(action.kind) ? null : getRecordKey(action)
  if (recordKey === null) return send()

  const { body, createdAt, idempotencyKey, kind } = action
  const writes = loadUnansweredWrites().filter(write => write.recordKey === recordKey)
  const olderWrites = writes.filter(
    write => write.idempotencyKey !== idempotencyKey && !isNewer(write, createdAt),
  )
  for (const older of olderWrites)
    await tryOlderKey(client, withResultPart(action, older), older.idempotencyKey)

  const resultPart = kind === 'competition-result' && { resultPart: body }
  addUnansweredWrite({ recordKey, idempotencyKey, createdAt, ...resultPart })
  try {
    const result = await send()
    removeUnansweredWrites([idempotencyKey, ...olderWrites.map(write => write.idempotencyKey)])
    return result
  } catch (error) {
    // Keeps the write if an earlier attempt got no response, because the server has only refused the last one.
    const isRepeated = writes.some(write => write.idempotencyKey === idempotencyKey)
    if (isRefusal(error) && !isRepeated) removeUnansweredWrites([idempotencyKey])
    throw error
  }
}

/** Sends a write, by default under its own idempotency key. */
export function sendRequest(
  client: Client,
  action: PendingSyncAction,
  idempotencyKey = action.idempotencyKey,
): Promise<unknown> {
  const { endpoint, method, body } = unpackQueuedSamples(action)
  return withTimeout(client.request(endpoint, { method, body: JSON.stringify(body), idempotencyKey }))
}

/** Adds the values of an older part of a competition result, which another tab may still be sending. */
function withResultPart(action: PendingSyncAction, { resultPart }: UnansweredWrite): PendingSyncAction {
  return isRecord(resultPart) ? { ...action, body: mergeResultParts([resultPart], action.body) } : action
}

/** Sends a write under an older key. Ignores a refusal. Throws if the server may not know the key yet. */
async function tryOlderKey(client: Client, action: PendingSyncAction, olderKey: string): Promise<void> {
  try {
    await sendRequest(client, action, olderKey)
    removeUnansweredWrites([olderKey])
  } catch (error) {
    // An error of another type means that the body of the response was invalid.
    const isAnswered = !(error instanceof MobileApiError) || error.statusCode !== null
    const isGivenUp = isAnswered && action.attempts >= MAX_ATTEMPTS_WITH_SERVER_ERROR
    if (!isFinalRefusal(error) && !isGivenUp) throw error
  }
}

/**
 * True if the write was created after this time, for example in another tab. Ignores a timestamp in the future,
 * because the device clock was wrong when it was stored.
 */
function isNewer(write: UnansweredWrite, createdAt: string): boolean {
  const time = Date.parse(write.createdAt)
  return time > Date.parse(createdAt) && time <= Date.now()
}

function loadUnansweredWrites(): UnansweredWrite[] {
  const stored = readJson(STORAGE_KEY, null)
  return Array.isArray(stored) ? stored.filter(isUnansweredWrite) : []
}

function isUnansweredWrite(value: unknown): value is UnansweredWrite {
  return (
    isRecord(value) &&
    [value['recordKey'], value['idempotencyKey'], value['createdAt']].every(text => typeof text === 'string')
  )
}

/** Stores the write before it is sent, because the app can be closed before the response arrives. */
function addUnansweredWrite(added: UnansweredWrite): void {
  const others = loadUnansweredWrites().filter(write => write.idempotencyKey !== added.idempotencyKey)
  tryToStore(() => writeJson(STORAGE_KEY, [...others, added]))
}

function removeUnansweredWrites(keys: readonly string[]): void {
  const remaining = loadUnansweredWrites().filter(write => !keys.includes(write.idempotencyKey))
  tryToStore(() => writeJson(STORAGE_KEY, remaining))
}
