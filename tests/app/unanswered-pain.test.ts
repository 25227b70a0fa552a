/*
 * Checks that reports of pain stay visible to the coach until they are answered, as a count on the
 * day buttons and as rows of the inbox. The cases cover late reports, missing dates, restarts and
 * removed plans. `reportPain` writes a report straight to the server, so the app learns of it only
 * by loading data, and the cases wait for that after moving the clock. The clock must be set
 * before the step that is meant to happen at that time. The last case takes the athlete's side and
 * checks that a report can be finished without its plan.
 */
import { expect, it, vi } from 'vitest'
import { serializeAthleteSessionDiary } from '../../src/lib/diary/athlete-session-diary'
import type { MobileDataSnapshot } from '../../src/types/snapshot'
import type { AssignedPlan } from '../../src/types/training'
import { startApp, type TestApp } from './harness'

/**
 * The training day of all reports here. It is also part of the id of the plan that `removePlan`
 * deletes.
 */
const DAY = '2026-03-11'
const YESTERDAY = '[data-coach-day-shift="-1"]'
const TODAY = '[data-coach-day-shift=today]'
const HALF_AN_HOUR = 30 * 60_000

it('shows how many reports of pain from the last days need a response, including late ones', async () => {
  const app = await startApp({ as: 'coach' })
  await app.close()
  await reportPain(app, 'athlete', `${DAY}T21:00:00`)
  vi.setSystemTime('2026-03-12T07:00:00')
  await app.open()
  await app.wait(10_000)
  expect(app.text(YESTERDAY)).toBe('Вчера о боли: 1')

  // This athlete had no network in the evening, so that the report arrives in the morning.
  await reportPain(app, 'ruslan@kaldrin.example')
  // The app stays open and has to find the late report by itself. The report is sent on 12 March
  // but belongs to the training of 11 March, so yesterday's count rises from 1 to 2.
  await app.wait(HALF_AN_HOUR)
  expect(app.text(YESTERDAY)).toBe('Вчера о боли: 2')

  // The coach doesn't open the app on 13 March.
  await app.close()
  vi.setSystemTime('2026-03-14T07:00:00')
  await app.open()
  await app.press('[data-screen=inbox]')
  await app.wait(15_000)
  // Yesterday is now 13 March, a day without reports, so its button has no count. The two
  // unanswered reports of 11 March must not vanish with it and are listed in the picker with their
  // date.
  expect(app.text(YESTERDAY)).toBe('Вчера')
  expect(app.text('.picker')).toMatch(/^Быстрый выбор о боли: 2 .*11 мар\. 2026 г\. · нужен ответ о боли/)

  // Once 11 March itself is open, the picker no longer counts its reports, because the page shows
  // them.
  await app.fill('[data-coach-day-plan-date]', DAY)
  expect(app.text('.picker')).toMatch(/^Быстрый выбор \d/)
  expect(app.text('main')).toMatch(/Шея или голова.*Нужен ответ/)
})

it('shows yesterday’s pain within two minutes on a new phone, even if the reports have no date', async () => {
  const app = await startApp({ as: 'coach' })
  await app.close()
  await reportPain(app, 'athlete')
  // Has to come before `open`, so that the new start sees no dates at all. The snapshot is removed
  // as well, because the app could otherwise use what it stored earlier.
  removeTrainingDates(app)
  app.storage.removeItem('kaldrin.mobile.snapshot')
  vi.setSystemTime('2026-03-12T07:00:00')
  await app.open()
  // 110 seconds, just under the two minutes that the title promises.
  await app.wait(110_000)

  expect(app.text(YESTERDAY)).toBe('Вчера о боли: 1')
})

it('shows yesterday’s pain within two minutes after its athlete has returned to the team', async () => {
  const app = await startApp({ as: 'coach' })
  await app.close()
  await reportPain(app, 'athlete')
  vi.setSystemTime('2026-03-12T07:00:00')
  await app.open()
  await app.wait(10_000)
  const isOther = ({ athleteId }: { athleteId: string }) => athleteId !== 'athlete-artyom'
  const { athletes } = (await app.elsewhere('coach', 'GET /coach/athletes')) as MobileDataSnapshot
  const { assignedPlans } = (await app.elsewhere('coach', 'GET /plans/assigned')) as MobileDataSnapshot
  // Both lists are answered without the athlete, as if he had left the team. The second refresh
  // below gets the full lists again, which is his return.
  app.server.answer('GET /coach/athletes', { athletes: athletes.filter(isOther) })
  app.server.answer('GET /plans/assigned', { assignedPlans: assignedPlans.filter(isOther) })
  await app.press('[data-refresh]')
  expect(app.text(YESTERDAY)).toBe('Вчера')

  await app.press('[data-refresh]')
  await app.wait(110_000)
  expect(app.text(YESTERDAY)).toBe('Вчера о боли: 1')
})

it('shows the number of today’s pain reports while the coach is looking at yesterday', async () => {
  const app = await startApp({ as: 'coach' })
  await app.press(YESTERDAY)
  await reportPain(app, 'athlete')
  await app.wait(70_000)
  // A count appears on the button of a day that is not open. After switching to today, the button
  // is plain and the athlete's card shows the pain.
  expect(app.text(TODAY)).toBe('Сегодня о боли: 1')
  expect(app.text('[data-coach-day-shift="1"]')).toBe('Завтра')

  await app.press(TODAY)
  expect(app.text(TODAY)).toBe('Сегодня')
  expect(app.text('[data-coach-priority-athlete=athlete-artyom]')).toContain('о боли')
})

it('opens the list of yesterday’s reports, not the report that was open there last', async () => {
  const app = await startApp({ as: 'coach' })
  await reportPain(app, 'athlete')
  await app.press('[data-screen=inbox]')
  await app.wait(10_000)
  // Opens the single report of 11 March. When that day has become yesterday, its button must lead
  // back to the list and not to this report.
  await app.press(ROW)
  await app.press('[data-screen=dashboard]')
  vi.setSystemTime('2026-03-12T07:00:00')
  await app.wait(5000)
  await app.press('[data-screen=inbox]')
  await app.press(YESTERDAY)

  expect(app.text(ROW)).toContain('Нужен ответ')
})

/** Removes `trainingDate` from all responses, because older servers don't send it. */
function removeTrainingDates({ server }: TestApp): void {
  // Reads the member by its name, past the type checker, so that it can be wrapped and put back
  // below.
  const answer: (request: Request) => Promise<Response> = Reflect.get(server, 'server')
  const respondWithoutDates = async (request: Request) => {
    const response = await answer(request)
    // The old response serves as the options of the new one, which keeps its status and headers.
    return new Response((await response.text()).replaceAll(/"trainingDate":"[^"]+",?/g, ''), response)
  }
  Object.assign(server, { server: respondWithoutDates })
}

/** Sends an athlete's report of neck pain that stopped the training. With `at`, sets the clock first. */
async function reportPain(app: TestApp, as: Parameters<TestApp['elsewhere']>[0], at?: string): Promise<void> {
  if (at) vi.setSystemTime(at)
  // Asks for the plans of `DAY` and not of the current date, so that a report sent the next
  // morning still belongs to that training.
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

it('keeps a report of pain in the inbox of every coach after its plan was removed, and accepts a response', async () => {
  const app = await startApp({ as: 'coach' })
  await reportPain(app, 'athlete')
  await app.press('[data-screen=inbox]')
  await app.wait(10_000)
  await removePlan(app)
  const isShown = () => app.has(ROW) && app.text(ROW).includes('Нужен ответ')
  // Looks 13 times, every ten seconds. A single look at the end would miss a row that disappears
  // with one loading and returns with the next.
  for (let seconds = 0; seconds < 130; seconds += 10) {
    await app.wait(10_000)
    expect(isShown()).toBe(true)
  }
  await app.press('[data-screen=dashboard]')
  expect(app.text('[data-coach-priority-athlete=athlete-artyom]')).toMatch(/Нужен ответ/)
  expect(app.text('[data-coach-priority-athlete=athlete-artyom]')).not.toContain('Не получен отчёт')

  // Starts twice without stored data, once with another athlete selected and once with the one in
  // pain. The row must depend neither on the snapshot nor on the selection.
  for (const selectedAthleteId of ['athlete-alina', 'athlete-artyom']) {
    await app.close()
    app.storage.removeItem('kaldrin.mobile.snapshot')
    app.storage.setItem('kaldrin.mobile.selectedAthleteId', selectedAthleteId)
    await app.open()
    await app.press('[data-screen=inbox]')
    await app.wait(10_000)
    // The id is part of the comparison so that a failure names the selected athlete.
    expect([selectedAthleteId, isShown()]).toEqual([selectedAthleteId, true])
  }
  await app.press(ROW)
  await app.fill('[data-coach-inbox-response-form] [name=notes]', 'К врачу')
  await app.press('[data-coach-inbox-response-form] [value=discuss_in_person]')
  await app.press('[data-coach-inbox-response-form] .primary-action')
  expect(app.text('main')).toContain('Ждём спортсмена')
})

it('lets the athlete finish and save a report after its plan was removed', async () => {
  const app = await startApp({ as: 'athlete' })
  await app.press('[data-screen=results]')
  await app.press('[data-execution-session-key] > summary')
  await app.press('[data-diary-completion=completed]')
  await removePlan(app)
  // Long enough for the app to notice that the plan is gone while the draft is still unsaved.
  await app.wait(130_000)
  expect(app.text('main')).toContain('Черновик на телефоне')

  await app.press('[data-execution-save-session]')
  expect(app.text('[data-status-message]')).toBe('Сохранено выполнение тренировки.')
  // Later loading must not drop the saved report either, although its plan no longer exists.
  await app.wait(70_000)
  expect(app.text('main')).toContain('Отчёт сохранён')

  await app.press('[data-screen=dashboard]')
  expect(app.text('.home-card')).toMatch(/Выполнено/)
})

/**
 * May stand below its uses, because the test callbacks run only after the whole module has been
 * evaluated.
 */
const ROW = '[data-coach-inbox-athlete=athlete-artyom]'

/**
 * Acts as the coach even when the athlete uses the app, so the open app isn't told about the
 * removal.
 */
async function removePlan(app: TestApp): Promise<void> {
  await app.elsewhere('coach', `DELETE /plans/assigned/plan-artyom-${DAY}`)
}
