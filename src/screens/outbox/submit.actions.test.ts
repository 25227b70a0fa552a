// @vitest-environment happy-dom
import { describe, expect, it, onTestFinished, vi } from 'vitest'
import { WebStorage } from '../../../tests/app/web-storage'
import { ATHLETE, COACH, openSignedInApp, type SignedInApp, settle } from '../../../tests/signed-in-app'
import { grantHealthDataConsent, revokeHealthDataConsent } from '../../privacy/health-data-consent'
import { loadQueue } from '../../storage/local-store'
import type { MobileUser } from '../../types/session'
import type { SyncActionKind } from '../../types/sync'

/**
 * The smallest bodies that these tests need. `HEALTH_DAY` stands for data that requires consent,
 * `READINESS` for a write that sets the busy flag.
 */
const READINESS = { entryDate: '2025-03-10', painLevel: 1 }
const HEALTH_DAY = { entryDate: '2025-03-10', provider: 'health-connect' }
/**
 * The path to which `write` posts each kind. `open` also registers an empty record for each of
 * them.
 */
const PATHS: Partial<Record<SyncActionKind, string>> = {
  readiness: '/readiness',
  'coach-diary': '/coach/diary',
  'device-health': '/device-health/daily-summaries',
}

it('sends a write again with the same key if the response was lost', async () => {
  const signedIn = open(ATHLETE)
  const { app, records, server } = signedIn
  records['/readiness/day'] = { entry: null }
  server.lose('POST /readiness')
  expect(await write(signedIn, 'readiness', READINESS)).toBe('queued')
  expect(app.state.message).toBe('Сервер недоступен. Данные сохранены локально.')
  // One attempt is already counted, because the direct request has failed. Only health data gets a
  // time for the next attempt, so it is null here.
  expect(app.state.queue).toMatchObject([{ attempts: 1, nextAttemptAt: null, body: READINESS }])

  await app.queue.tryFlushQueue()
  const keys = server
    .seen('POST /readiness')
    .flatMap(({ headers }) => [headers.get('Idempotency-Key'), headers.get('X-Idempotency-Key')])
  // Two requests with two key headers each give four values. A set of size 1 then proves that the
  // repeated request used the key of the lost one.
  expect(keys).toHaveLength(4)
  expect(new Set(keys).size).toBe(1)
  expect(loadQueue()).toEqual([])
})

it('shows an error and does not queue the write if the server refuses it', async () => {
  const signedIn = open(COACH)
  // A 409 counts as a refusal: sending the same body again can't help, so the write is not queued,
  // unlike with the 503 responses below.
  signedIn.server.refuse('POST /coach/diary', 409, 'Diary notes are required')
  expect(await write(signedIn, 'coach-diary', { notes: '' })).toBe('skipped')
  expect(signedIn.app.state).toMatchObject({ error: 'Добавьте текст записи тренера.', isBusy: false })
  expect(loadQueue()).toEqual([])
})

it('removes an older queued write after a newer one was sent', async () => {
  const signedIn = open(ATHLETE)
  // Makes the first write fail in a way that queues it. The second one reaches the server, and its
  // success must also remove the older entry for the same day.
  signedIn.server.refuse('POST /readiness', 503)
  await write(signedIn, 'readiness', READINESS)
  expect(await write(signedIn, 'readiness', { ...READINESS, painLevel: 5 })).toBe('submitted')
  expect(signedIn.app.state).toMatchObject({ message: 'Сохранено на сервере', queue: [] })
})

it('waits at least a minute before it sends failed health data again', async () => {
  const signedIn = open(ATHLETE)
  signedIn.server.refuse('POST /device-health/daily-summaries', 503)
  // Taken before the write starts, so the time spent on the request can only increase the measured
  // difference and never makes the test fail.
  const before = Date.now()
  await write(signedIn, 'device-health', HEALTH_DAY, { silent: true })
  const [action] = loadQueue()
  expect(Date.parse(action?.nextAttemptAt ?? '') - before).toBeGreaterThanOrEqual(60_000)
  // The write is silent, so the user is not told about the failure.
  expect(signedIn.app.state.message).toBeNull()
})

it('does not queue failed health data if the user has revoked the consent during the request', async () => {
  const signedIn = open(ATHLETE)
  signedIn.server.refuse('POST /device-health/daily-summaries', 503)
  // Not awaited, so that the consent can be revoked after the check at the start of
  // `submitOrQueue` has passed. The later checks must then notice the change.
  const pendingWrite = write(signedIn, 'device-health', HEALTH_DAY, { silent: true })
  signedIn.app.update({ healthDataConsent: revokeHealthDataConsent(signedIn.app.state.healthDataConsent) })
  expect(await pendingWrite).toBe('skipped')
  expect(loadQueue()).toEqual([])
})

it('shows an error if the storage is full and a silent write cannot be queued', async () => {
  const signedIn = open(ATHLETE)
  signedIn.server.refuse('POST /device-health/daily-summaries', 503)
  // Replaces the storage only after the app has been opened, so that signing in works and just the
  // queueing fails.
  const storage = new WebStorage()
  storage.isFull = true
  vi.stubGlobal('localStorage', storage)
  expect(await write(signedIn, 'device-health', HEALTH_DAY, { silent: true })).toBe('skipped')
  // Silence doesn't apply here: with neither the server nor the queue holding the data, the user
  // has to know.
  expect(signedIn.app.state.error).toMatch(/^Очередь не сохранена на телефоне/)
})

describe('the busy flag', () => {
  it('clears the busy flag after two minutes if a response stalls', async () => {
    const { app } = open(ATHLETE)
    // Installed before the write, because its timeout must be created with the fake clock.
    vi.useFakeTimers()
    // Runs even if an expectation fails, so that the fake clock doesn't leak into other tests.
    onTestFinished(() => {
      vi.useRealTimers()
    })
    // This promise never settles, so only the timeout around `submit` can end the write. A timeout
    // is not a refusal, hence the outcome `queued`.
    const pendingWrite = app.outbox.submitOrQueue('readiness', READINESS, () => new Promise(() => {}))
    await vi.advanceTimersByTimeAsync(120_000)
    expect(await pendingWrite).toBe('queued')
    expect(app.state.isBusy).toBe(false)
  })

  it('prevents a second training write while the busy flag is set, and clears the flag after the first write', async () => {
    const signedIn = open(ATHLETE)
    const answer = signedIn.server.hold('POST /readiness')
    // Not awaited, because the held response would block the test. The busy flag is already set
    // when the call returns its promise, so the next write is skipped at once.
    const first = write(signedIn, 'readiness', READINESS)
    expect(await write(signedIn, 'readiness', READINESS)).toBe('skipped')
    // Must come before the first write is awaited, which otherwise would wait for the held
    // response.
    answer.release()
    expect(await first).toBe('submitted')
    expect(signedIn.app.state.isBusy).toBe(false)
  })

  // In the first case the write still counts as submitted, but its message must not appear on
  // another day. In the second case the result is dropped, although the server has accepted the
  // write.
  it.each([
    [
      'another day is open',
      'submitted',
      (signedIn: SignedInApp) => signedIn.app.update({ selectedDayDate: '2025-03-01' }),
    ],
    ['the caller no longer needs the result', 'skipped', () => {}],
  ])('clears the busy flag if %s before the response arrives', async (_case, outcome, happen) => {
    const signedIn = open(ATHLETE)
    const answer = signedIn.server.hold('POST /readiness')
    let isWanted = true
    const pendingWrite = write(signedIn, 'readiness', READINESS, { isCurrent: () => isWanted })
    // Lets the request reach the server first. If the result became unwanted earlier,
    // `submitOrQueue` would stop before sending.
    await settle(signedIn.server)
    // Becomes `false` only in the case that expects `skipped`.
    isWanted = outcome === 'submitted'
    happen(signedIn)
    answer.release()
    expect(await pendingWrite).toBe(outcome)
    expect(signedIn.app.state).toMatchObject({ isBusy: false, message: null })
  })
})

function open(user: MobileUser): SignedInApp {
  // Grants the consent up front, because health data is otherwise skipped before anything is sent.
  const signedIn = openSignedInApp(user, { healthDataConsent: grantHealthDataConsent() })
  for (const path of Object.values(PATHS)) signedIn.records[path] = {}
  return signedIn
}

function write(
  { app }: SignedInApp,
  kind: SyncActionKind,
  payload: object,
  options?: Parameters<typeof app.outbox.submitOrQueue>[3],
) {
  // Plays the part of the caller's `submit`: it passes on the key it is given, which lets a later
  // attempt from the queue repeat the same key.
  const send = async (idempotencyKey: string) => {
    const request = { method: 'POST', body: JSON.stringify(payload), idempotencyKey } as const
    await app.connection.client().request(PATHS[kind] ?? '', request)
  }
  return app.outbox.submitOrQueue(kind, payload, send, options)
}
