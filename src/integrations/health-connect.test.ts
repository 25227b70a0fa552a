// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { openPhone } from '../../tests/simulated-phone'
import {
  getHealthConnectAuthorizationStatus,
  getHealthConnectAvailability,
  getHealthConnectDataOrigins,
  readHealthConnectDailySummary,
  readHealthConnectDeviceWorkouts,
  requestHealthConnectAuthorization,
} from './health-connect'

const DAY = '2026-03-11'
const WITHOUT_REQUEST = { requestAuthorization: false }

// Only `Date` and the interval functions are simulated. Code under test that has to react to
// `advanceTimersByTimeAsync` must therefore depend on these, since `setTimeout` still runs in real
// time. The clock shows 21:00 local time, so most of the day is over.
beforeEach(() => {
  vi.useFakeTimers({ now: new Date(`${DAY}T21:00:00`), toFake: ['Date', 'setInterval', 'clearInterval'] })
  localStorage.clear()
})
// Removes a stubbed `Capacitor`, which would otherwise still be found by the next test.
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('reads a day and its workouts only after the user has granted access', async () => {
  const phone = openPhone('android').healthConnect
  await expect(readHealthConnectDailySummary(DAY, WITHOUT_REQUEST)).rejects.toThrow('Доступ к Health Connect')
  // The refused read must not have opened the permission screen either.
  expect(phone.permission).toBe('not asked')

  // This call has no options, so it may ask for access. The access it gains is what lets the next
  // read succeed without a request.
  const summary = await readHealthConnectDailySummary(DAY)
  expect(summary).toMatchObject({ entryDate: DAY, provider: 'health-connect', workout: { count: 2 } })
  const { workouts } = await readHealthConnectDeviceWorkouts(DAY, WITHOUT_REQUEST)
  expect(workouts.map(workout => [workout.workoutType, workout.samples.length])).toEqual([
    ['strength', 86],
    ['wrestling', 86],
  ])
})

it('returns null for data without permission, and for a day without data', async () => {
  const phone = openPhone('android').healthConnect
  // With part of the permissions the read still succeeds, and the data that may not be read is
  // null.
  phone.permission = 'half given'
  expect(await readHealthConnectDailySummary(DAY, WITHOUT_REQUEST)).toMatchObject({
    sleep: { durationMinutes: expect.any(Number) },
    heartRate: null,
  })
  phone.isEmpty = true
  expect(await readHealthConnectDailySummary(DAY, WITHOUT_REQUEST)).toMatchObject({
    sleep: null,
    heartRate: null,
  })
})

it('returns or throws a text for the user if the plugin is missing', async () => {
  // No phone is opened in this test, so there is no plugin. Questions about the state return a
  // reason, whereas reads throw.
  const missing = 'Health Connect ещё не подключён в Android-сборке. Нужен Android Health Connect bridge.'
  expect(await getHealthConnectAvailability()).toEqual({ available: false, reason: missing })
  expect(await getHealthConnectDataOrigins(DAY)).toMatchObject({
    available: false,
    origins: [],
    reason: 'Health Connect bridge ещё не отдаёт источники данных.',
  })
  expect(await requestHealthConnectAuthorization()).toEqual({
    granted: false,
    reason: 'Health Connect ещё не подключён в Android-сборке KALDRIN QEV.',
  })
  expect((await getHealthConnectAuthorizationStatus()).reason).toBe(
    'Health Connect требует ручной проверки разрешений.',
  )
  await expect(readHealthConnectDailySummary(DAY)).rejects.toThrow(missing)
  await expect(readHealthConnectDeviceWorkouts(DAY)).rejects.toThrow(
    'Health Connect bridge does not support device workout details yet.',
  )
})

it('throws if the user does not answer the permission request within 45 seconds', async () => {
  const Plugins = { HealthConnect: { requestAuthorization: () => new Promise(() => {}) } }
  vi.stubGlobal('Capacitor', { Plugins })
  const ended = vi.fn()
  // Not awaited, because the promise can't settle before the clock is moved below. The handler is
  // attached at once, so the rejection is never unhandled.
  requestHealthConnectAuthorization().catch(error => ended(error.message))
  // One second short of the limit nothing may have happened yet; the next 1000 ms complete the 45
  // seconds.
  await vi.advanceTimersByTimeAsync(44_000)
  expect(ended).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1000)
  expect(ended).toHaveBeenCalledWith(
    'Health Connect не ответил на запрос разрешений за 45 сек. Проверьте разрешения Health Connect и повторите синхронизацию.',
  )
})
