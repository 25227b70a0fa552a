import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { WebStorage } from '../../tests/app/web-storage'
import { diaryEntryOf } from '../../tests/records'
import { MobileApiError, type RequestOptions, TIME_OUT_MESSAGE } from '../api/request'
import { serializeCoachDiaryResponse } from '../lib/diary/coach-diary-response'
import { loadQueue, saveQueue } from '../storage/local-store'
import type { PendingSyncAction, SyncActionKind } from '../types/sync'
import { queueInterruptedWrites, writeDirectly } from './direct-write'
import { flushSyncQueue, type SyncFlushOptions } from './flush'
import { createPendingAction } from './pending-action'
import {
  coalescePendingSyncActions,
  discardInvalidQueuedAction,
  enqueueAction,
  enqueueActions,
  retryQueuedAction,
} from './queue-changes'
import { noteUnderWay } from './under-way'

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

/** Answers each request by the next of its answers; the last one goes on for ever. */
function clientWith(...answers: ((body: unknown) => unknown)[]) {
  const seen: string[] = []
  const request = async (_path: string, options?: RequestOptions) => {
    seen.push(options?.idempotencyKey ?? '')
    const answer = answers.length > 1 ? answers.shift() : answers[0]
    return answer?.(options?.body)
  }
  return { seen, request: request as <Answer>(path: string, options?: RequestOptions) => Promise<Answer> }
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

/** An answer that a test gives when it likes. */
function heldAnswer() {
  let release = (_answer: unknown) => {}
  const answer = new Promise(resolve => {
    release = resolve
  })
  return { answer: () => answer, release }
}

describe('a pass', () => {
  it.each([
    ['accepted', accept, null],
    ['no result for the report', () => ({ result: { ...RESULT, assignedBlockId: 'b2' } }), 'pending'],
    ['no JSON', () => JSON.parse('<html>'), 'pending'],
    ['no connection', fail(null), 'pending'],
    ['an expired session', fail(401), 'pending'],
    ['a server in trouble', fail(503), 'pending'],
    ['a conflict', fail(409), 'invalid'],
    ['a refusal of the role', fail(500, 'Only athlete accounts can submit execution tracking'), 'invalid'],
  ])('ends with %s', async (_name, answer, status) => {
    enqueueAction(report())
    const result = await flush(clientWith(answer))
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

  it('waits longer after each failure of health data', async () => {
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

  it('waits for no moment that a wrong clock has named', async () => {
    enqueueAction(healthDay())
    await flush(clientWith(fail(503)), { now: NOW + 86_400_000 })
    expect(await flush(clientWith(accept), { now: NOW })).toMatchObject({ healthSyncedCount: 1 })
  })

  it('touches only the writes of its owner that may go', async () => {
    const other = write('readiness', { entryDate: '2026-03-11' }, 'u2')
    const coachNote = write('coach-diary', {}, 'u1', 'coach')
    const blocked = healthDay()
    const own = readiness(1)
    enqueueActions([other, coachNote, own, blocked])
    const client = clientWith(accept)
    // Whoever forgets to tell of the consent deletes nothing.
    const untold = await flushSyncQueue(client, 'u1', 'athlete', { healthDataOnly: true })
    expect(untold).toMatchObject({ healthDeferredCount: 1, queue: [other, coachNote, own, blocked] })
    const healthPass = await flush(client, { healthDataOnly: true, healthDataConsentGranted: false })
    expect(healthPass).toMatchObject({ consentBlockedCount: 1, queue: [other, coachNote, own] })
    expect(await flush(client)).toMatchObject({ syncedKinds: ['readiness'], queue: [other, coachNote] })
    expect(client.seen).toEqual([own.idempotencyKey])
  })

  it('leaves what changes in the queue while an answer is awaited', async () => {
    const [first, replaced, added, replacement] = [report(), healthDay(), readiness(1), healthDay()]
    enqueueActions([first, replaced])
    const held = heldAnswer()
    const client = clientWith(held.answer, accept)
    const pass = flush(client)
    enqueueAction(added)
    enqueueAction(replacement)
    held.release({ result: RESULT })
    const result = await pass
    expect(result.queue).toEqual([replacement, added])
    expect(result.executionAcknowledgements).toEqual([{ action: first, result: RESULT }])
    expect(client.seen).toEqual([first.idempotencyKey])
  })

  it('sends no health data once consent is withdrawn', async () => {
    const days = ['2026-03-09', '2026-03-10', '2026-03-11'].map(day => healthDay(day))
    enqueueActions(days)
    const held = heldAnswer()
    const client = clientWith(held.answer)
    const pass = flush(client)
    saveQueue([])
    held.release(undefined)
    expect((await pass).queue).toEqual([])
    expect(client.seen).toEqual([days[0]?.idempotencyKey])
  })

  it('sends nothing that another tab has held for its user while the question was on its way', async () => {
    const asked = { ...readiness(1), known: { athleteId: 'a1', day: '2026-03-11', version: null } }
    enqueueAction(asked)
    const held = heldAnswer()
    const client = clientWith(held.answer, accept)
    const pass = flush(client)
    saveQueue([{ ...asked, status: 'invalid' }])
    held.release({ entry: null })
    expect(await pass).toMatchObject({ syncedCount: 0, queue: [{ status: 'invalid' }] })
  })

  it('stops when its owner signs out, and keeps the outcome of the request under way', async () => {
    enqueueActions([readiness(1), readiness(1, '2026-03-12')])
    let isCurrent = true
    const client = clientWith(() => {
      isCurrent = false
    })
    const result = await flush(client, { isCurrent: () => isCurrent })
    expect(result.queue).toMatchObject([{ body: { entryDate: '2026-03-12' }, attempts: 0 }])
  })

  it('does not wait for ever for a reply that has stalled', async () => {
    vi.useFakeTimers({ now: NOW })
    enqueueAction(readiness(1))
    const pass = flush(clientWith(heldAnswer().answer))
    await vi.advanceTimersByTimeAsync(120_000)
    expect((await pass).queue).toMatchObject([{ attempts: 1, lastStatusCode: null, status: 'pending' }])
  })

  it.each([
    ['a write that is never answered in time', fail(null, TIME_OUT_MESSAGE)],
    ['a server in trouble', fail(503)],
    ['a server that asks for patience', fail(429)],
    ['the end of the session', fail(401)],
  ])('ends at %s, and begins with the others the next time', async (_case, failure) => {
    const [unlucky, others] = [readiness(1), [readiness(1, '2026-03-12'), healthDay()]]
    enqueueActions([unlucky, ...others])
    const client = clientWith(failure, accept, accept, failure)
    await flush(client)
    expect(client.seen).toEqual([unlucky.idempotencyKey])
    expect((await flush(client)).queue).toMatchObject([{ id: unlucky.id, attempts: 2 }])
    expect(client.seen.slice(1)).toEqual([...others, unlucky].map(({ idempotencyKey }) => idempotencyKey))
  })

  it('leaves a coach’s words in their order and the reports of one session together, the unluckiest last', async () => {
    const known = { athleteId: 'a1', day: '2026-03-11', sessionId: 's1', version: null }
    const say = (attempts: number, notes = '') => ({
      ...write('coach-diary', { assignedPlanId: 'p1', notes }, 'u1', 'coach'),
      attempts,
    })
    const response = {
      decision: 'stop_contact_work',
      message: 'Стоп',
      sourceExecutionResultId: 'r1',
    } as const
    const stop = say(0, serializeCoachDiaryResponse(response))
    const tell = (assignedBlockId: string, attempts: number) => ({
      ...write('execution', { assignedPlanId: 'p1', assignedBlockId }),
      known,
      attempts,
    })
    const [other, result] = [readiness(1), write('competition-result', {}, 'u1', 'coach')]
    const [first, second, failed, next] = [say(2), say(0), tell('b1', 3), tell('b2', 1)]
    saveQueue([first, failed, second, result, next, { ...other, attempts: 2 }, stop])
    const client = clientWith(fail(400))
    for (const role of ['coach', 'athlete']) {
      await flushSyncQueue(client, 'u1', role, { healthDataConsentGranted: true })
    }
    expect(client.seen.filter(Boolean)).toEqual(
      [result, stop, first, second, other, next, failed].map(({ id }) => id),
    )
  })

  it('stores after every tenth answer what has become of the writes, and enters it into the copy before', async () => {
    const days = Array.from({ length: 13 }, (_, day) => readiness(1, `2026-02-${day + 10}`))
    enqueueActions(days)
    const entered: [number, number][] = []
    const held = heldAnswer()
    const answers = days.slice(0, 12).map((_, index) => (index === 4 ? fail(422) : accept))
    const pass = flush(clientWith(...answers, held.answer), {
      enter: ({ syncedCount }) => entered.push([syncedCount, loadQueue().length]),
    })
    await vi.waitFor(() => expect(loadQueue()).toHaveLength(4))
    expect(entered).toEqual([[9, 13]])
    held.release(undefined)
    expect(await pass).toMatchObject({ syncedCount: 12, queue: [{ id: days[4]?.id, status: 'invalid' }] })
    expect(entered).toEqual([
      [9, 13],
      [3, 4],
    ])
  })

  it('sends the rest all the same when the phone takes no write, and nothing twice', async () => {
    const days = Array.from({ length: 12 }, (_, day) => readiness(1, `2026-02-${day + 10}`))
    enqueueActions([readiness(9, '2026-02-10'), ...days])
    storage.isFull = true
    const client = clientWith(accept)
    await expect(flush(client)).rejects.toThrow('Не удалось сохранить очередь')
    await flush(client).catch(() => {})
    expect(client.seen).toEqual(days.map(({ id }) => id))
  })

  it.each([
    ['holds no answer of a coach for the one before it, which the server has just taken', 'no_change', 2, 0],
    ['asks about an answer that a later stop of contact work has overtaken', 'stop_contact_work', 1, 1],
  ] as const)('%s', async (_case, decision, syncedCount, invalidatedCount) => {
    const answer = (message: string, decided: typeof decision = 'no_change') => {
      const response = { decision: decided, message, sourceExecutionResultId: 'r1' }
      return diaryEntryOf(serializeCoachDiaryResponse(response), ['b1'], { updatedAt: message })
    }
    const entries = [answer('1')]
    const known = { athleteId: 'athlete', day: '2026-03-11', version: '1' }
    const say = (body: object, attempts: number) => ({
      ...write('coach-diary', body, 'u1', 'coach'),
      known,
      attempts,
    })
    saveQueue([say(answer('2'), 1), say(answer('3', decision), 0)])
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

  it('does not ask an athlete about his own older check-in if the response to it was lost', async () => {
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

  it('leaves an older answer of a coach in the queue if he sends a newer one during the conflict check', async () => {
    const answer = () => ({
      ...write('coach-diary', { assignedPlanId: 'p1' }, 'u1', 'coach'),
      known: { athleteId: 'a1', day: '2026-03-11', version: null },
    })
    const older = answer()
    enqueueAction(older)
    const serverDay = heldAnswer()
    const pass = flushSyncQueue(clientWith(serverDay.answer), 'u1', 'coach', {})
    await writeDirectly(answer(), async () => 'accepted')
    serverDay.release({ entries: [], results: [] })
    expect(await pass).toMatchObject({ syncedCount: 0, queue: [older] })
  })

  it('never runs beside another', async () => {
    enqueueAction(readiness(1))
    const held = heldAnswer()
    const client = clientWith(held.answer)
    const passes = [flush(client), flush(client), flush(client)]
    held.release(undefined)
    const counts = (await Promise.all(passes)).map(({ syncedCount }) => syncedCount)
    expect([counts, client.seen.length]).toEqual([[1, 0, 0], 1])
  })
})

it('keeps an answer of a coach that is refused while the next one is on its way', async () => {
  vi.useFakeTimers({ now: NOW })
  const answer = (createdAt: string) => ({
    ...write('coach-diary', { assignedPlanId: 'p1', assignedBlockIds: ['b1'] }, 'u1', 'coach'),
    known: { athleteId: 'a1', day: '2026-03-11', version: null },
    createdAt,
  })
  const first = answer('2026-03-11T07:00:00.000Z')
  enqueueAction(first)
  await writeDirectly(answer('2026-03-11T07:05:00.000Z'), async () =>
    saveQueue([{ ...first, status: 'invalid' }]),
  )
  expect(loadQueue()).toHaveLength(1)
})

describe('the newest value of a record', () => {
  it('is not followed by an older one that waited in the queue', async () => {
    const [older, refused, otherDay] = [readiness(1), readiness(2), readiness(3, '2026-03-10')]
    enqueueActions([older, { ...refused, status: 'invalid' }, otherDay])
    await writeDirectly(readiness(4), async () => 'accepted')
    const client = clientWith(accept)
    expect((await flush(client)).queue).toEqual([])
    expect(client.seen).toEqual([otherDay.idempotencyKey])
  })

  it('stays in the queue when an older one arrives after it', async () => {
    vi.useFakeTimers({ now: NOW })
    const [older, newer] = [readiness(1), { ...readiness(2), createdAt: '2026-03-11T07:05:00.000Z' }]
    enqueueAction(newer)
    await writeDirectly({ ...older, createdAt: '2026-03-11T07:00:00.000Z' }, async () => 'accepted')
    expect(loadQueue()).toEqual([newer])
  })

  it('of a start counts when an older part that says more fails after it', async () => {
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

  it('is all that counts when a page has queued it, and an older one, while it was sent', async () => {
    const [older, sent] = [readiness(1), readiness(2)]
    noteUnderWay([{ ...older, createdAt: '2026-03-11T07:00:00.000Z' }])
    await writeDirectly(
      { ...sent, known: { athleteId: 'a1', day: '2026-03-11', version: null } },
      async () => {
        queueInterruptedWrites()
        expect(loadQueue()).toHaveLength(2)
      },
    )
    expect(loadQueue()).toEqual([])
  })

  it('is not followed by an older one that the phone would not let go', async () => {
    const [older, otherDay] = [readiness(1), readiness(3, '2026-03-10')]
    enqueueAction(older)
    storage.isFull = true
    expect(await writeDirectly(readiness(4), async () => 'accepted')).toBe('accepted')
    storage.isFull = false
    enqueueAction(otherDay)
    const client = clientWith(accept)
    await flush(client)
    expect(client.seen).toEqual([otherDay.idempotencyKey])
  })

  it('goes out of the queue first and takes the older ones with it', async () => {
    const [older, newer] = [readiness(1), readiness(2)]
    enqueueActions([older, newer])
    const client = clientWith(fail(503), accept)
    expect((await flush(client)).queue).toMatchObject([older, { id: newer.id, attempts: 1 }])
    expect((await flush(client)).queue).toEqual([])
    expect(client.seen).toEqual([newer.idempotencyKey, newer.idempotencyKey])
  })

  it('makes an end of one that was refused, also of a day of health data', async () => {
    enqueueActions([
      { ...healthDay(), status: 'invalid' },
      { ...readiness(1), status: 'invalid' },
    ])
    await writeDirectly(healthDay(), async () => 'accepted')
    enqueueAction(readiness(2))
    expect((await flush(clientWith(accept))).queue).toEqual([])
  })

  it.each([
    ['leaves a refused day of a health store until each of its trainings is sent', 'apple-health', 1],
    ['makes an end of one of a watch, which gives the others again', 'direct-watch', 0],
  ])('%s', async (_, provider, left) => {
    const day = (...ids: string[]) =>
      write('device-workouts', {
        entryDate: '2026-03-11',
        provider,
        workouts: ids.map(sourceWorkoutId => ({ sourceWorkoutId })),
      })
    enqueueAction({ ...day('morning', 'evening'), status: 'invalid' })
    await writeDirectly(day('evening'), async () => 'accepted')
    expect(loadQueue()).toHaveLength(left)
    await writeDirectly(day('evening', 'morning'), async () => 'accepted')
    expect(loadQueue()).toEqual([])
  })

  it('of a start goes with the parts that an older version has queued, and leaves what was refused and not said anew', async () => {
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
    enqueueAction(part({ weightAfter: 74, coachNotes: 'Тяжёлый' }))
    expect(loadQueue()).toHaveLength(1)
  })

  it('never travels beside an older one', async () => {
    const older = healthDay()
    enqueueAction(older)
    const queued = heldAnswer()
    const client = clientWith(queued.answer)
    const pass = flush(client)
    const direct = heldAnswer()
    const send = vi.fn(direct.answer)
    const written = writeDirectly(healthDay(), send)
    await Promise.resolve()
    expect(send).not.toHaveBeenCalled()
    queued.release(undefined)
    await pass

    enqueueAction(healthDay())
    expect((await flush(client)).syncedCount).toBe(0)
    direct.release('accepted')
    expect(await written).toBe('accepted')
  })
})

describe('the stored queue', () => {
  it('takes the reports of one save together or not at all', () => {
    const waiting = readiness(1)
    enqueueAction(waiting)
    storage.isFull = true
    expect(() => enqueueActions([report(), report()])).toThrow()
    expect(loadQueue()).toEqual([waiting])
  })

  it('lets days that a watch still holds give way to what was typed, and to no other day', () => {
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

  it('is sent to the end although a write in it has lost a field or holds one of another kind', async () => {
    const intact = { ...readiness(1, '2026-03-10'), lastStatusCode: null }
    for (const field of Object.keys(intact)) {
      for (const value of [undefined, null, 7, 'text', {}]) {
        const damaged = { ...readiness(2), [field]: value }
        storage.setItem('kaldrin.mobile.syncQueue', JSON.stringify([damaged, intact]))
        const client = clientWith(accept)
        await flush(client)
        expect(client.seen, `${field}: ${value}`).toContain(intact.idempotencyKey)
      }
    }
  })

  it('holds a write once that failed after another tab had taken it for one of a page that had gone', async () => {
    const known = { athleteId: 'a1', day: '2026-03-11', version: null }
    const sent = { ...readiness(1), known }
    const answer = heldAnswer()
    const writing = writeDirectly(sent, answer.answer)
    queueInterruptedWrites()
    expect(loadQueue()).toEqual([sent])
    answer.release(undefined)
    await writing
    expect(enqueueAction({ ...sent, attempts: 1 })).toEqual([{ ...sent, attempts: 1 }])
  })

  const madeAt = (time: string) => ({ createdAt: `2026-03-11T${time}:00.000Z` })
  it.each<[string, number, Partial<PendingSyncAction>]>([
    ['before a newer one', 0, {}],
    ['before a newer one that was refused', 0, { status: 'invalid' }],
    ['behind one of the same moment', 1, madeAt('07:00')],
    ['behind one whose time cannot be read', 1, madeAt('')],
    ['behind one that a wrong clock has dated', 1, madeAt('09:00')],
    ['behind one of somebody else', 1, { ownerUserId: 'u2' }],
    ['behind one of another day', 1, { body: { entryDate: '2026-03-10' } }],
  ])('takes a write that was on its way %s', (_case, place, change) => {
    vi.useFakeTimers({ now: NOW })
    const late = { ...readiness(1), ...madeAt('07:00') }
    enqueueAction({ ...readiness(2), ...madeAt('07:05'), ...change })
    expect(enqueueAction(late).indexOf(late)).toBe(place)
    expect(loadQueue()).toHaveLength(2)
  })

  it.each([
    ['at once', (write: PendingSyncAction) => writeDirectly(write, async () => 'accepted')],
    ['from the queue', (write: PendingSyncAction) => flush(clientWith(accept), void enqueueAction(write))],
  ])('gets nothing from a page that has gone that is older than a write accepted %s', async (_, send) => {
    vi.useFakeTimers({ now: NOW })
    const [old, newest] = [
      { ...readiness(1), ...madeAt('07:00') },
      { ...readiness(3), ...madeAt('07:10') },
    ]
    const otherDay = { ...readiness(1, '2026-03-10'), ...madeAt('07:00') }
    noteUnderWay([old, otherDay])
    noteUnderWay([newest])
    await send({ ...readiness(2), ...madeAt('07:05') })
    queueInterruptedWrites()
    expect(loadQueue()).toEqual([otherDay, newest])
  })

  it('keeps an answered entry in one segment of its path', () => {
    const { endpoint } = write('coach-response-acknowledgement', { coachDiaryEntryId: 'a/b' })
    expect(endpoint).toBe('/diary/a%2Fb/acknowledgement')
  })

  it('holds one write for each day and source of health data', () => {
    const [first, second, refused, otherDay] = [
      healthDay(),
      healthDay(),
      healthDay(),
      healthDay('2026-03-10'),
    ]
    const queue = [{ ...refused, status: 'invalid' as const }, first, otherDay]
    expect(coalescePendingSyncActions(queue, second)).toEqual([queue[0], second, otherDay])
  })

  it('lets its owner ask for a retry and discard what was refused, nobody else and nothing else', () => {
    const waiting = { ...healthDay(), nextAttemptAt: '2026-03-11T09:00:00.000Z' }
    const refused: PendingSyncAction = { ...readiness(1), status: 'invalid' }
    enqueueActions([waiting, refused])
    expect(retryQueuedAction(waiting.id, 'u2', 'athlete')).toBe(false)
    expect(retryQueuedAction(waiting.id, 'u1', 'coach')).toBe(false)
    expect(retryQueuedAction(refused.id, 'u1', 'athlete')).toBe(false)
    expect(discardInvalidQueuedAction(waiting.id, 'u1')).toBe(false)
    expect(discardInvalidQueuedAction(refused.id, 'u2')).toBe(false)
    expect(loadQueue()).toEqual([waiting, refused])

    expect(retryQueuedAction(waiting.id, 'u1', 'athlete')).toBe(true)
    expect(discardInvalidQueuedAction(refused.id, 'u1')).toBe(true)
    expect(loadQueue()).toEqual([{ ...waiting, nextAttemptAt: null }])
  })
})
