import { expect, it, vi } from 'vitest'
import { startApp } from './harness'

/** One athlete has reported a pain this morning. */
const EVENING = '2026-03-11T20:30:00'
const ILYA = '[data-coach-priority-athlete=athlete-ilya]'

it('a coach who has looked at yesterday finds today as it was read, without a network too', async () => {
  const app = await startApp({ as: 'coach', now: EVENING })
  const today = app.text(ILYA)
  expect(today).toContain('Спортсмен сообщил о боли')
  await app.press('[data-coach-day-shift="-1"]')
  await app.wait(10_000)
  await app.goOffline()
  await app.press('[data-coach-day-shift=today]')
  expect(app.text(ILYA)).toBe(today)

  await app.close()
  await app.open()
  expect(app.text(ILYA)).toBe(today)
})

it('stores the copy of a team once a minute while nothing happens', async () => {
  const app = await startApp({ as: 'coach', now: EVENING })
  await app.wait(60_000)
  const store = vi.spyOn(app.storage, 'setItem')
  await app.wait(180_000)
  expect(store.mock.calls.filter(([key]) => key === 'kaldrin.mobile.snapshot')).toHaveLength(3)
})
