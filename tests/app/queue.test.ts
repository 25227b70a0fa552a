/*
 * Checks how writes that were stored for later reach the server, and what the user sees of them
 * until then. The tests don't fill in forms to create such writes: `createWrite` builds an entry
 * and `reopen` puts it into storage while the app is closed, so that the next start finds it as if
 * left over from earlier. Holding or refusing the matching POST then fixes the moment or the
 * result of the flush. Afterwards the stored queue, the drafts and the queue panel have to agree.
 */
import { describe, expect, it, vi } from 'vitest'
import { normalizeApiBaseUrl } from '../../src/config'
import { serializeAthleteSessionDiary } from '../../src/lib/diary/athlete-session-diary'
import { loadFormDraft, saveFormDraft } from '../../src/storage/form-drafts'
import type { FormDraftScope } from '../../src/types/form-draft'
import type { MobileDataSnapshot } from '../../src/types/snapshot'
import type { PendingSyncAction } from '../../src/types/sync'
import { GOOD_MORNING } from '../records'
import { startApp, type TestApp } from './harness'

const QUEUE = 'kaldrin.mobile.syncQueue'
const SNAPSHOT = 'kaldrin.mobile.snapshot'
/**
 * Doubles as a marker: the first test recognises the reports it has queued by these exact notes.
 */
const NOTES = serializeAthleteSessionDiary({ completion: 'completed', actualRpe: 6 })

it('sends a queued report, and keeps a draft that the athlete has changed in the meantime', async () => {
  const app = await startApp({ as: 'athlete' })
  const { plan, session, blockIds } = findSession(app)
  // A draft is found only under the scope it was saved with, so each field has to equal what the
  // app itself uses for this block.
  const scopeOf = (blockId: string): FormDraftScope => ({
    apiBaseUrl: normalizeApiBaseUrl(location.origin),
    ownerUserId: app.user?.id ?? '',
    athleteId: plan.athleteId,
    kind: 'execution',
    day: plan.day.dayDate,
    assignedPlanId: plan.id,
    sessionId: session.id,
    blockId,
  })
  const [first = '', second = ''] = blockIds
  for (const blockId of blockIds) saveFormDraft(scopeOf(blockId), { completed: true }, app.storage)
  // Holds the first report only after both drafts were saved, which leaves time to change one of
  // them while the request is under way.
  const answer = app.server.hold('POST /execution')
  await reopen(
    app,
    blockIds.map(assignedBlockId =>
      createWrite(app, 'execution', {
        assignedPlanId: plan.id,
        assignedBlockId,
        completed: true,
        notes: NOTES,
      }),
    ),
  )

  const newerDraft = { completed: false }
  // The first block now has a draft of `completed: false`, while the report being sent says true.
  // The second draft still equals what was sent.
  saveFormDraft(scopeOf(first), newerDraft, app.storage)
  answer.release()
  await app.settled()

  const results = app.stored<MobileDataSnapshot>(SNAPSHOT)?.executionResults ?? []
  const reported = results.filter(({ notes }) => notes === NOTES).map(result => result.assignedBlockId)
  expect(reported.sort()).toEqual([...blockIds].sort())
  expect(app.stored(QUEUE)).toEqual([])
  expect(app.has('.queue-panel')).toBe(false)
  // A delivered report may delete only the draft it came from. The first one has changed since and
  // stays, the second is removed and loads as null.
  expect([first, second].map(id => loadFormDraft(scopeOf(id), app.storage))).toMatchObject([newerDraft, null])
})

it('continues to refresh after the user has signed out and in again during a flush', async () => {
  const app = await startApp({ as: 'athlete', isOffline: true })
  await reopen(app, [createWrite(app, 'readiness')])
  const answer = app.server.hold('POST /readiness')
  // Going online starts the flush, and the hold keeps it unfinished through the sign-out and the
  // new sign-in.
  await app.goOnline()
  await app.press('[data-logout]')
  await app.fill('[data-login-form] [name=email]', app.user?.email ?? '')
  await app.fill('[data-login-form] [name=password]', 'demo')
  await app.press('[data-login-form] [type=submit]')
  answer.release()
  await app.settled()

  // Counted after everything has settled, so that further reads can come only from the regular
  // refresh. If the interrupted flush still counted as running, the number would stay the same.
  const reads = app.server.seen('GET /execution').length
  await app.wait(10_000)
  expect(app.server.seen('GET /execution').length).toBeGreaterThan(reads)
})

describe('the list of queued writes', () => {
  it('sends a write again when the user taps the button, but not during a flush', async () => {
    const app = await startApp({ as: 'athlete', isOffline: true })
    await reopen(app, [createWrite(app, 'readiness')])
    expect(app.find<HTMLButtonElement>('[data-queue-retry]').disabled).toBe(true)
    expect(app.find<HTMLButtonElement>('[data-queue-open]').disabled).toBe(false)

    // A 503 leaves the write in the queue to be repeated, unlike the 422 in the next test, which
    // needs the user to act.
    app.server.refuse('POST /readiness', 503)
    await app.goOnline()
    expect(app.text('.queue-entry')).toContain('Повторим при синхронизации')
    app.find<HTMLDetailsElement>('.queue-panel').open = true
    // Placed before the wait, so that the app's own next attempt is caught and still running when
    // the button is pressed.
    const answer = app.server.hold('POST /readiness')
    await app.wait(5_000)
    await app.press('[data-queue-retry]')
    expect(app.text('.status-message')).toMatch(/^Отправка уже выполняется/)
    // The status message makes the page change, and the panel the user has opened must not fold up
    // because of it.
    expect(app.find<HTMLDetailsElement>('.queue-panel').open).toBe(true)

    answer.release()
    await app.settled()
    expect(app.has('.queue-panel')).toBe(false)
  })

  it('discards a rejected write only after a confirmation', async () => {
    const app = await startApp({ as: 'athlete', isOffline: true })
    await reopen(app, [createWrite(app, 'readiness')])
    app.server.refuse('POST /readiness', 422, 'painLevel must be a number')
    await app.goOnline()
    expect(app.text('.queue-entry')).toContain('Нужно исправить · не отправлено')
    // Sending the same body again would be rejected again, so no retry is offered, only correcting
    // or discarding.
    expect(app.has('[data-queue-retry]')).toBe(false)

    // The dialog is declined first and the entry has to survive, then accepted.
    vi.stubGlobal('confirm', () => false)
    await app.press('[data-queue-discard]')
    expect(app.has('.queue-entry')).toBe(true)
    vi.stubGlobal('confirm', () => true)
    await app.press('[data-queue-discard]')
    expect(app.text('.status-message')).toBe('Неотправленная запись удалена с телефона.')
    expect(app.stored(QUEUE)).toEqual([])
  })
})

/** Returns the athlete's first session with at least two blocks, and the IDs of two of them. */
function findSession(app: TestApp) {
  const plans = app.stored<MobileDataSnapshot>(SNAPSHOT)?.assignedPlans ?? []
  for (const plan of plans) {
    const session = plan.day.sessions.find(({ blocks }) => blocks.length >= 2)
    if (session) return { plan, session, blockIds: session.blocks.slice(0, 2).map(({ id }) => id) }
  }
  // Fails loudly when the data no longer fits, since a test without two blocks would prove
  // nothing.
  throw new Error('No plan of the athlete has a session with two blocks')
}

/**
 * The queue is written between closing and opening, so a running app can neither overwrite it nor
 * overlook it.
 */
async function reopen(app: TestApp, queue: PendingSyncAction[]): Promise<void> {
  await app.close()
  app.storage.setItem(QUEUE, JSON.stringify(queue))
  await app.open()
}

function createWrite(app: TestApp, kind: 'readiness' | 'execution', body?: object): PendingSyncAction {
  // Derived from the kind and the body, so two reports that differ only in `assignedBlockId` get
  // different IDs and idempotency keys. Without a body the ID is "readiness undefined", which is
  // enough for a single entry. Fields of `body` are spread last and replace the defaults.
  const id = `${kind} ${JSON.stringify(body)}`
  return {
    id,
    kind,
    label: 'Запись',
    endpoint: `/${kind}`,
    method: 'POST',
    body: { entryDate: '2026-03-11', ...GOOD_MORNING, ...body },
    idempotencyKey: id,
    ownerUserId: app.user?.id ?? null,
    ownerUserRole: app.user?.role ?? null,
    createdAt: '2026-03-11T05:00:00.000Z',
    attempts: 0,
    lastError: null,
    nextAttemptAt: null,
  }
}
