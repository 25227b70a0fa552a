// Helpers for tests of the queue: they create writes, and send them to a client with simulated responses.

import { afterEach, beforeEach, vi } from 'vitest'
import { MobileApiError, type RequestOptions } from '../src/api/request'
import { flushSyncQueue, type SyncFlushOptions } from '../src/sync/flush'
import { createPendingAction } from '../src/sync/pending-action'
import type { PendingSyncAction, SyncActionKind } from '../src/types/sync'
import { WebStorage } from './app/web-storage'

export const NOW = Date.parse('2026-03-11T08:00:00Z')

export function write(
  kind: SyncActionKind,
  body: object = {},
  owner = 'u1',
  role = 'athlete',
): PendingSyncAction {
  return createPendingAction(kind, body, owner, role)
}

export const readiness = (painLevel: number, entryDate = '2026-03-11') =>
  write('readiness', { entryDate, painLevel })
export const healthDay = (entryDate = '2026-03-11') =>
  write('device-health', { entryDate, provider: 'apple-health' })
export const report = () => write('execution', { assignedPlanId: 'p1', assignedBlockId: 'b1' })
export const RESULT = { id: 'r1', athleteId: 'a1', notes: '', assignedPlanId: 'p1', assignedBlockId: 'b1' }

/**
 * Creates a client that returns the next of these responses for each request, and the last one for all
 * further requests.
 */
export function clientWith(...responses: ((body: unknown) => unknown)[]) {
  const sentKeys: string[] = []
  const request = async (_path: string, options?: RequestOptions) => {
    sentKeys.push(options?.idempotencyKey ?? '')
    const respond = responses.length > 1 ? responses.shift() : responses[0]
    return respond?.(options?.body)
  }
  return { sentKeys, request: request as <Result>(path: string, options?: RequestOptions) => Promise<Result> }
}

export const accept = () => ({ result: RESULT })
export const fail =
  (statusCode: number | null, message = 'Отказ') =>
  () => {
    throw new MobileApiError(message, statusCode)
  }

export function flush(client: ReturnType<typeof clientWith>, options: Partial<SyncFlushOptions> = {}) {
  return flushSyncQueue(client, 'u1', 'athlete', {
    healthDataConsentGranted: true,
    now: NOW,
    ...options,
  })
}

/** Creates a response that arrives when the test calls `resolve`. */
export function createDelayedResponse() {
  let resolve = (_response: unknown) => {}
  const response = new Promise(resolvePromise => {
    resolve = resolvePromise
  })
  return { respond: () => response, resolve }
}

/** Gives each test an empty local storage, and restores the real clock after the test. */
export function setUpStorage(): WebStorage {
  const storage = new WebStorage()
  beforeEach(() => {
    storage.clear()
    Object.assign(storage, { isFull: false, room: Number.POSITIVE_INFINITY })
    vi.stubGlobal('localStorage', storage)
  })
  afterEach(() => {
    vi.unstubAllGlobals()
    vi.useRealTimers()
  })
  return storage
}
