/*
 * Checks that workouts which reach the server from several sources are counted and shown as one.
 * The first test syncs a simulated Android phone; the second saves the same wrestling workout from
 * two providers and follows it through the coach's screens.
 */
import { expect, it, vi } from 'vitest'
import type { DeviceWorkout } from '../../src/types/device-health'
import type { MobileDataSnapshot } from '../../src/types/snapshot'
import { makeWorkout, makeWorkoutSamples } from '../records'
import { startApp, type TestApp } from './harness'

const NIKITA = 'nikita@kaldrin.example'
const TODAY = '2026-03-11'
const LINK = '[data-device-workout-link]'
const EVENING = `${TODAY}T21:00:00`

it('counts a workout only once if two apps have written it to Health Connect', async () => {
  vi.spyOn(console, 'info').mockReturnValue()
  const app = await startApp({ as: NIKITA, phone: 'android', healthConsent: 'granted', now: EVENING })
  // Has to be set before the sync, which reads the workouts.
  Object.assign(app.phone?.healthConnect ?? {}, { hasCopiedWorkouts: true })
  await app.press('[data-screen=results]')
  await app.press('[data-device-health-sync]')
  await app.press('[data-screen=watches]')
  await app.press('[data-watch-workouts-open]')
  // 170 minutes are 2.83 hours, shown as 2.8. Counted copies would raise both numbers.
  expect(app.text('.workout-day')).toContain('2 тренировки · 2.8 ч')
  const { deviceHealthSummaries = [] } = app.stored<MobileDataSnapshot>('kaldrin.mobile.snapshot') ?? {}
  expect(deviceHealthSummaries[0]?.workout).toMatchObject({ count: 2, totalDurationMinutes: 170 })
})

/** Saves a wrestling workout from 17:30 to 18:55, as recorded by one provider. */
const saveWrestlingWorkout = (app: TestApp, provider: string, fields: Partial<DeviceWorkout>) =>
  app.elsewhere(NIKITA, 'POST /device-health/workouts', {
    entryDate: TODAY,
    provider,
    workouts: [
      {
        ...makeWorkout({ entryDate: TODAY, provider, workoutType: 'wrestling', durationMinutes: 85 }),
        startTime: new Date(`${TODAY}T17:30:00`).toISOString(),
        endTime: new Date(`${TODAY}T18:55:00`).toISOString(),
        sourceWorkoutId: `${provider} wrestling`,
        ...fields,
      },
    ],
  })

it('adds the heart rate of the watch to a linked workout that has only the calories from Health Connect', async () => {
  const app = await startApp({ as: 'coach', now: EVENING })
  await saveWrestlingWorkout(app, 'health-connect', { activeCalories: 680 })
  await app.press('[data-screen=athletes]')
  await app.fill('[data-athlete-select]', 'athlete-nikita')
  await app.press('[data-screen=results]')
  // Skips the first option and links the workout offered after it.
  const [, workoutOption] = app.find<HTMLSelectElement>(LINK).options
  await app.fill(LINK, workoutOption?.value ?? '')

  // One sample a minute from 17:30 to 18:55, with both ends: minutes 0 to 85 make 86 samples.
  const startsAt = new Date(`${TODAY}T17:30:00`).getTime()
  const samples = makeWorkoutSamples(86).map((sample, minute) => ({
    ...sample,
    sampleTime: new Date(startsAt + minute * 60_000).toISOString(),
  }))
  // Arrives only after the link was made, so the linked workout has to take over the heart rate
  // later.
  await saveWrestlingWorkout(app, 'direct-watch', { samples, averageHeartRateBpm: 140 })
  // The workout was saved from another device, so this page has to load it first.
  await app.press('[data-refresh]')
  expect(app.text('.device-workout-target')).toMatch(/Калории 680 ?Средний пульс 140/)

  await app.press('[data-coach-device-workout-detail]')
  expect(app.text('main')).toMatch(/Калории 680.*86 точек ЧСС/)
})
