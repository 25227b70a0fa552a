import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { WebStorage } from '../../tests/app/web-storage'
import { diaryEntryOf } from '../../tests/records'
import { MobileApiError, type RequestOptions, TIME_OUT_MESSAGE } from '../api/request'
import { serializeCoachDiaryResponse } from '../lib/diary/coach-diary-response'
import { loadQueue, saveQueue } from '../storage/local-store'
import type { PendingSyncAction, SyncActionKind } from '../types/sync'
import { queueInterruptedWrites, sendDirectly } from './direct-write'
import { flushSyncQueue, type SyncFlushOptions } from './flush'
import { storeInFlightWrites } from './in-flight-writes'
import { createPendingAction } from './pending-action'
import {
  coalescePendingSyncActions,
  discardInvalidQueuedAction,
  enqueueAction,
  enqueueActions,
  retryQueuedAction,
} from './queue-changes'

const NOW = Date.parse('2026-03-11T08:00:00Z')

let storage: WebStorage

beforeEach(() => {
  storage = new WebStorage()
  vi.stubGlobal('localStorage', storage)
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

function write(kind: SyncActionKind, body: object = {}, owner = 'u1', role = 'athlete'): PendingSyncAction {
  return createPendingAction(kind, body, owner, role)
}

const readiness = (painLevel: number, entryDate = '2026-03-11') =>
  write('readiness', { entryDate, painLevel })
const healthDay = (entryDate = '2026-03-11') =>
  write('device-health', { entryDate, provider: 'apple-health' })
const report = () => write('execution', { assignedPlanId: 'p1', assignedBlockId: 'b1' })
const RESULT = { id: 'r1', athleteId: 'a1', notes: '', assignedPlanId: 'p1', assignedBlockId: 'b1' }

/** Returns the next of these responses for each request, and the last one for all further requests. */
function clientWith(...responses: ((body: unknown) => unknown)[]) {
  const sentKeys: string[] = []
  const request = async (_path: string, options?: RequestOptions) => {
    sentKeys.push(options?.idempotencyKey ?? '')
    const respond = responses.length > 1 ? responses.shift() : responses[0]
    return respond?.(options?.body)
  }
  return { sentKeys, request: request as <Result>(path: string, options?: RequestOptions) => Promise<Result> }
}

const accept = () => ({ result: RESULT })
const fail =
  (statusCode: number | null, message = 'Отказ') =>
  () => {
    throw new MobileApiError(message, statusCode)
  }

function flush(client: ReturnType<typeof clientWith>, options: Partial<SyncFlushOptions> = {}) {
  return flushSyncQueue(client, 'u1', 'athlete', {
    healthDataConsentGranted: true,
    now: NOW,
    ...options,
  })
}

/** A response that arrives when the test calls `resolve`. */
function createDelayedResponse() {
  let resolve = (_response: unknown) => {}
  const response = new Promise(resolvePromise => {
    resolve = resolvePromise
  })
  return { respond: () => response, resolve }
}

describe('flushSyncQueue', () => {
  it.each([
    ['removes a report that the server has accepted', accept, null],
    [
      'keeps a report if the response is about another block',
      () => ({ result: { ...RESULT, assignedBlockId: 'b2' } }),
      'pending',
    ],
    ['keeps a report if the response is not JSON', () => JSON.parse('<html>'), 'pending'],
    ['keeps a report if there is no connection', fail(null), 'pending'],
    ['keeps a report if the login session has expired', fail(401), 'pending'],
    ['keeps a report if the server has an error', fail(503), 'pending'],
    ['marks a report as invalid after a conflict', fail(409), 'invalid'],
    [
      'marks a report as invalid if the server refuses the role of the user',
      fail(500, 'Only athlete accounts can submit execution tracking'),
      'invalid',
    ],
  ])('%s', async (_name, respond, status) => {
    enqueueAction(report())
    const result = await flush(clientWith(respond))
    expect(result.queue[0]?.status ?? null).toBe(status)
    expect(result.queue).toEqual(loadQueue())
    expect([result.syncedCount, result.invalidatedCount]).toEqual([
      Number(status === null),
      Number(status === 'invalid'),
    ])
    expect(result.executionAcknowledgements.map(({ result }) => result)).toEqual(
      status === null ? [RESULT] : [],
    )
  })

  it('postpones health data by 1, 5, 15 and then 60 minutes after each failure', async () => {
    enqueueAction(healthDay())
    let now = NOW
    for (const minutes of [1, 5, 15, 60, 60]) {
      const result = await flush(clientWith(fail(503)), { now })
      expect(result.healthFailedCount).toBe(1)
      expect(Date.parse(loadQueue()[0]?.nextAttemptAt ?? '')).toBe(now + minutes * 60_000)
      expect(await flush(clientWith(), { now })).toMatchObject({ deferredCount: 1, healthDeferredCount: 1 })
      now += minutes * 60_000
    }
  })

  it('sends health data without waiting if its next attempt was set while the device clock was wrong', async () => {
    enqueueAction(healthDay())
    await flush(clientWith(fail(503)), { now: NOW + 86_400_000 })
    expect(await flush(clientWith(accept), { now: NOW })).toMatchObject({ healthSyncedCount: 1 })
  })

  it('sends and removes only writes of the current user and role, and health data only with consent', async () => {
    const other = write('readiness', { entryDate: '2026-03-11' }, 'u2')
    const coachNote = write('coach-diary', {}, 'u1', 'coach')
    const blocked = healthDay()
    const own = readiness(1)
    enqueueActions([other, coachNote, own, blocked])
    const client = clientWith(accept)
    // Without the consent option, health data stays in the queue.
    const withoutConsentOption = await flushSyncQueue(client, 'u1', 'athlete', { healthDataOnly: true })
    expect(withoutConsentOption).toMatchObject({
      healthDeferredCount: 1,
      queue: [other, coachNote, own, blocked],
    })
    const withoutConsent = await flush(client, { healthDataOnly: true, healthDataConsentGranted: false })
    expect(withoutConsent).toMatchObject({ consentBlockedCount: 1, queue: [other, coachNote, own] })
    expect(await flush(client)).toMatchObject({ syncedKinds: ['readiness'], queue: [other, coachNote] })
    expect(client.sentKeys).toEqual([own.idempotencyKey])
  })

  it('sends neither replaced nor new writes if the queue changes during a request', async () => {
    const [first, replaced, added, replacement] = [report(), healthDay(), readiness(1), healthDay()]
    enqueueActions([first, replaced])
    const delayed = createDelayedResponse()
    const client = clientWith(delayed.respond, accept)
    const flushing = flush(client)
    enqueueAction(added)
    enqueueAction(replacement)
    delayed.resolve({ result: RESULT })
    const result = await flushing
    expect(result.queue).toEqual([replacement, added])
    expect(result.executionAcknowledgements).toEqual([{ action: first, result: RESULT }])
    expect(client.sentKeys).toEqual([first.idempotencyKey])
  })

  it('sends no more health data if the queue is emptied during a request', async () => {
    const days = ['2026-03-09', '2026-03-10', '2026-03-11'].map(day => healthDay(day))
    enqueueActions(days)
    const delayed = createDelayedResponse()
    const client = clientWith(delayed.respond)
    const flushing = flush(client)
    saveQueue([])
    delayed.resolve(undefined)
    expect((await flushing).queue).toEqual([])
    expect(client.sentKeys).toEqual([days[0]?.idempotencyKey])
  })

  it('does not send a write that another tab marks as a conflict during the conflict check', async () => {
    const checked = { ...readiness(1), known: { athleteId: 'a1', day: '2026-03-11', version: null } }
    enqueueAction(checked)
    const delayed = createDelayedResponse()
    const client = clientWith(delayed.respond, accept)
    const flushing = flush(client)
    saveQueue([{ ...checked, status: 'invalid' }])
    delayed.resolve({ entry: null })
    expect(await flushing).toMatchObject({ syncedCount: 0, queue: [{ status: 'invalid' }] })
  })

  it('stops if the user signs out, and still removes the write that was in flight', async () => {
    enqueueActions([readiness(1), readiness(1, '2026-03-12')])
    let isCurrent = true
    const client = clientWith(() => {
      isCurrent = false
    })
    const result = await flush(client, { isCurrent: () => isCurrent })
    expect(result.queue).toMatchObject([{ body: { entryDate: '2026-03-12' }, attempts: 0 }])
  })

  it('gives up after 120 seconds if the response does not arrive', async () => {
    vi.useFakeTimers({ now: NOW })
    enqueueAction(readiness(1))
    const flushing = flush(clientWith(createDelayedResponse().respond))
    await vi.advanceTimersByTimeAsync(120_000)
    expect((await flushing).queue).toMatchObject([{ attempts: 1, lastStatusCode: null, status: 'pending' }])
  })

  it.each([
    ['a timeout', fail(null, TIME_OUT_MESSAGE)],
    ['a server error', fail(503)],
    ['too many requests', fail(429)],
    ['an expired login session', fail(401)],
  ])('stops after %s, and the next flush sends the other writes first', async (_case, failure) => {
    const [failed, others] = [readiness(1), [readiness(1, '2026-03-12'), healthDay()]]
    enqueueActions([failed, ...others])
    const client = clientWith(failure, accept, accept, failure)
    await flush(client)
    expect(client.sentKeys).toEqual([failed.idempotencyKey])
    expect((await flush(client)).queue).toMatchObject([{ id: failed.id, attempts: 2 }])
    expect(client.sentKeys.slice(1)).toEqual([...others, failed].map(({ idempotencyKey }) => idempotencyKey))
  })

  it('sends writes that have failed before after all others, but keeps the order of a coach’s entries', async () => {
    const known = { athleteId: 'a1', day: '2026-03-11', sessionId: 's1', version: null }
    const createEntry = (attempts: number, notes = '') => ({
      ...write('coach-diary', { assignedPlanId: 'p1', notes }, 'u1', 'coach'),
      attempts,
    })
    const response = {
      decision: 'stop_contact_work',
      message: 'Стоп',
      sourceExecutionResultId: 'r1',
    } as const
    const contactStop = createEntry(0, serializeCoachDiaryResponse(response))
    const createReport = (assignedBlockId: string, attempts: number) => ({
      ...write('execution', { assignedPlanId: 'p1', assignedBlockId }),
      known,
      attempts,
    })
    const [other, result] = [readiness(1), write('competition-result', {}, 'u1', 'coach')]
    const [first, second] = [createEntry(2), createEntry(0)]
    const [failedReport, otherReport] = [createReport('b1', 3), createReport('b2', 1)]
    saveQueue([first, failedReport, second, result, otherReport, { ...other, attempts: 2 }, contactStop])
    const client = clientWith(fail(400))
    for (const role of ['coach', 'athlete']) {
      await flushSyncQueue(client, 'u1', role, { healthDataConsentGranted: true })
    }
    expect(client.sentKeys.filter(Boolean)).toEqual(
      [result, contactStop, first, second, other, otherReport, failedReport].map(({ id }) => id),
    )
  })

  it('saves the queue after every tenth response, and applies the outcomes to the local data before', async () => {
    const days = Array.from({ length: 13 }, (_, day) => readiness(1, `2026-02-${day + 10}`))
    enqueueActions(days)
    const applied: [number, number][] = []
    const delayed = createDelayedResponse()
    const responses = days.slice(0, 12).map((_, index) => (index === 4 ? fail(422) : accept))
    const flushing = flush(clientWith(...responses, delayed.respond), {
      applyOutcomes: ({ syncedCount }) => applied.push([syncedCount, loadQueue().length]),
    })
    await vi.waitFor(() => expect(loadQueue()).toHaveLength(4))
    // Nine accepted writes and a refused one were applied while all 13 writes were still in the queue.
    expect(applied).toEqual([[9, 13]])
    delayed.resolve(undefined)
    expect(await flushing).toMatchObject({ syncedCount: 12, queue: [{ id: days[4]?.id, status: 'invalid' }] })
    expect(applied).toEqual([
      [9, 13],
      [3, 4],
    ])
  })

  it('sends each write only one time if the storage is full', async () => {
    const days = Array.from({ length: 12 }, (_, day) => readiness(1, `2026-02-${day + 10}`))
    enqueueActions([readiness(9, '2026-02-10'), ...days])
    storage.isFull = true
    const client = clientWith(accept)
    await expect(flush(client)).rejects.toThrow('Не удалось сохранить очередь')
    await flush(client).catch(() => {})
    expect(client.sentKeys).toEqual(days.map(({ id }) => id))
  })

  it.each([
    ['sends a coach response after an older one of the same coach, without a conflict', 'no_change', 2, 0],
    [
      'finds a conflict between a coach response and a newer order to stop contact training',
      'stop_contact_work',
      1,
      1,
    ],
  ] as const)('%s', async (_case, decision, syncedCount, invalidatedCount) => {
    const createResponse = (message: string, decided: typeof decision = 'no_change') => {
      const response = { decision: decided, message, sourceExecutionResultId: 'r1' }
      return diaryEntryOf(serializeCoachDiaryResponse(response), ['b1'], { updatedAt: message })
    }
    const entries = [createResponse('1')]
    const known = { athleteId: 'athlete', day: '2026-03-11', version: '1' }
    const createWrite = (body: object, attempts: number) => ({
      ...write('coach-diary', body, 'u1', 'coach'),
      known,
      attempts,
    })
    saveQueue([createWrite(createResponse('2'), 1), createWrite(createResponse('3', decision), 0)])
    const request = async (_path: string, options?: RequestOptions) => {
      if (!options?.body) return { entries: [...entries], results: [] }
      const entry = JSON.parse(options.body)
      entries.push(entry)
      return { entry }
    }
    const client = { request: request as ReturnType<typeof clientWith>['request'] }
    const options = { healthDataConsentGranted: true, storeAfter: 1 }
    const result = await flushSyncQueue(client, 'u1', 'coach', options)
    expect(result).toMatchObject({ syncedCount, invalidatedCount })
  })

  it('finds no conflict with an older readiness entry of the same athlete if its response was lost', async () => {
    const known = { athleteId: 'a1', day: '2026-03-11', version: null }
    const [older, newer] = [readiness(1), readiness(2)]
    enqueueActions([
      { ...older, known },
      { ...newer, known },
    ])
    const entry = { ...older.body, athleteId: 'a1', explanation: [] }
    const client = clientWith(body => (body ? {} : { entry }))
    expect(await flush(client)).toMatchObject({ syncedCount: 1, queue: [] })
  })

  it('keeps an older coach response in the queue if the coach sends a newer one during the conflict check', async () => {
    const createResponse = () => ({
      ...write('coach-diary', { assignedPlanId: 'p1' }, 'u1', 'coach'),
      known: { athleteId: 'a1', day: '2026-03-11', version: null },
    })
    const older = createResponse()
    enqueueAction(older)
    const serverDay = createDelayedResponse()
    const flushing = flushSyncQueue(clientWith(serverDay.respond), 'u1', 'coach', {})
    await sendDirectly(clientWith(accept), createResponse(), async () => 'accepted')
    serverDay.resolve({ entries: [], results: [] })
    expect(await flushing).toMatchObject({ syncedCount: 0, queue: [older] })
  })

  it('waits until an earlier flush has ended', async () => {
    enqueueAction(readiness(1))
    const delayed = createDelayedResponse()
    const client = clientWith(delayed.respond)
    const flushes = [flush(client), flush(client), flush(client)]
    delayed.resolve(undefined)
    const counts = (await Promise.all(flushes)).map(({ syncedCount }) => syncedCount)
    expect([counts, client.sentKeys.length]).toEqual([[1, 0, 0], 1])
  })
})

it('keeps a coach response that is refused while a newer one is in flight', async () => {
  vi.useFakeTimers({ now: NOW })
  const createResponse = (createdAt: string) => ({
    ...write('coach-diary', { assignedPlanId: 'p1', assignedBlockIds: ['b1'] }, 'u1', 'coach'),
    known: { athleteId: 'a1', day: '2026-03-11', version: null },
    createdAt,
  })
  const first = createResponse('2026-03-11T07:00:00.000Z')
  enqueueAction(first)
  await sendDirectly(clientWith(accept), createResponse('2026-03-11T07:05:00.000Z'), async () =>
    saveQueue([{ ...first, status: 'invalid' }]),
  )
  expect(loadQueue()).toHaveLength(1)
})

describe('several writes of one record', () => {
  it('removes older writes from the queue if a newer one is accepted directly', async () => {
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
    expect(enqueueAction(older)).toEqual([older, newer])
  })

  it('removes the copies that a second tab queues while a direct write is in flight', async () => {
    const [older, sent] = [readiness(1), readiness(2)]
    storeInFlightWrites([{ ...older, createdAt: '2026-03-11T07:00:00.000Z' }])
    await sendDirectly(
      clientWith(accept),
      { ...sent, known: { athleteId: 'a1', day: '2026-03-11', version: null } },
      async () => {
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
    expect(await sendDirectly(clientWith(accept), readiness(4), async () => 'accepted')).toBe('accepted')
    storage.isFull = false
    enqueueAction(otherDay)
    const client = clientWith(accept)
    await flush(client)
    expect(client.sentKeys).toEqual([otherDay.idempotencyKey])
  })

  it('sends only the newest write and removes the older ones with it', async () => {
    const [older, newer] = [readiness(1), readiness(2)]
    enqueueActions([older, newer])
    const client = clientWith(fail(503), accept)
    expect((await flush(client)).queue).toMatchObject([older, { id: newer.id, attempts: 1 }])
    expect((await flush(client)).queue).toEqual([])
    expect(client.sentKeys).toEqual([newer.idempotencyKey, newer.idempotencyKey])
  })

  it('removes refused writes if a newer write of the record is accepted', async () => {
    enqueueActions([
      { ...healthDay(), status: 'invalid' },
      { ...readiness(1), status: 'invalid' },
    ])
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
    await sendDirectly(clientWith(accept), day('evening'), async () => 'accepted')
    expect(loadQueue()).toHaveLength(remainingCount)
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
    saveQueue([refused, ...parts])
    const bodies: unknown[] = []
    const client = clientWith(body => bodies.push(JSON.parse(String(body))))
    const result = await flushSyncQueue(client, 'u1', 'coach', {
      healthDataConsentGranted: true,
    })
    expect(bodies).toEqual([{ competitionPlanId: 'cup', finalPlace: 2, weightAtWeighIn: 74 }])
    expect(result.queue).toEqual([refused])
  })

  it('replaces a refused part of a competition result by a new part with the same fields', () => {
    const part = (weightAfter: number) =>
      write('competition-result', { competitionPlanId: 'cup', weightAfter }, 'u1', 'coach')
    saveQueue([{ ...part(740), status: 'invalid' }])
    const corrected = part(74)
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
    await Promise.resolve()
    expect(send).not.toHaveBeenCalled()
    queued.resolve(undefined)
    await flushing

    enqueueAction(healthDay())
    expect((await flush(client)).syncedCount).toBe(0)
    direct.resolve('accepted')
    expect(await directWrite).toBe('accepted')
  })
})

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
    storage.room = 12_000
    const typed = write('execution', { notes: 'x'.repeat(4000) })
    expect(enqueueAction(typed)).toEqual([days[1], typed])
    expect(loadQueue()).toEqual([days[1], typed])

    storage.room = 7000
    expect(() => enqueueAction(watchDay(3))).toThrow('Они остались на часах.')
    expect(loadQueue()).toEqual([typed])
  })

  it('sends the other writes if a field of one write is missing or has a wrong type', async () => {
    const intact = { ...readiness(1, '2026-03-10'), lastStatusCode: null }
    for (const field of Object.keys(intact)) {
      for (const value of [undefined, null, 7, 'text', {}]) {
        const damaged = { ...readiness(2), [field]: value }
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
    const writing = sendDirectly(clientWith(accept), sent, response.respond)
    queueInterruptedWrites()
    expect(loadQueue()).toEqual([sent])
    response.resolve(undefined)
    await writing
    expect(enqueueAction({ ...sent, attempts: 1 })).toEqual([{ ...sent, attempts: 1 }])
  })

  const createdAt = (time: string) => ({ createdAt: `2026-03-11T${time}:00.000Z` })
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
    expect(enqueueAction(late).indexOf(late)).toBe(index)
    expect(loadQueue()).toHaveLength(2)
  })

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
      storeInFlightWrites([old, otherDay])
      storeInFlightWrites([newest])
      await send({ ...readiness(2), ...createdAt('07:05') })
      queueInterruptedWrites()
      expect(loadQueue()).toEqual([otherDay, newest])
    },
  )

  it('encodes the id of a coach entry in the path of its acknowledgement', () => {
    const { endpoint } = write('coach-response-acknowledgement', { coachDiaryEntryId: 'a/b' })
    expect(endpoint).toBe('/diary/a%2Fb/acknowledgement')
  })

  it('replaces the pending write of the same day and source of health data, but not a refused one', () => {
    const [first, second, refused, otherDay] = [
      healthDay(),
      healthDay(),
      healthDay(),
      healthDay('2026-03-10'),
    ]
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
    expect(loadQueue()).toEqual([{ ...pending, nextAttemptAt: null }])
  })
})
