import { afterEach, describe, expect, it, vi } from 'vitest'
import { GOOD_MORNING } from '../records'
import { startApp, type TestApp } from './harness'

const MOSCOW = 'Europe/Moscow'
const HOUR = 3_600_000
const CARD = '[data-execution-session-key]'
const ADAPTATION = '[data-mobile-adapted-plan]'
const TIRED = { ...GOOD_MORNING, sleepHours: 6, generalFeeling: 3, fatigueLevel: 4 }

afterEach(() => void vi.unstubAllEnvs())

/** An athlete whose phone shows the given time, far from the server. */
function startIn(zone: string, now: string): Promise<TestApp> {
  vi.stubEnv('TZ', zone)
  return startApp({ as: 'athlete', now, serverZone: MOSCOW })
}

describe('in New York, once it is midnight for the server', () => {
  it('leaves the day its training, its reduced load and its report', async () => {
    const app = await startIn('America/New_York', '2026-03-11T15:58:00')
    await app.elsewhere('athlete', 'POST /readiness', { ...TIRED, entryDate: '2026-03-11' })
    await app.press('[data-refresh]')
    await app.press('[data-screen=results]')
    expect(app.has(ADAPTATION)).toBe(true)

    await app.wait(HOUR + 5 * 60_000)
    await app.press('[data-athlete-history-more]')
    // Some servers know the adaptation of their own day alone.
    app.server.answer('GET /adapted-plan', { adaptedPlan: null })
    await app.press('[data-refresh]')
    expect(app.has(ADAPTATION)).toBe(true)
    expect(app.text(CARD)).not.toContain('Архив')
    await app.press(`${CARD} > summary`)
    await app.press('[data-diary-completion="completed"]')
    await app.press('[data-execution-save-session]')
    expect(app.text('[data-status-message]')).toBe('Сохранено выполнение тренировки.')
  })
  it('takes off what the coach has taken off', async () => {
    const app = await startIn('America/New_York', '2026-03-11T17:30:00')
    await app.press('[data-screen=results]')
    expect(app.text(CARD)).not.toContain('Архив')
    await app.elsewhere('coach', 'DELETE /plans/assigned/plan-artyom-2026-03-11')
    await app.press('[data-refresh]')
    expect(app.text(CARD)).toContain('Архив')
  })
})

it('reduces the load of an early morning in Vladivostok, where the server still has yesterday', async () => {
  const app = await startIn('Asia/Vladivostok', '2026-03-11T06:20:00')
  await app.elsewhere('athlete', 'POST /readiness', { ...TIRED, entryDate: '2026-03-11' })
  await app.press('[data-refresh]')
  await app.press('[data-screen=results]')
  expect(app.has(ADAPTATION)).toBe(true)
})
