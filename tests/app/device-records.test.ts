import { expect, it, vi } from 'vitest'
import type { MobileDataSnapshot } from '../../src/types/snapshot'
import { startApp } from './harness'

const NIKITA = 'nikita@kaldrin.example'
const EVENING = '2026-03-11T21:00:00'

it('counts a training once that two applications have written into Health Connect', async () => {
  vi.spyOn(console, 'info').mockReturnValue()
  const app = await startApp({ as: NIKITA, phone: 'android', healthConsent: 'granted', now: EVENING })
  Object.assign(app.phone?.healthConnect ?? {}, { hasCopiedWorkouts: true })
  await app.press('[data-screen=results]')
  await app.press('[data-device-health-sync]')
  await app.press('[data-screen=watches]')
  await app.press('[data-watch-workouts-open]')
  expect(app.text('.workout-day')).toContain('2 тренировки · 2.8 ч')
  const { deviceHealthSummaries = [] } = app.stored<MobileDataSnapshot>('kaldrin.mobile.snapshot') ?? {}
  expect(deviceHealthSummaries[0]?.workout).toMatchObject({ count: 2, totalDurationMinutes: 170 })
})
