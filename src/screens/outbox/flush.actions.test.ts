// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { makePlan } from '../../../tests/records'
import { ATHLETE, openSignedInApp, settle } from '../../../tests/signed-in-app'
import { todayValue } from '../../lib/dates'
import { grantHealthDataConsent, revokeHealthDataConsent } from '../../privacy/health-data-consent'
import { loadQueue, saveQueue } from '../../storage/local-store'
import { loadSnapshot } from '../../storage/stored-snapshot'
import { createPendingAction } from '../../sync/pending-action'
import type { SyncActionKind } from '../../types/sync'

const DAYS = ['2025-03-10', '2025-03-11', '2025-03-12']

it('sends no more health data once the consent is withdrawn, and all the rest', async () => {
  const { app, server, records } = openQueue('device-health', 'readiness')
  Object.assign(records, { '/device-health/daily-summaries': {}, '/readiness': {} })
  const answer = server.hold('POST /device-health/daily-summaries')
  const flush = app.queue.tryFlushQueue()
  await settle(server)

  app.setQuietly({ healthDataConsent: revokeHealthDataConsent(app.state.healthDataConsent) })
  answer.release()
  expect(await flush).toMatchObject({
    healthSyncedCount: 1,
    consentBlockedCount: 2,
    syncedKinds: ['device-health', 'readiness'],
  })
  expect(server.seen('POST /device-health/daily-summaries')).toHaveLength(1)
  expect(loadQueue()).toEqual([])
  expect(app.state.healthSyncReliability.status).toBe('idle')
})

it('tells what became of the writes and how long health data still waits', async () => {
  const { app, server, records } = openQueue('device-health', 'readiness')
  records['/readiness'] = {}
  server.refuse('POST /readiness', 403, 'Отказано')
  const nextAttemptAt = new Date(Date.now() + 300_000).toISOString()
  saveQueue(
    loadQueue().map(action =>
      action.kind === 'device-health' ? { ...action, attempts: 2, nextAttemptAt } : action,
    ),
  )

  await app.queue.tryFlushQueue()
  expect(app.state).toMatchObject({
    isSyncing: false,
    message: 'Синхронизировано: 2. Не отправляется из-за прав: 1. Ожидают безопасного интервала повтора: 3',
    healthSyncReliability: { status: 'queued', queuedActionCount: 3, nextAutomaticAttemptAt: nextAttemptAt },
  })
})

it('has many check-ins in the copy before the page may be closed, ten in one change', async () => {
  const { app, server } = openSignedInApp(ATHLETE)
  const days = Array.from({ length: 11 }, (_, day) => `2025-03-${day + 10}`)
  saveQueue(days.map(entryDate => createPendingAction('readiness', { entryDate }, ATHLETE.id, ATHLETE.role)))
  for (const entryDate of days.slice(0, 10)) {
    const entry = { athleteId: 'anna', entryDate, explanation: [], score: 80, status: 'green' }
    server.answer('POST /readiness', { entry })
  }
  const last = server.hold('POST /readiness')
  const changeData = vi.spyOn(app, 'changeData')
  const flush = app.queue.tryFlushQueue()
  await settle(server)
  expect(changeData).toHaveBeenCalledTimes(1)
  expect(loadSnapshot(ATHLETE.id).readinessHistory).toHaveLength(10)
  expect(app.state.queue).toEqual(loadQueue())
  expect(loadQueue()).toMatchObject([{ body: { entryDate: days[10] } }])
  last.release()
  await flush
})

it('shows nobody a sent write that waits, should the same athlete sign in again meanwhile', async () => {
  const { app, server, records } = openQueue('readiness')
  records['/readiness'] = {}
  const answer = server.hold('POST /readiness')
  app.setQuietly({ queue: loadQueue() })
  const flush = app.queue.tryFlushQueue()
  await settle(server)
  app.sessionGeneration += 1
  answer.release()
  await flush
  expect(app.state.queue).toEqual(loadQueue())
})

it('shows nothing as waiting that another tab has sent', async () => {
  const { app } = openQueue('readiness')
  app.update({ queue: loadQueue() })
  saveQueue([])
  await app.queue.tryFlushQueue({ silent: true })
  expect(app.root.querySelector('.queue-panel')).toBeNull()
})

it('lets a refresh through that a failing write has run beside', async () => {
  const { app, server, records } = openQueue('readiness')
  Object.assign(records, {
    '/plans/assigned': { assignedPlans: [makePlan('plan', todayValue())] },
    '/execution': { results: [] },
  })
  const answer = server.hold('GET /plans/assigned')
  const refresh = app.refresh.refreshData(true)
  await settle(server)
  await app.queue.tryFlushQueue({ silent: true })
  answer.release()
  await refresh
  expect(loadQueue()).toHaveLength(DAYS.length)
  expect(app.state.data.assignedPlans).toHaveLength(1)
})

/** One write of each kind for each day. */
function openQueue(...kinds: SyncActionKind[]) {
  const signedIn = openSignedInApp(ATHLETE, { healthDataConsent: grantHealthDataConsent() })
  const queue = kinds.flatMap(kind =>
    DAYS.map(entryDate =>
      createPendingAction(kind, { entryDate, provider: 'health-connect' }, ATHLETE.id, ATHLETE.role),
    ),
  )
  saveQueue(queue)
  return signedIn
}
