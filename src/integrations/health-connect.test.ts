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
const SILENTLY = { requestAuthorization: false }

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(`${DAY}T21:00:00`), toFake: ['Date', 'setInterval', 'clearInterval'] })
  localStorage.clear()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('reads a day and its workouts once the phone permits it', async () => {
  const phone = openPhone('android').healthConnect
  await expect(readHealthConnectDailySummary(DAY, SILENTLY)).rejects.toThrow('Доступ к Health Connect')
  expect(phone.permission).toBe('not asked')

  const summary = await readHealthConnectDailySummary(DAY)
  expect(summary).toMatchObject({ entryDate: DAY, provider: 'health-connect', workout: { count: 2 } })
  const { workouts } = await readHealthConnectDeviceWorkouts(DAY, SILENTLY)
  expect(workouts.map(workout => [workout.workoutType, workout.samples.length])).toEqual([
    ['strength', 86],
    ['wrestling', 86],
  ])
})

it('takes a half given permission and an empty day as they are', async () => {
  const phone = openPhone('android').healthConnect
  phone.permission = 'half given'
  expect(await readHealthConnectDailySummary(DAY, SILENTLY)).toMatchObject({
    sleep: { durationMinutes: expect.any(Number) },
    heartRate: null,
  })
  phone.isEmpty = true
  expect(await readHealthConnectDailySummary(DAY, SILENTLY)).toMatchObject({ sleep: null, heartRate: null })
})

it('says what a phone without the plugin lacks', async () => {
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

it('gives the user 45 seconds for the permission', async () => {
  const Plugins = { HealthConnect: { requestAuthorization: () => new Promise(() => {}) } }
  vi.stubGlobal('Capacitor', { Plugins })
  const ended = vi.fn()
  requestHealthConnectAuthorization().catch(error => ended(error.message))
  await vi.advanceTimersByTimeAsync(44_000)
  expect(ended).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1000)
  expect(ended).toHaveBeenCalledWith(
    'Health Connect не ответил на запрос разрешений за 45 сек. Проверьте разрешения Health Connect и повторите синхронизацию.',
  )
})
