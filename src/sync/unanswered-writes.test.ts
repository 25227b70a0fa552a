/*
 * Checks how sendWithOlderKeys reuses the idempotency keys of writes that got no response. Helpers
 * create writes with rising creation times, send them in sequence through a fake client with
 * scripted statuses, and log each request as content plus key. Unanswered writes pass from one
 * call to the next through the stubbed localStorage, so the order of the calls decides which keys
 * count as older.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { WebStorage } from '../../tests/app/web-storage'
import { MobileApiError, type RequestOptions } from '../api/request'
import type { PendingSyncAction } from '../types/sync'
import { createPendingAction } from './pending-action'
import { sendWithOlderKeys } from './unanswered-writes'

type Status = number | 'invalid body' | null

beforeEach(() => {
  vi.useFakeTimers({ now: Date.parse('2026-03-11T08:00:00Z') })
  // A new storage for each test keeps unanswered writes of one test from adding requests to the
  // next.
  vi.stubGlobal('localStorage', new WebStorage())
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

/** Creates a readiness entry one second after the previous one. */
function createEntry(name: string, change: Partial<PendingSyncAction> = {}): PendingSyncAction {
  // Without this step all entries would share one createdAt under the fake clock, and none would
  // count as newer than another.
  vi.advanceTimersByTime(1000)
  const action = createPendingAction('readiness', { entryDate: '2026-03-11', name }, 'u1', 'athlete')
  // The name serves as both content and key, so "new as old" means new content under the old key.
  return { ...action, idempotencyKey: name, ...change }
}

/**
 * Sends the writes one after another. The requests get these statuses: null means no response, a missing status
 * means 200. Returns the content and the key of each request.
 */
async function send(writes: readonly PendingSyncAction[], statuses: readonly Status[]): Promise<string[]> {
  const requests: string[] = []
  const request = async (_path: string, { body = '', idempotencyKey }: RequestOptions = {}) => {
    // Read before the push below, so the first request takes statuses[0].
    const status = statuses[requests.length]
    requests.push(`${JSON.parse(body).name} as ${idempotencyKey}`)
    if (status === 'invalid body') throw new SyntaxError()
    if (status !== undefined && status !== 200) throw new MobileApiError('', status)
  }
  const client = { request: request as Parameters<typeof sendWithOlderKeys>[0]['request'] }
  for (const write of writes) {
    const { body, idempotencyKey } = write
    const sendWrite = () => request('', { body: JSON.stringify(body), idempotencyKey })
    // sendWithOlderKeys rethrows failures; swallowing them here lets the next write go out, as in
    // a real queue.
    await sendWithOlderKeys(client, write, sendWrite).catch(() => {})
  }
  return requests
}

it.each<[string[], string, Status[]]>([
  [['new as old', 'new as new'], 'got no response', [null]],
  [['new as old', 'new as new'], 'got a server error', [504]],
  [['new as new'], 'was accepted', [200]],
  [['new as new'], 'was refused', [409]],
  [['new as old', 'new as new'], 'got no response, and the request with its key is refused', [null, 409]],
  [['new as old'], 'got no response, nor does the request with its key', [null, null]],
])('sends the content and key %j if the older write %s', async (expected, _case, statuses) => {
  const requests = await send([createEntry('old'), createEntry('new')], statuses)
  // Drops the first request, which is the old write under its own key.
  expect(requests.slice(1)).toEqual(expected)
})

it('uses an older key only until the server has responded to it', async () => {
  const [old, newer, newest] = [createEntry('old'), createEntry('newer'), createEntry('newest')]
  // The second request fails under the old key, so newer is not sent under its own key until the
  // retry gets a 200 for old. That last send gets no response, which makes newer the older key for
  // newest.
  expect(await send([old, newer, newer, newest], [null, null, 200, null])).toEqual([
    'old as old',
    'newer as old',
    'newer as old',
    'newer as newer',
    'newest as newer',
    'newest as newest',
  ])
})

it.each<Status>([500, 'invalid body'])(
  'sends a write after three failed attempts even if the response to an older key is always: %s',
  async status => {
    // Three attempts reach the limit, so an answered failure no longer blocks the write's own key.
    const [old, newer] = [createEntry('old'), createEntry('newer', { attempts: 3 })]
    expect(await send([old, newer], [status, status])).toContain('newer as newer')
  },
)

it('does not use the key of a newer write that another tab is sending', async () => {
  const [old, newer] = [createEntry('old'), createEntry('newer')]
  // The newer write is stored as unanswered, but its later createdAt excludes it when old is sent.
  expect(await send([newer, old], [null])).toEqual(['newer as newer', 'old as old'])
})

it('keeps the values of an older part of a competition result when it uses the key of this part', async () => {
  const createPart = (values: object) => {
    const result = { competitionPlanId: 'cup', finalPlace: null, weightAtWeighIn: null, ...values }
    return createPendingAction('competition-result', result, 'u1', 'coach')
  }
  const sent: unknown[] = []
  const request = async (_path: string, { body = '' }: RequestOptions = {}) =>
    void sent.push(JSON.parse(body))
  const client = { request: request as Parameters<typeof sendWithOlderKeys>[0]['request'] }

  // Another tab still waits for the response to the weight.
  sendWithOlderKeys(client, createPart({ weightAtWeighIn: 74 }), () => new Promise(() => {}))
  await sendWithOlderKeys(client, createPart({ finalPlace: 2 }), async () => 'accepted')
  // Only the request under the older key passes through this client, since both own sends are
  // stubs. The null weight of the newer part does not overwrite 74.
  expect(sent).toEqual([{ competitionPlanId: 'cup', finalPlace: 2, weightAtWeighIn: 74 }])
})
