// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ATHLETE, openSignedInApp } from '../../../tests/signed-in-app'
import { openPhone } from '../../../tests/simulated-phone'
import { classifyHealthSyncFailure } from '../../integrations/health-sync-failure'
import { grantHealthDataConsent } from '../../privacy/health-data-consent'
import { gatherWatchSourceEvidence } from './watch-source.actions'

beforeEach(() => {
  // Fakes only the listed timer functions, so `Date` still follows the real clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval', 'clearInterval'] })
  vi.spyOn(console, 'info').mockReturnValue()
})
afterEach(() => {
  vi.useRealTimers()
})

function openAndroid() {
  const { app } = openSignedInApp(ATHLETE, { healthDataConsent: grantHealthDataConsent() })
  return { app, phone: openPhone('android') }
}

it('keeps the newer source if an older request finishes later', async () => {
  const { app, phone } = openAndroid()
  // The first request meets a detector that needs 5 seconds, the second one a detector without
  // delay. So the request that started first finishes last.
  phone.watchSourceDetector.delayMs = 5000
  const first = app.deviceHealth.refreshWatchSourceResolution()
  phone.watchSourceDetector.delayMs = 0
  phone.watchSourceDetector.apps = [{ packageName: 'com.huawei.health', installed: true }]
  await app.deviceHealth.refreshWatchSourceResolution()
  const { watchSourceResolution } = app.state
  expect(watchSourceResolution?.displayLabel).toBe('Источник: Huawei через Health Connect')

  await vi.advanceTimersByTimeAsync(5000)
  await first
  // `toBe` compares identity: the late result must not replace the stored one, not even with an
  // equal object.
  expect(app.state.watchSourceResolution).toBe(watchSourceResolution)
})

it("treats a health store that doesn't respond as unavailable, not as a missing permission", async () => {
  const { app, phone } = openAndroid()
  // With endless delays, only the time limits in the code under test can end the wait.
  phone.healthConnect.delayMs = Number.POSITIVE_INFINITY
  phone.watchSourceDetector.delayMs = Number.POSITIVE_INFINITY
  // Not awaited yet, because the promise can't settle until the fake clock has moved on by the 20
  // seconds named in the expected message.
  const gathering = gatherWatchSourceEvidence(app, '2026-03-11')
  await vi.advanceTimersByTimeAsync(20_000)
  const { detection, healthConnectAvailability, healthConnectFailure } = await gathering
  expect(detection).toEqual({ reason: 'Поиск часов не ответил за 20 сек.', watchCandidates: [] })
  expect(healthConnectAvailability.available).toBe(false)
  expect(classifyHealthSyncFailure(healthConnectFailure)).toBe('failed')
})
