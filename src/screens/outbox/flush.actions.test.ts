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

/**
 * Each kind passed to openAppWithQueue gets one write for each of these days, so the expected
 * counts below are parts of three.
 */
const DAYS = ['2025-03-10', '2025-03-11', '2025-03-12']

it('after the user has revoked the consent, deletes queued health data without sending it, and sends the other writes', async () => {
  const { app, server, records } = openAppWithQueue('device-health', 'readiness')
  Object.assign(records, { '/device-health/daily-summaries': {}, '/readiness': {} })
  // Keeps the first health write in flight, so that the consent can be revoked between it and the
  // next one.
  const answer = server.hold('POST /device-health/daily-summaries')
  const flush = app.queue.tryFlushQueue()
  await settle(server)

  app.setQuietly({ healthDataConsent: revokeHealthDataConsent(app.state.healthDataConsent) })
  answer.release()
  // The first health write had already left, so it counts as sent. The other two are blocked,
  // because the flush reads the consent from the current state for each write: 1 + 2 = 3 days.
  expect(await flush).toMatchObject({
    healthSyncedCount: 1,
    consentBlockedCount: 2,
    syncedKinds: ['device-health', 'readiness'],
  })
  expect(server.seen('POST /device-health/daily-summaries')).toHaveLength(1)
  expect(loadQueue()).toEqual([])
  expect(app.state.healthSyncReliability.status).toBe('idle')
})

it('shows how many writes were sent, refused and postponed, and stores when health data will be sent again', async () => {
  const { app, server, records } = openAppWithQueue('device-health', 'readiness')
  records['/readiness'] = {}
  server.refuse('POST /readiness', 403, 'Отказано')
  // Five minutes ahead, so the three health writes are not due during this flush.
  const nextAttemptAt = new Date(Date.now() + 300_000).toISOString()
  saveQueue(
    loadQueue().map(action =>
      action.kind === 'device-health' ? { ...action, attempts: 2, nextAttemptAt } : action,
    ),
  )

  await app.queue.tryFlushQueue()
  // One of the three readiness writes is refused with 403, which leaves two sent. The three health
  // writes are postponed and still count as queued.
  expect(app.state).toMatchObject({
    isSyncing: false,
    message: 'Синхронизировано: 2. Не отправляется из-за прав: 1. Ожидают безопасного интервала повтора: 3',
    healthSyncReliability: { status: 'queued', queuedActionCount: 3, nextAutomaticAttemptAt: nextAttemptAt },
  })
})

it('saves ten accepted readiness entries in one step while the eleventh is still being sent', async () => {
  const { app, server } = openSignedInApp(ATHLETE)
  // Gives 2025-03-10 to 2025-03-20. The offset of 10 keeps the day at two digits.
  const days = Array.from({ length: 11 }, (_, day) => `2025-03-${day + 10}`)
  saveQueue(days.map(entryDate => createPendingAction('readiness', { entryDate }, ATHLETE.id, ATHLETE.role)))
  for (const entryDate of days.slice(0, 10)) {
    const entry = { athleteId: 'anna', entryDate, explanation: [], score: 80, status: 'green' }
    server.answer('POST /readiness', { entry })
  }
  const last = server.hold('POST /readiness')
  const changeData = vi.spyOn(app, 'changeData')
  const flush = app.queue.tryFlushQueue()
  // By now ten writes are answered and the eleventh hangs, so the checks below see the state in
  // the middle of the flush.
  await settle(server)
  // Each save blocks the app for a moment, so ten entries must not cause ten saves.
  expect(changeData).toHaveBeenCalledTimes(1)
  expect(loadSnapshot(ATHLETE.id).readinessHistory).toHaveLength(10)
  expect(app.state.queue).toEqual(loadQueue())
  expect(loadQueue()).toMatchObject([{ body: { entryDate: days[10] } }])
  last.release()
  await flush
})

it('removes sent writes from the visible queue if the same athlete has signed in again during the flush', async () => {
  const { app, server, records } = openAppWithQueue('readiness')
  records['/readiness'] = {}
  const answer = server.hold('POST /readiness')
  app.setQuietly({ queue: loadQueue() })
  const flush = app.queue.tryFlushQueue()
  await settle(server)
  // Leaves the user as it is and changes only the counter. The flush must then treat its owner as
  // outdated and still reload the visible queue.
  app.sessionGeneration += 1
  answer.release()
  await flush
  expect(app.state.queue).toEqual(loadQueue())
})

it('removes writes from the visible queue that another tab has sent', async () => {
  const { app } = openAppWithQueue('readiness')
  app.update({ queue: loadQueue() })
  // Changes only the stored queue, as another tab would, while the panel still shows three writes.
  saveQueue([])
  // There is nothing left to send, so the visible queue must be corrected before the flush gives
  // up.
  await app.queue.tryFlushQueue({ silent: true })
  expect(app.root.querySelector('.queue-panel')).toBeNull()
})

it('applies the response of a refresh if a write has failed in the meantime', async () => {
  const { app, server, records } = openAppWithQueue('readiness')
  // Contains no record for '/readiness', so the queued writes fail. A failed write must not
  // outdate the refresh that is already running.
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

/** Opens the app with a queue that contains a write of each kind for each day. */
function openAppWithQueue(...kinds: SyncActionKind[]) {
  // Without the consent, the flush would block the queued health writes instead of sending them.
  const signedIn = openSignedInApp(ATHLETE, { healthDataConsent: grantHealthDataConsent() })
  // Orders the queue by kind, then by day: two kinds give six writes, and those of the first kind
  // come first.
  const queue = kinds.flatMap(kind =>
    DAYS.map(entryDate =>
      createPendingAction(kind, { entryDate, provider: 'health-connect' }, ATHLETE.id, ATHLETE.role),
    ),
  )
  saveQueue(queue)
  return signedIn
}
