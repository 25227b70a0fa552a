/*
 * Checks how pain reports reach the coach's day switch over several days. The reports are sent
 * from other devices while the test moves the clock, and the coach's app is closed and reopened
 * around them. The button for yesterday carries the count while that day is yesterday; later the
 * picker carries it.
 */
import { expect, it, vi } from 'vitest'
import { serializeAthleteSessionDiary } from '../../src/lib/diary/athlete-session-diary'
import type { AssignedPlan } from '../../src/types/training'
import { startApp, type TestApp } from './harness'

const DAY = '2026-03-11'
const YESTERDAY = '[data-coach-day-shift="-1"]'
const HALF_AN_HOUR = 30 * 60_000

it('tells a coach in the morning how many pains of the last days wait, also those that come late', async () => {
  const app = await startApp({ as: 'coach' })
  await app.close()
  await reportPain(app, 'athlete', `${DAY}T21:00:00`)
  // From here on, March 11 is yesterday for the coach.
  vi.setSystemTime('2026-03-12T07:00:00')
  await app.open()
  await app.wait(10_000)
  expect(app.text(YESTERDAY)).toBe('Вчера о боли: 1')

  // It has waited overnight for a network.
  await reportPain(app, 'ruslan@kaldrin.example')
  // The second report was given no time of its own, so it was sent on March 12 but belongs to
  // March 11.
  await app.wait(HALF_AN_HOUR)
  expect(app.text(YESTERDAY)).toBe('Вчера о боли: 2')

  // Nobody looks on the day after.
  await app.close()
  vi.setSystemTime('2026-03-14T07:00:00')
  await app.open()
  await app.press('[data-screen=inbox]')
  await app.wait(15_000)
  expect(app.text(YESTERDAY)).toBe('Вчера')
  expect(app.text('.picker')).toMatch(/^Быстрый выбор о боли: 2 /)
  // Once March 11 itself is selected, the picker no longer mentions pain.
  await app.fill('[data-coach-day-plan-date]', DAY)
  expect(app.text('.picker')).toMatch(/^Быстрый выбор \d/)
  expect(app.text('main')).toMatch(/Шея или голова.*Нужен ответ/)
})

/** The neck, and training stopped. */
async function reportPain(app: TestApp, as: Parameters<TestApp['elsewhere']>[0], at?: string): Promise<void> {
  if (at) vi.setSystemTime(at)
  // The plan is looked up by the day of the pain, whatever the clock says.
  const answer = await app.elsewhere(as, `GET /plans/assigned?scope=all&entryDate=${DAY}`)
  const [plan] = (answer as { assignedPlans: AssignedPlan[] }).assignedPlans
  await app.elsewhere(as, 'POST /execution', {
    assignedPlanId: plan?.id,
    assignedBlockId: plan?.day.sessions[0]?.blocks[0]?.id,
    completed: false,
    notes: serializeAthleteSessionDiary({
      completion: 'partial',
      blockers: ['pain_or_restriction'],
      restriction: { bodyArea: 'neck_or_head', side: 'both', change: 'appeared', impact: 'stopped_session' },
    }),
  })
}
