/*
 * Runs the flush against fake clients that answer requests from a script, then checks three
 * things: the queue left in storage, the counts in the result and the keys sent, in order. A
 * typical test stores writes, flushes once or several times and compares. Where timing matters,
 * the flush is started without awaiting it, the stored queue is changed while a request is open,
 * and only then is the delayed response resolved. That order is essential: resolving first would
 * let the flush finish before the change. The client's `sentKeys` grows over several flushes, so
 * it also shows that a write was not sent twice.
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
  RESULT,
  readiness,
  report,
  setUpStorage,
  write,
} from '../../tests/queued-writes'
import { diaryEntryOf } from '../../tests/records'
import { type RequestOptions, TIME_OUT_MESSAGE } from '../api/request'
import { serializeCoachDiaryResponse } from '../lib/diary/coach-diary-response'
import { loadQueue, saveQueue } from '../storage/local-store'
import { sendDirectly } from './direct-write'
import { flushSyncQueue } from './flush'
import { enqueueAction, enqueueActions } from './queue-changes'

/**
 * Kept in a variable because a test sets `isFull` on it to make saving the queue fail.
 */
const storage = setUpStorage()

describe('flushSyncQueue', () => {
  // The last column is the status of the report after the flush, with null for a report that has
  // left the queue. The two cases with a 5xx status differ in their outcome: 503 keeps the report
  // pending, while 500 with the message about the role makes it invalid, so the status code alone
  // doesn't decide.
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
    // An empty queue has no first element, so `?? null` turns a removed report into the null of
    // the table.
    expect(result.queue[0]?.status ?? null).toBe(status)
    expect(result.queue).toEqual(loadQueue())
    // A pending report counts as neither synced nor invalidated, so both numbers are 0 for it.
    expect([result.syncedCount, result.invalidatedCount]).toEqual([
      Number(status === null),
      Number(status === 'invalid'),
    ])
    expect(result.executionAcknowledgements.map(({ result }) => result)).toEqual(
      status === null ? [RESULT] : [],
    )
  })

  // The failures happen 0, 1, 6, 21 and 81 minutes after `NOW`. The second 60 in the list shows
  // that the wait stops growing after the fourth failure.
  it('postpones health data by 1, 5, 15 and then 60 minutes after each failure', async () => {
    enqueueAction(healthDay())
    let now = NOW
    for (const minutes of [1, 5, 15, 60, 60]) {
      const result = await flush(clientWith(fail(503)), { now })
      expect(result.healthFailedCount).toBe(1)
      expect(Date.parse(loadQueue()[0]?.nextAttemptAt ?? '')).toBe(now + minutes * 60_000)
      // Flushes again at the same time, when the write is not due yet, so it is counted as
      // deferred and its next attempt stays unchanged.
      expect(await flush(clientWith(), { now })).toMatchObject({ deferredCount: 1, healthDeferredCount: 1 })
      // Moves the clock exactly to the next attempt. The write must be due at that very
      // millisecond, or the next round would count no failure.
      now += minutes * 60_000
    }
  })

  it('sends health data without waiting if its next attempt was set while the device clock was wrong', async () => {
    enqueueAction(healthDay())
    // The clock is one day ahead here, so the failure sets the next attempt to 24 hours and 1
    // minute after `NOW`. The flush at `NOW` must not wait that long.
    await flush(clientWith(fail(503)), { now: NOW + 86_400_000 })
    expect(await flush(clientWith(accept), { now: NOW })).toMatchObject({ healthSyncedCount: 1 })
  })

  // The queue holds one write for each reason to hold back: another user, another role of the same
  // user, and health data. Only `own` may be sent at the end.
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
    // An explicit refusal of consent removes the health write from the queue, whereas the missing
    // option above only deferred it. `own` stays both times because `healthDataOnly` leaves out
    // other kinds.
    const withoutConsent = await flush(client, { healthDataOnly: true, healthDataConsentGranted: false })
    expect(withoutConsent).toMatchObject({ consentBlockedCount: 1, queue: [other, coachNote, own] })
    expect(await flush(client)).toMatchObject({ syncedKinds: ['readiness'], queue: [other, coachNote] })
    expect(client.sentKeys).toEqual([own.idempotencyKey])
  })

  // `replaced` and `replacement` are writes of the same day, so queuing the second one takes the
  // place of the first. This is why `replacement` comes before `added` in the final queue,
  // although it was queued later.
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
    // The flush must look at the stored queue again before the second request, or it would send
    // `replaced` from the list it started with. The two new writes wait for the next flush.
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
    // The base version in `known` makes the flush fetch the server's record first. The delayed
    // response therefore answers the check, and `accept` would answer the write itself.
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
    // The second write keeps 0 attempts, which shows that it was not tried after the sign-out. The
    // first one is removed although its response arrives when the user is no longer current.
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
    // The async variant also lets pending promises run between timers. A missing response counts
    // as an attempt, but leaves the write pending without a status code.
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
    // The responses are used in order: the first flush takes only the failure, and the second one
    // takes the rest. If the first flush went on after the failure, it would use up the responses
    // meant for the second.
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
    // The expected order doesn't follow the attempts of single writes alone. `first` with 2
    // attempts stays before `second` with 0, because both are entries about one plan. The order to
    // stop contact training is exempt and overtakes them. The readiness write with 2 attempts goes
    // before both reports of the session, which have 1 and 3.
    saveQueue([first, failedReport, second, result, otherReport, { ...other, attempts: 2 }, contactStop])
    // A 400 doesn't end the flush, unlike the failures in the test above, so all writes get their
    // turn. It also refuses the fetch of the conflict check, after which the reports are sent
    // unchecked.
    const client = clientWith(fail(400))
    for (const role of ['coach', 'athlete']) {
      await flushSyncQueue(client, 'u1', role, { healthDataConsentGranted: true })
    }
    // Fetches have no idempotency key, so `filter(Boolean)` leaves only the writes. Each role
    // sends its own writes, hence the four of the coach come first.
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
      // Records the length of the stored queue at the moment of the call, which proves that the
      // local data is updated before the queue is saved.
      applyOutcomes: ({ syncedCount }) => applied.push([syncedCount, loadQueue().length]),
    })
    // Of 13 writes, the 9 accepted ones are gone after the first save. The refused one and the 3
    // without a saved outcome remain, which makes 4.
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
    // The first write has the same day as `days[0]` and is older, so its key must not appear among
    // the sent ones.
    enqueueActions([readiness(9, '2026-02-10'), ...days])
    // Set only after queuing, which needs storage itself.
    storage.isFull = true
    const client = clientWith(accept)
    await expect(flush(client)).rejects.toThrow('Не удалось сохранить очередь')
    // Whether the second flush throws as well doesn't matter here. It would send writes again if
    // the first one had left finished writes in the queue.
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
    // The message also serves as the version of the entry. The server starts with '1', on which
    // both queued writes are based. In the first case '2' arrives and then '3', which accepts '2'
    // as an older write of its own queue. In the second case '3' is sent first as a contact stop,
    // so the check of '2' finds a newer entry.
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
      // A request without a body is a fetch. It gets a copy of the entries, so that later writes
      // don't change a response already given.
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
    // The server already holds the older write, although both queued writes are based on no record
    // at all. The check must recognize this entry as the user's own input instead of reporting a
    // conflict.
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
    // This ends while the check of the older response is still open. If a direct write had to wait
    // for that check, the test would hang, because the check is answered only on the next line.
    await sendDirectly(clientWith(accept), createResponse(), async () => 'accepted')
    serverDay.resolve({ entries: [], results: [] })
    // The athlete sees the entry that arrives last as the newest, so sending the older response
    // now would hide the newer one.
    expect(await flushing).toMatchObject({ syncedCount: 0, queue: [older] })
  })

  it('waits until an earlier flush has ended', async () => {
    enqueueAction(readiness(1))
    const delayed = createDelayedResponse()
    const client = clientWith(delayed.respond)
    // One response is enough for all three calls: the later flushes start after the first has
    // emptied the queue. Running side by side, they could send the same write three times.
    const flushes = [flush(client), flush(client), flush(client)]
    delayed.resolve(undefined)
    const counts = (await Promise.all(flushes)).map(({ syncedCount }) => syncedCount)
    expect([counts, client.sentKeys.length]).toEqual([[1, 0, 0], 1])
  })
})
