// @vitest-environment happy-dom
import { describe, expect, it, onTestFinished, vi } from 'vitest'
import { WebStorage } from '../../../tests/app/web-storage'
import { ATHLETE, COACH, openSignedInApp, type SignedInApp, settle } from '../../../tests/signed-in-app'
import { grantHealthDataConsent, revokeHealthDataConsent } from '../../privacy/health-data-consent'
import { loadQueue } from '../../storage/local-store'
import type { MobileUser } from '../../types/session'
import type { SyncActionKind } from '../../types/sync'

const MORNING = { entryDate: '2025-03-10', painLevel: 1 }
const WATCH_DAY = { entryDate: '2025-03-10', provider: 'health-connect' }
const PATHS: Partial<Record<SyncActionKind, string>> = {
  readiness: '/readiness',
  'coach-diary': '/coach/diary',
  'device-health': '/device-health/daily-summaries',
}

it('repeats a write whose answer was lost under the same key', async () => {
  const signedIn = open(ATHLETE)
  const { app, records, server } = signedIn
  records['/readiness/day'] = { entry: null }
  server.lose('POST /readiness')
  expect(await write(signedIn, 'readiness', MORNING)).toBe('queued')
  expect(app.state.message).toBe('Сервер недоступен. Данные сохранены локально.')
  expect(app.state.queue).toMatchObject([{ attempts: 1, nextAttemptAt: null, body: MORNING }])

  await app.queue.tryFlushQueue()
  const keys = server
    .seen('POST /readiness')
    .flatMap(({ headers }) => [headers.get('Idempotency-Key'), headers.get('X-Idempotency-Key')])
  expect(keys).toHaveLength(4)
  expect(new Set(keys).size).toBe(1)
  expect(loadQueue()).toEqual([])
})

it('shows what the server refuses and keeps it out of the queue', async () => {
  const signedIn = open(COACH)
  signedIn.server.refuse('POST /coach/diary', 409, 'Diary notes are required')
  expect(await write(signedIn, 'coach-diary', { notes: '' })).toBe('skipped')
  expect(signedIn.app.state).toMatchObject({ error: 'Добавьте текст записи тренера.', isBusy: false })
  expect(loadQueue()).toEqual([])
})

it('never lets an older value that waits follow a newer one that has arrived', async () => {
  const signedIn = open(ATHLETE)
  signedIn.server.refuse('POST /readiness', 503)
  await write(signedIn, 'readiness', MORNING)
  expect(await write(signedIn, 'readiness', { ...MORNING, painLevel: 5 })).toBe('submitted')
  expect(signedIn.app.state).toMatchObject({ message: 'Сохранено на сервере', queue: [] })
})

it('waits a minute before health data is tried again', async () => {
  const signedIn = open(ATHLETE)
  signedIn.server.refuse('POST /device-health/daily-summaries', 503)
  const before = Date.now()
  await write(signedIn, 'device-health', WATCH_DAY, { silent: true })
  const [action] = loadQueue()
  expect(Date.parse(action?.nextAttemptAt ?? '') - before).toBeGreaterThanOrEqual(60_000)
  expect(signedIn.app.state.message).toBeNull()
})

it('does not keep health data whose consent was withdrawn on the way', async () => {
  const signedIn = open(ATHLETE)
  signedIn.server.refuse('POST /device-health/daily-summaries', 503)
  const writing = write(signedIn, 'device-health', WATCH_DAY, { silent: true })
  signedIn.app.update({ healthDataConsent: revokeHealthDataConsent(signedIn.app.state.healthDataConsent) })
  expect(await writing).toBe('skipped')
  expect(loadQueue()).toEqual([])
})

it('says that a write is kept nowhere, also when nobody asked for it', async () => {
  const signedIn = open(ATHLETE)
  signedIn.server.refuse('POST /device-health/daily-summaries', 503)
  const storage = new WebStorage()
  storage.isFull = true
  vi.stubGlobal('localStorage', storage)
  expect(await write(signedIn, 'device-health', WATCH_DAY, { silent: true })).toBe('skipped')
  expect(signedIn.app.state.error).toMatch(/^Очередь не сохранена на телефоне/)
})

describe('the busy flag', () => {
  it('does not stay for ever when a reply stalls', async () => {
    const { app } = open(ATHLETE)
    vi.useFakeTimers()
    onTestFinished(() => {
      vi.useRealTimers()
    })
    const writing = app.outbox.submitOrQueue('readiness', MORNING, () => new Promise(() => {}))
    await vi.advanceTimersByTimeAsync(120_000)
    expect(await writing).toBe('queued')
    expect(app.state.isBusy).toBe(false)
  })

  it('keeps a second training write back and goes with the first one', async () => {
    const signedIn = open(ATHLETE)
    const answer = signedIn.server.hold('POST /readiness')
    const first = write(signedIn, 'readiness', MORNING)
    expect(await write(signedIn, 'readiness', MORNING)).toBe('skipped')
    answer.release()
    expect(await first).toBe('submitted')
    expect(signedIn.app.state.isBusy).toBe(false)
  })

  it.each([
    [
      'another day is open',
      'submitted',
      (signedIn: SignedInApp) => signedIn.app.update({ selectedDayDate: '2025-03-01' }),
    ],
    ['the caller has lost interest', 'skipped', () => {}],
  ])('is cleared when %s before the answer comes', async (_case, outcome, happen) => {
    const signedIn = open(ATHLETE)
    const answer = signedIn.server.hold('POST /readiness')
    let isWanted = true
    const writing = write(signedIn, 'readiness', MORNING, { isCurrent: () => isWanted })
    await settle(signedIn.server)
    isWanted = outcome === 'submitted'
    happen(signedIn)
    answer.release()
    expect(await writing).toBe(outcome)
    expect(signedIn.app.state).toMatchObject({ isBusy: false, message: null })
  })
})

function open(user: MobileUser): SignedInApp {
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
  const send = async (idempotencyKey: string) => {
    const request = { method: 'POST', body: JSON.stringify(payload), idempotencyKey } as const
    await app.connection.client().request(PATHS[kind] ?? '', request)
  }
  return app.outbox.submitOrQueue(kind, payload, send, options)
}
