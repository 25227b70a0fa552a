/*
 * Checks what the app stores and tells the athlete when it reads one day from the phone's health
 * store. The tests start the app at 21:00 through `openPhone` and get back the simulated store
 * that the app reads. Changing that store before the sync button is pressed produces an empty
 * answer, a refused permission, late watch data or no response at all. The result is then read
 * from the messages on the screen or from the local storage.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { HealthStore } from '../../phone/health-store'
import type { HealthSyncReliabilityState } from '../../src/types/device-health'
import type { MobileDataSnapshot } from '../../src/types/snapshot'
import { type StartOptions, startApp } from './harness'

const SYNC = '[data-device-health-sync]'
const TODAY = '2026-03-11'

// Hides the log of the health data sync.
beforeEach(() => {
  vi.spyOn(console, 'info').mockReturnValue()
  vi.spyOn(console, 'warn').mockReturnValue()
})

/** Starts the app after the last training session of the day, for an athlete who has no health data yet. */
async function openPhone(phone: 'ios' | 'android', healthConsent: StartOptions['healthConsent'] = 'granted') {
  const app = await startApp({
    as: 'nikita@kaldrin.example',
    phone,
    healthConsent,
    now: `${TODAY}T21:00:00`,
  })
  const store = phone === 'ios' ? app.phone?.appleHealth : app.phone?.healthConnect
  return { app, store: store as HealthStore }
}

it.each(['ios', 'android'] as const)(
  'saves sleep and workouts of the day on %s after the athlete has granted the consent',
  async phone => {
    const { app } = await openPhone(phone, 'not asked')
    // Granting the consent has to read today's data without a press on the sync button.
    await app.press('[data-health-consent-grant]')
    expect(app.text('.status-error')).toBe('')

    const data = app.stored<MobileDataSnapshot>('kaldrin.mobile.snapshot')
    expect(data?.deviceHealthSummaries.find(day => day.entryDate === TODAY)).toMatchObject({
      id: expect.any(String),
      sleep: { durationMinutes: 442 },
      workout: { count: 2 },
    })
    const workouts = data?.deviceWorkouts.filter(workout => workout.entryDate === TODAY)
    // The order counts here, too: the wrestling has to come before the strength training.
    expect(workouts?.map(workout => workout.workoutType)).toEqual(['wrestling', 'strength'])
  },
)

/**
 * At 21:00 this delay is long enough for the selected day to count as not yet delivered by the
 * watch.
 */
const lateWatch = { bridgeHoursLate: 20 }
const refused = { permission: 'refused' } as const

it.each<['ios' | 'android', Partial<HealthStore>, string]>([
  ['ios', { isEmpty: true }, 'Apple Health подключён, но за выбранный день не отдал'],
  ['ios', refused, 'KALDRIN QEV должен иметь чтение данных'],
  ['ios', lateWatch, 'Huawei Health подключён, но данные часов за выбранный день ещё не выгружены.'],
  ['android', { isEmpty: true }, 'Health Connect не передал сон, пульс, тренировки или шаги'],
  ['android', refused, 'Доступ к Health Connect не разрешён.'],
  ['android', lateWatch, 'Health Sync ещё не записал Huawei-данные за выбранный день.'],
])('explains on %s why there are no health data: %j', async (phone, problem, text) => {
  const { app, store } = await openPhone(phone)
  Object.assign(store, problem)
  await app.press('[data-screen=results]')
  await app.press(SYNC)
  // Some of these explanations are shown as a status and others as an error, so both texts are
  // joined before the search.
  expect(app.text('.status-message') + app.text('.status-error')).toContain(text)
})

it.each(['ios', 'android'] as const)(
  'repeats the sync on %s by itself after the health store has not responded for 20 seconds',
  async phone => {
    const { app, store } = await openPhone(phone)
    store.permission = 'granted'
    // The health store never answers, so only the app's own time limit can end the sync.
    store.delayMs = Number.POSITIVE_INFINITY
    const readStatus = () =>
      app.stored<HealthSyncReliabilityState>('kaldrin.mobile.healthSyncReliability.user-nikita')?.status
    await app.press('[data-screen=results]')
    await app.press(SYNC)
    // One second more than the limit of 20 seconds.
    await app.wait(21_000)
    expect(app.text('.status-error')).toContain('за 20 сек.')
    expect(readStatus()).toBe('retry_scheduled')

    store.delayMs = 0
    // Nobody presses the button again. The scheduled retry has to run within these two minutes.
    await app.wait(120_000)
    expect(readStatus()).toBe('ready')
  },
)
