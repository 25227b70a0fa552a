/*
 * Tests how writes enter, leave and keep their order in the stored queue, including when storage
 * runs out. Writes arrive by three routes: queued by the user, failed after a direct send, or
 * recovered from in-flight copies by `queueInterruptedWrites`. The tests mostly compare the whole
 * queue, so a lost, doubled or misplaced write shows up.
 */
import { describe, expect, it, vi } from 'vitest'
import {
  accept,
  clientWith,
  createDelayedResponse,
  flush,
  healthDay,
  NOW,
  readiness,
  report,
  setUpStorage,
  write,
} from '../../tests/queued-writes'
import { loadQueue } from '../storage/local-store'
import type { PendingSyncAction } from '../types/sync'
import { queueInterruptedWrites, sendDirectly } from './direct-write'
import { storeInFlightWrites } from './in-flight-writes'
import {
  coalescePendingSyncActions,
  discardInvalidQueuedAction,
  enqueueAction,
  enqueueActions,
  retryQueuedAction,
} from './queue-changes'

/**
 * Tests set `isFull` or `room` on this object to make saving fail.
 */
const storage = setUpStorage()

describe('the stored queue', () => {
  it('adds none of the reports of one save if the storage is full', () => {
    const pending = readiness(1)
    enqueueAction(pending)
    storage.isFull = true
    expect(() => enqueueActions([report(), report()])).toThrow()
    expect(loadQueue()).toEqual([pending])
  })

  it('removes days that are still on the watch to make room for typed input, but not for another day', () => {
    const watchDay = (day: number) =>
      write('device-health', { entryDate: `2026-03-0${day}`, provider: 'direct-watch', x: 'x'.repeat(5000) })
    const days = [watchDay(1), watchDay(2)]
    enqueueActions(days)
    // The three writes carry 14,000 characters of filler, too many for this room. Without the
    // older day 9,000 remain, so removing `days[0]` is enough.
    storage.room = 12_000
    const typed = write('execution', { notes: 'x'.repeat(4000) })
    expect(enqueueAction(typed)).toEqual([days[1], typed])
    expect(loadQueue()).toEqual([days[1], typed])

    // Typed input and one watch day carry 9,000 characters together, which is again too much. The
    // new day is refused with an error, and the typed input must survive.
    storage.room = 7000
    expect(() => enqueueAction(watchDay(3))).toThrow('Они остались на часах.')
    expect(loadQueue()).toEqual([typed])
  })

  it('sends the other writes if a field of one write is missing or has a wrong type', async () => {
    // `lastStatusCode` is added because a newly created write lacks it, and the loop damages only
    // the fields that it finds here.
    const intact = { ...readiness(1, '2026-03-10'), lastStatusCode: null }
    for (const field of Object.keys(intact)) {
      for (const value of [undefined, null, 7, 'text', {}]) {
        const damaged = { ...readiness(2), [field]: value }
        // Writes the raw text, past the queue functions. JSON.stringify drops a field that is
        // undefined, so that round tests a missing field.
        storage.setItem('kaldrin.mobile.syncQueue', JSON.stringify([damaged, intact]))
        const client = clientWith(accept)
        await flush(client)
        expect(client.sentKeys, `${field}: ${value}`).toContain(intact.idempotencyKey)
      }
    }
  })

  it('contains a failed write only one time if another tab has queued it as interrupted', async () => {
    const known = { athleteId: 'a1', day: '2026-03-11', version: null }
    const sent = { ...readiness(1), known }
    const response = createDelayedResponse()
    // Not awaited, so the write is still in flight when `queueInterruptedWrites` runs, as it could
    // in another tab.
    const writing = sendDirectly(clientWith(accept), sent, response.respond)
    queueInterruptedWrites()
    expect(loadQueue()).toEqual([sent])
    response.resolve(undefined)
    await writing
    // The id is already in the queue, so the failed write replaces that copy and brings its
    // attempt count along.
    expect(enqueueAction({ ...sent, attempts: 1 })).toEqual([{ ...sent, attempts: 1 }])
  })

  // An empty time gives `2026-03-11T:00.000Z`, which can't be parsed.
  const createdAt = (time: string) => ({ createdAt: `2026-03-11T${time}:00.000Z` })
  // The number is the expected index of a write from 07:00. The other write is from 07:05 unless
  // the last column changes it.
  it.each<[string, number, Partial<PendingSyncAction>]>([
    ['before a newer write', 0, {}],
    ['before a newer write that was refused', 0, { status: 'invalid' }],
    ['behind a write of the same time', 1, createdAt('07:00')],
    ['behind a write with an invalid time', 1, createdAt('')],
    ['behind a write with a time in the future', 1, createdAt('09:00')],
    ['behind a write of another user', 1, { ownerUserId: 'u2' }],
    ['behind a write of another day', 1, { body: { entryDate: '2026-03-10' } }],
  ])('adds an interrupted write %s', (_case, index, change) => {
    vi.useFakeTimers({ now: NOW })
    const late = { ...readiness(1), ...createdAt('07:00') }
    enqueueAction({ ...readiness(2), ...createdAt('07:05'), ...change })
    // `indexOf` compares by identity, so the returned queue must hold the very object that was
    // passed in.
    expect(enqueueAction(late).indexOf(late)).toBe(index)
    expect(loadQueue()).toHaveLength(2)
  })

  // In the second case `void` queues the write before `flush` starts and passes undefined as its
  // second argument.
  it.each([
    [
      'directly',
      (write: PendingSyncAction) => sendDirectly(clientWith(accept), write, async () => 'accepted'),
    ],
    ['from the queue', (write: PendingSyncAction) => flush(clientWith(accept), void enqueueAction(write))],
  ])(
    'does not get an interrupted write if the server has accepted a newer one that was sent %s',
    async (_, send) => {
      vi.useFakeTimers({ now: NOW })
      const [old, newest] = [
        { ...readiness(1), ...createdAt('07:00') },
        { ...readiness(3), ...createdAt('07:10') },
      ]
      const otherDay = { ...readiness(1, '2026-03-10'), ...createdAt('07:00') }
      // Shares one stored list with `otherDay`, so deleting the old write must leave the rest of
      // that list intact.
      storeInFlightWrites([old, otherDay])
      storeInFlightWrites([newest])
      // The accepted write is from 07:05. It supersedes the one from 07:00 for its day, but not
      // the one from 07:10 or the other day's.
      await send({ ...readiness(2), ...createdAt('07:05') })
      queueInterruptedWrites()
      expect(loadQueue()).toEqual([otherDay, newest])
    },
  )

  it('replaces the pending write of the same day and source of health data, but not a refused one', () => {
    const [first, second, refused, otherDay] = [
      healthDay(),
      healthDay(),
      healthDay(),
      healthDay('2026-03-10'),
    ]
    // The refused write has the same day and source but stays first. `second` takes the place of
    // `first` instead of going to the end.
    const queue = [{ ...refused, status: 'invalid' as const }, first, otherDay]
    expect(coalescePendingSyncActions(queue, second)).toEqual([queue[0], second, otherDay])
  })

  it('lets only the owner retry a pending write and discard a refused one', () => {
    const pending = { ...healthDay(), nextAttemptAt: '2026-03-11T09:00:00.000Z' }
    const refused: PendingSyncAction = { ...readiness(1), status: 'invalid' }
    enqueueActions([pending, refused])
    expect(retryQueuedAction(pending.id, 'u2', 'athlete')).toBe(false)
    expect(retryQueuedAction(pending.id, 'u1', 'coach')).toBe(false)
    expect(retryQueuedAction(refused.id, 'u1', 'athlete')).toBe(false)
    expect(discardInvalidQueuedAction(pending.id, 'u1')).toBe(false)
    expect(discardInvalidQueuedAction(refused.id, 'u2')).toBe(false)
    expect(loadQueue()).toEqual([pending, refused])

    expect(retryQueuedAction(pending.id, 'u1', 'athlete')).toBe(true)
    expect(discardInvalidQueuedAction(refused.id, 'u1')).toBe(true)
    // A retry only clears the waiting time. The write stays queued until a flush sends it.
    expect(loadQueue()).toEqual([{ ...pending, nextAttemptAt: null }])
  })
})
