import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { serializeAthleteSessionDiary } from '../../src/lib/diary/athlete-session-diary'
import type { AssignedPlan } from '../../src/types/training'
import { BrowserRun, findBarriers, measure, settled } from './harness'

/** One athlete has reported a pain this morning; the others have reported yesterday. */
const EVENING = new Date('2026-03-11T20:30:00')
const ROW = '[data-coach-priority-athlete]'
const REVIEW = '[data-generate-coach-ai-review]'

let run: BrowserRun
beforeAll(async () => {
  run = await BrowserRun.start(EVENING)
})
afterAll(() => run.stop())

test('a coach finds the urgent report, answers it, and the athlete reads the answer', async () => {
  const page = await openTeam()
  expect(await findBarriers(page)).toEqual([])
  const filter = page.getByRole('button', { name: /^Нужен ответ/ })
  await filter.click()
  await expect.poll(() => page.locator(ROW).count()).toBe(1)
  // One question: the team is still being read, and each answer draws the page anew.
  expect(await page.evaluate(() => document.activeElement?.textContent)).toMatch(/^Нужен ответ/)

  await openTab(page, 'Входящие')
  expect(await findBarriers(page)).toEqual([])
  await page.locator('[data-coach-inbox-signal].is-urgent').click()
  await page.getByRole('heading', { name: 'Илья Воронцов' }).waitFor()
  expect(await findBarriers(page)).toEqual([])
  await page.getByLabel('Остановить контактную работу').check()
  await page.getByLabel('Ответ спортсмену').fill('Неделю без ковра')
  await page.getByRole('button', { name: 'Отправить спортсмену' }).click()
  await page.getByText('Ждём ознакомления').waitFor()
  await expect.poll(() => page.locator('[data-coach-inbox-response-form]').count()).toBe(0)
  await page.goBack()
  const row = page.locator('[data-coach-inbox-athlete=athlete-ilya]')
  await expect.poll(() => row.textContent()).toContain('Ждём спортсмена')

  const { page: athlete } = await run.visit({ as: 'ilya@kaldrin.example' })
  await openTab(athlete, 'Тренер')
  const answer = athlete.locator('[data-athlete-coach-message]').filter({ hasText: 'Неделю без ковра' })
  await answer.getByRole('button', { name: 'Ознакомился' }).click()
  await athlete.getByText('Вы подтвердили ознакомление с решением тренера.').waitFor()
  await page.locator('[data-refresh]').first().dispatchEvent('click')
  await expect.poll(() => row.textContent()).toContain('Закрыто')
})

test('a review says that its day has changed, and the phone’s own draft that it is one', async () => {
  const page = await openTeam()
  // A day that was reported exercise by exercise.
  await page.locator('[data-coach-day-date]').fill('2026-03-08')
  await page.locator('[data-coach-priority-open=athlete-kirill]').click()
  const card = page.locator('section').filter({ has: page.locator(`:scope > ${REVIEW}`) })
  // As long as the day is being read, the coach is asked to press again.
  await settled(page)
  await page.locator(REVIEW).click()
  await card.getByText(/^Сформировано: .* · Разбор по правилам/).waitFor()
  expect(await card.textContent()).not.toContain('Разбор устарел')
  expect(await findBarriers(page)).toEqual([])

  const correction = page.locator('details:has(> div > form [name^=correctionExerciseDuration])').first()
  await correction.locator('> summary').click()
  const form = correction.locator('form')
  await form.locator('[name^=correctionExerciseDuration]').first().fill('50')
  await form.getByLabel('Причина исправления').fill('Уточнено по видео')
  await form.getByRole('button', { name: 'Сохранить исправление' }).click()
  await page.getByText('Факт исправлен.').waitFor()
  expect(await card.locator('.is-stale').textContent()).toBe(
    'Разбор устарел: выбранный день обновился после последнего разбора.',
  )

  await page.context().setOffline(true)
  await page.locator(REVIEW).click()
  await page.getByText('Нет сети: показан локальный черновой разбор.').waitFor()
  await expect.poll(() => card.textContent()).toMatch(/Локальный разбор: день отмечен как/)
})

test('a long review comes in below the button that was pressed for it', async () => {
  const page = await openTeam()
  await openTab(page, 'Факт')
  await page.locator('[data-execution-session]').first().waitFor()
  // A new tab goes to its top with the next frame.
  await page.waitForTimeout(100)
  await page.evaluate(hook => document.querySelector(hook)?.scrollIntoView({ block: 'center' }), REVIEW)
  const press = (hook: string) => {
    const button = document.querySelector<HTMLElement>(hook)
    if (button?.textContent?.includes('Обновить разбор')) return button.getBoundingClientRect().top
    button?.focus()
    button?.click()
    return null
  }
  // As long as the day is being read, the coach is asked to press again.
  const readTop = () => page.evaluate(press, REVIEW)
  await expect.poll(readTop, { interval: 1_000, timeout: 30_000 }).not.toBeNull()
  expect(await readTop()).toBeGreaterThan(0)
  expect(await readTop()).toBeLessThan(844)
})

test('a report that comes in moves no row under the finger', async () => {
  const page = await openTeam()
  const readOrder = () => page.locator(`${ROW} h3`).allTextContents()
  const readTop = () =>
    page.evaluate(
      () =>
        document.querySelector('[data-coach-priority-athlete=athlete-stepan]')?.getBoundingClientRect().top ??
        NaN,
    )
  await page.evaluate(() =>
    document.querySelector('[data-coach-priority-athlete=athlete-stepan]')?.scrollIntoView(),
  )
  const [before, top] = [await readOrder(), await readTop()]

  // Beside the rows, which would open a day.
  await page.mouse.move(5, 300)
  await page.mouse.down()
  await reportPain('vera')
  await page.waitForTimeout(7000)
  expect(await readOrder()).toEqual(before)
  await page.mouse.up()
  await expect.poll(async () => (await readOrder()).indexOf('Вера Ким')).toBeLessThan(2)
  expect(Math.abs((await readTop()) - top)).toBeLessThan(3)
})

test('a coach answers one report after the other without looking for the way', async () => {
  for (const login of ['kirill', 'zaur']) await reportPain(login)
  const page = await openTeam()
  await openTab(page, 'Входящие')
  await settled(page)
  const waiting = page.locator('[data-coach-inbox-signal]').filter({ hasText: 'Нужен ответ' })
  await waiting.nth(1).waitFor()
  await waiting.first().tap()
  await page.getByLabel('Без изменений').check()
  await page.getByLabel('Ответ спортсмену').fill('Отдыхай')
  await page.getByRole('button', { name: 'Отправить спортсмену' }).press('Enter')
  const isAtHand = (selector: string) =>
    page.evaluate(wanted => {
      const { activeElement } = document
      const { top = -1 } = activeElement?.getBoundingClientRect() ?? {}
      return activeElement === document.querySelector(wanted) && top >= 0 && top < window.innerHeight
    }, selector)
  await expect.poll(() => isAtHand('[data-coach-inbox-back]')).toBe(true)
  await page.keyboard.press('Enter')
  await expect.poll(() => isAtHand('[data-coach-inbox-signal]')).toBe(true)
  expect(await page.evaluate(() => document.activeElement?.textContent)).toContain('Нужен ответ')
})

test('a coach who writes an answer is led to the pain that came meanwhile', async () => {
  await reportPain('stepan', 'unchanged')
  const page = await openTeam()
  await openTab(page, 'Входящие')
  await page.locator('[data-coach-inbox-athlete=athlete-stepan]').click()
  await page.getByLabel('Без изменений').check()
  await page.getByLabel('Ответ спортсмену').fill('Завтра на ковёр')
  await reportPain('stepan', 'worsened')
  await page.getByRole('button', { name: 'Отправить спортсмену' }).tap()
  const refusal = page.getByText('Пока вы писали, спортсмен изменил отчёт о боли')
  await refusal.waitFor()
  const pain = await measure(page.getByText('Усилилось во время работы'))
  expect(pain.top).toBeGreaterThan((await measure(refusal)).bottom)
  expect(pain.bottom).toBeLessThan(600)
  await page.getByRole('button', { name: 'Отправить спортсмену' }).tap()
  await page.getByText('Ждём ознакомления').waitFor()
})

async function openTeam(): Promise<Page> {
  const { page } = await run.visit({ as: 'coach' })
  await page.setViewportSize({ width: 360, height: 740 })
  await expect.poll(() => page.locator(ROW).count()).toBe(12)
  return page
}

async function openTab(page: Page, name: string): Promise<void> {
  await page.locator('.bottom-nav').getByRole('button', { name }).click()
}

async function reportPain(login: string, change = 'worsened'): Promise<void> {
  const { page } = await run.visit({ as: `${login}@kaldrin.example` })
  const headers = { 'X-Kaldrin-Mobile': '1' }
  const { assignedPlans } = await (await page.request.get('/api/v1/plans/assigned', { headers })).json()
  const plan: AssignedPlan = assignedPlans.find(({ day }: AssignedPlan) => day.dayDate === '2026-03-11')
  const restriction = { bodyArea: 'back', side: 'both', change, impact: 'stopped_session' }
  const data = {
    assignedPlanId: plan.id,
    assignedBlockId: plan.day.sessions[0]?.blocks[0]?.id,
    completed: false,
    setsCompleted: null,
    repsCompleted: null,
    weightKg: null,
    durationMinutes: 20,
    rpe: 5,
    notes: serializeAthleteSessionDiary({
      completion: 'partial',
      blockers: ['pain_or_restriction'],
      restriction,
    }),
  }
  const saved = await page.request.post('/api/v1/execution', { data, headers })
  expect(saved.ok()).toBe(true)
}
