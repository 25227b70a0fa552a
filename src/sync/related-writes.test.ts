/*
 * Checks how queued, refused and directly sent writes of one record affect each other. Most tests
 * fill the stored queue, send another write directly or flush the queue, and then look at what is
 * left and which idempotency keys were sent. Age is judged in two ways: by `createdAt` when writes
 * are compared, and by position in the queue when `hasNewerWrite` picks the one to send. Tests
 * with fixed creation times also fix the clock, because `isOlderThan` ignores times that lie in
 * the future.
 */
import { describe, expect, it, vi } from 'vitest'
import {
  accept,
  clientWith,
  createDelayedResponse,
  fail,
  flush,
  healthDay,
  NOW,
  readiness,
  setUpStorage,
  write,
} from '../../tests/queued-writes'
import { loadQueue, saveQueue } from '../storage/local-store'
import { queueInterruptedWrites, sendDirectly } from './direct-write'
import { flushSyncQueue } from './flush'
import { storeInFlightWrites } from './in-flight-writes'
import { enqueueAction, enqueueActions } from './queue-changes'

const storage = setUpStorage()

it('keeps a coach response that is refused while a newer one is in flight', async () => {
  vi.useFakeTimers({ now: NOW })
  // A coach response has no record key. Two of them belong together through the same user, plan
  // and a shared block, and only if both have `known`.
  const createResponse = (createdAt: string) => ({
    ...write('coach-diary', { assignedPlanId: 'p1', assignedBlockIds: ['b1'] }, 'u1', 'coach'),
    known: { athleteId: 'a1', day: '2026-03-11', version: null },
    createdAt,
  })
  const first = createResponse('2026-03-11T07:00:00.000Z')
  enqueueAction(first)
  // The callback runs while the newer response is in flight and stores the refusal of the first
  // one at that moment. The user hasn't seen this refusal yet, so the newer response must not
  // remove it, although both are about block b1.
  await sendDirectly(clientWith(accept), createResponse('2026-03-11T07:05:00.000Z'), async () =>
    saveQueue([{ ...first, status: 'invalid' }]),
  )
  expect(loadQueue()).toHaveLength(1)
})

describe('several writes of one record', () => {
  it('removes older writes from the queue if a newer one is accepted directly', async () => {
    // The first two share the day of the direct write, one pending and one refused. The third has
    // another day and therefore another record key, so it must survive and be the only one that is
    // sent.
    const [older, refused, otherDay] = [readiness(1), readiness(2), readiness(3, '2026-03-10')]
    enqueueActions([older, { ...refused, status: 'invalid' }, otherDay])
    await sendDirectly(clientWith(accept), readiness(4), async () => 'accepted')
    const client = clientWith(accept)
    expect((await flush(client)).queue).toEqual([])
    expect(client.sentKeys).toEqual([otherDay.idempotencyKey])
  })

  it('keeps the newer write in the queue if an older one is accepted directly', async () => {
    vi.useFakeTimers({ now: NOW })
    const [older, newer] = [readiness(1), { ...readiness(2), createdAt: '2026-03-11T07:05:00.000Z' }]
    enqueueAction(newer)
    await sendDirectly(
      clientWith(accept),
      { ...older, createdAt: '2026-03-11T07:00:00.000Z' },
      async () => 'accepted',
    )
    // The queued write was created five minutes after the accepted one, so the server doesn't have
    // its data yet. Removing it would lose the user's latest entry.
    expect(loadQueue()).toEqual([newer])
  })

  it('queues an older part of a competition result before a newer one', async () => {
    vi.useFakeTimers({ now: NOW })
    const part = (body: object, createdAt: string) => ({
      ...write('competition-result', { competitionPlanId: 'cup', ...body }),
      createdAt,
    })
    const newer = part({ weightAtWeighIn: 71 }, '2026-03-11T07:05:00.000Z')
    const older = part({ weightAtWeighIn: 70, finalPlace: 2 }, '2026-03-11T07:00:00.000Z')
    enqueueAction(newer)
    // The older part goes in front although it was added last. Behind the newer one it would pass
    // for the latest entry, and its weight of 70 would win over 71.
    expect(enqueueAction(older)).toEqual([older, newer])
  })

  it('removes the copies that a second tab queues while a direct write is in flight', async () => {
    const [older, sent] = [readiness(1), readiness(2)]
    storeInFlightWrites([{ ...older, createdAt: '2026-03-11T07:00:00.000Z' }])
    await sendDirectly(
      clientWith(accept),
      { ...sent, known: { athleteId: 'a1', day: '2026-03-11', version: null } },
      async () => {
        // Acts as a second tab that takes the writes in flight for interrupted ones and queues
        // both. After the answer, the copy of `sent` must go because it was accepted, and the
        // older write because a newer one replaced it.
        queueInterruptedWrites()
        expect(loadQueue()).toHaveLength(2)
      },
    )
    expect(loadQueue()).toEqual([])
  })

  it('does not send an older write that could not be removed from the full storage', async () => {
    const [older, otherDay] = [readiness(1), readiness(3, '2026-03-10')]
    enqueueAction(older)
    storage.isFull = true
    // The server has accepted the write, so the failure to update the queue must not be reported
    // as a failure of the write.
    expect(await sendDirectly(clientWith(accept), readiness(4), async () => 'accepted')).toBe('accepted')
    storage.isFull = false
    enqueueAction(otherDay)
    const client = clientWith(accept)
    await flush(client)
    // The older write was still stored when the space ran out. Sending it now would overwrite the
    // accepted value, because the server keeps what arrives last.
    expect(client.sentKeys).toEqual([otherDay.idempotencyKey])
  })

  it('sends only the newest write and removes the older ones with it', async () => {
    const [older, newer] = [readiness(1), readiness(2)]
    enqueueActions([older, newer])
    const client = clientWith(fail(503), accept)
    // The older write stays untouched while the newer one fails, since nothing has replaced it on
    // the server yet. The retry uses the same idempotency key as the first attempt.
    expect((await flush(client)).queue).toMatchObject([older, { id: newer.id, attempts: 1 }])
    expect((await flush(client)).queue).toEqual([])
    expect(client.sentKeys).toEqual([newer.idempotencyKey, newer.idempotencyKey])
  })

  it('removes refused writes if a newer write of the record is accepted', async () => {
    enqueueActions([
      { ...healthDay(), status: 'invalid' },
      { ...readiness(1), status: 'invalid' },
    ])
    // `enqueueActions` doesn't remove refused health data, so this one has to go when the newer
    // day is accepted. The refused readiness report already goes when its successor is queued.
    await sendDirectly(clientWith(accept), healthDay(), async () => 'accepted')
    enqueueAction(readiness(2))
    expect((await flush(clientWith(accept))).queue).toEqual([])
  })

  it.each([
    ['keeps a refused day of a health store until all of its workouts are accepted', 'apple-health', 1],
    ['removes a refused day of a watch, because the watch still has the other workouts', 'direct-watch', 0],
  ])('%s', async (_, provider, remainingCount) => {
    const day = (...ids: string[]) =>
      write('device-workouts', {
        entryDate: '2026-03-11',
        provider,
        workouts: ids.map(sourceWorkoutId => ({ sourceWorkoutId })),
      })
    enqueueAction({ ...day('morning', 'evening'), status: 'invalid' })
    // The accepted day lacks "morning". For a health store the refused day is then the last place
    // that holds this workout, so it stays. Data of a linked watch counts as contained without
    // comparing workouts.
    await sendDirectly(clientWith(accept), day('evening'), async () => 'accepted')
    expect(loadQueue()).toHaveLength(remainingCount)
    // Now both ids are covered, and their order doesn't matter.
    await sendDirectly(clientWith(accept), day('evening', 'morning'), async () => 'accepted')
    expect(loadQueue()).toEqual([])
  })

  it('merges the queued parts of a competition result, but not a refused part with other fields', async () => {
    const part = (body: object) =>
      write('competition-result', { competitionPlanId: 'cup', ...body }, 'u1', 'coach')
    const refused = { ...part({ weightAfter: 740, coachNotes: 'Лёгкий' }), status: 'invalid' as const }
    const parts = [
      part({ finalPlace: 3, weightAtWeighIn: 74 }),
      part({ finalPlace: 2, weightAtWeighIn: null }),
    ]
    // Stores the queue directly, so that the rules for adding writes don't change it before the
    // flush.
    saveQueue([refused, ...parts])
    const bodies: unknown[] = []
    const client = clientWith(body => bodies.push(JSON.parse(String(body))))
    const result = await flushSyncQueue(client, 'u1', 'coach', {
      healthDataConsentGranted: true,
    })
    // Both parts go out as one request. The later place 2 replaces 3, but the later null doesn't
    // erase the weight of 74.
    expect(bodies).toEqual([{ competitionPlanId: 'cup', finalPlace: 2, weightAtWeighIn: 74 }])
    // The merged result has neither `weightAfter` nor `coachNotes`, so removing the refused part
    // would lose them.
    expect(result.queue).toEqual([refused])
  })

  it('replaces a refused part of a competition result by a new part with the same fields', () => {
    const part = (weightAfter: number) =>
      write('competition-result', { competitionPlanId: 'cup', weightAfter }, 'u1', 'coach')
    saveQueue([{ ...part(740), status: 'invalid' }])
    const corrected = part(74)
    // The new part contains the same field, so 74 replaces the refused 740 as soon as it is
    // queued, before anything is sent.
    expect(enqueueAction(corrected)).toEqual([corrected])
  })

  it('never sends a direct and a queued write at the same time', async () => {
    const older = healthDay()
    enqueueAction(older)
    const queued = createDelayedResponse()
    const client = clientWith(queued.respond)
    const flushing = flush(client)
    const direct = createDelayedResponse()
    const send = vi.fn(direct.respond)
    const directWrite = sendDirectly(clientWith(accept), healthDay(), send)
    // Gives the direct write a chance to start, so that the next check would notice if it didn't
    // wait for the queued one.
    await Promise.resolve()
    expect(send).not.toHaveBeenCalled()
    queued.resolve(undefined)
    await flushing

    enqueueAction(healthDay())
    // Now the roles are swapped: the direct write is still waiting for its answer, so the flush
    // must leave the same record alone and sends nothing.
    expect((await flush(client)).syncedCount).toBe(0)
    direct.resolve('accepted')
    expect(await directWrite).toBe('accepted')
  })
})
