/*
 * Drives the coach's screens through pain reports, responses to them and generated reviews, partly
 * with an athlete's page open beside the coach's. `openTeam` gives each test a fresh coach page
 * with a complete team list, and `reportPain` saves a report through the API as if the athlete had
 * sent it. All visits of the run work on the same server data, so reports from one test are still
 * there in the next. The first test expects exactly one urgent athlete and therefore has to come
 * before the tests that report more pain.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { serializeAthleteSessionDiary } from '../../src/lib/diary/athlete-session-diary'
import type { AssignedPlan } from '../../src/types/training'
import { BrowserRun, findBarriers, getTop, measure, settled } from './harness'

/** By this time, only Ilya has reported pain that needs a response today. */
const EVENING = new Date('2026-03-11T20:30:00')
/**
 * The height of the viewport in `openTeam`. The test of the review button also uses it as the
 * lower limit of the visible area.
 */
const SCREEN_HEIGHT = 740
const ROW = '[data-coach-priority-athlete]'
const REVIEW = '[data-generate-coach-ai-review]'

let run: BrowserRun
beforeAll(async () => {
  run = await BrowserRun.start(EVENING)
})
afterAll(() => run.stop())

test('the coach’s response to an urgent report reaches the athlete, whose confirmation closes the report', async () => {
  const page = await openTeam()
  expect(await findBarriers(page)).toEqual([])
  const filter = page.getByRole('button', { name: /^Нужен ответ/ })
  await filter.click()
  // The filter takes effect with a delay, so the count is polled until only the urgent row is
  // left.
  await expect.poll(() => page.locator(ROW).count()).toBe(1)
  // Reads the focused element in one step, because each response of the loading team renders the page again.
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
  // A locator is resolved again at each use, so this one still finds the row after the page has
  // rendered the inbox anew.
  const row = page.locator('[data-coach-inbox-athlete=athlete-ilya]')
  await expect.poll(() => row.textContent()).toContain('Ждём спортсмена')

  // Opens a second page with the athlete's own session. The coach's page stays open, because the
  // end of the test checks how the confirmation shows up there.
  const { page: athlete } = await run.visit({ as: 'ilya@kaldrin.example' })
  await openTab(athlete, 'Тренер')
  const message = athlete.locator('[data-athlete-coach-message]').filter({ hasText: 'Неделю без ковра' })
  await message.getByRole('button', { name: 'Ознакомился' }).click()
  await athlete.getByText('Вы подтвердили ознакомление с решением тренера.').waitFor()

  // Asks for the new state at once. A dispatched event needs neither a visible nor an uncovered
  // button, unlike a normal click.
  await page.locator('[data-refresh]').first().dispatchEvent('click')
  await expect.poll(() => row.textContent()).toContain('Закрыто')
})

test('a review is marked as outdated after a correction of its day, and a review made offline as a local draft', async () => {
  const page = await openTeam()
  // On this day, the athlete has reported each exercise separately.
  await page.locator('[data-coach-day-date]').fill('2026-03-08')
  await page.locator('[data-coach-priority-open=athlete-kirill]').click()
  // Requires the button to be a direct child of the section. Without `:scope >`, outer sections
  // that merely contain the card would match too.
  const card = page.locator('section').filter({ has: page.locator(`:scope > ${REVIEW}`) })

  // While the day is loading, the button creates no review but asks the coach to press it again.
  await settled(page)
  await page.locator(REVIEW).click()
  await card.getByText(/^Сформировано: .* · Разбор по правилам/).waitFor()
  expect(await card.textContent()).not.toContain('Разбор устарел')
  expect(await findBarriers(page)).toEqual([])

  // Matches the field by the beginning of its name, so whatever follows the prefix doesn't matter.
  // The child selectors pick the innermost `details` around the form.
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

  // The card already holds a review from the server, so the text polled below can only come from
  // the new one made without a network.
  await page.context().setOffline(true)
  await page.locator(REVIEW).click()
  await page.getByText('Нет сети: показан локальный черновой разбор.').waitFor()
  await expect.poll(() => card.textContent()).toMatch(/Локальный разбор: день отмечен как/)
})

test('the button that creates a review stays in view when the review appears', async () => {
  const page = await openTeam()
  await openTab(page, 'Факт')
  await page.locator('[data-execution-session]').first().waitFor()
  // The application scrolls a newly opened tab to its top in the next frame.
  await page.waitForTimeout(100)
  // Resolved again on each poll, so a button that was replaced by a new render is still found.
  const button = page.locator(REVIEW)
  await button.evaluate(element => element.scrollIntoView({ block: 'center' }))
  // While the day is loading, the button creates no review but asks the coach to press it again.
  const pressUnlessReviewed = () =>
    button.evaluate((element: HTMLElement) => {
      // The label changes once a review exists. Reading it and pressing in the same browser step
      // leaves no gap in which a render could swap the button.
      const isReviewed = element.textContent.includes('Обновить разбор')
      if (!isReviewed) {
        // A scripted `click()` doesn't move the focus, so it is set first, as it would be for
        // someone who works with the button.
        element.focus()
        element.click()
      }
      return isReviewed
    })

  // Presses at most once per second until the label shows a review. The call that sees the new
  // label returns true without pressing again.
  await expect.poll(pressUnlessReviewed, { interval: 1_000, timeout: 30_000 }).toBe(true)
  // Measured without any scrolling by the test in between: the top edge has to lie between 0 and
  // 740, although the new review has changed the page.
  expect(await getTop(button)).toBeGreaterThan(0)
  expect(await getTop(button)).toBeLessThan(SCREEN_HEIGHT)
})

test('a new report reorders the team list only after the finger is lifted, and keeps the visible row in place', async () => {
  const page = await openTeam()
  const readOrder = () => page.locator(`${ROW} h3`).allTextContents()
  const visibleRow = page.locator('[data-coach-priority-athlete=athlete-stepan]')
  await visibleRow.evaluate(row => row.scrollIntoView())
  const order = await readOrder()
  // Remembered before the new report arrives, to compare it with the position after the list has
  // been reordered.
  const top = await getTop(visibleRow)

  // Presses beside the rows, because a press on a row would open it.
  await page.mouse.move(5, 300)
  // The button stays down until `mouse.up()` below, which stands for a finger resting on the
  // screen while the report comes in.
  await page.mouse.down()
  await reportPain('vera')
  // The application fetches new reports every five seconds.
  await page.waitForTimeout(7000)
  // Seven seconds are longer than the interval of five, so a fetch has taken place. The old order
  // therefore means that the change was held back.
  expect(await readOrder()).toEqual(order)

  await page.mouse.up()
  // Athletes with pain are at the top of the list.
  await expect.poll(async () => (await readOrder()).indexOf('Вера Ким')).toBeLessThan(2)
  // The row may shift by less than three pixels in either direction. A reordering without a scroll
  // correction would move it by whole rows.
  expect(Math.abs((await getTop(visibleRow)) - top)).toBeLessThan(3)
})

test('after a response is sent by keyboard, Enter leads back to the inbox and to the next report without one', async () => {
  // Two reports are needed: one is answered in this test, and the other is left for the focus to
  // land on.
  for (const login of ['kirill', 'zaur']) await reportPain(login)
  const page = await openTeam()
  await openTab(page, 'Входящие')
  await settled(page)
  const unanswered = page.locator('[data-coach-inbox-signal]').filter({ hasText: 'Нужен ответ' })
  // `nth` counts from zero, so this waits until at least two signals without a response are
  // listed.
  await unanswered.nth(1).waitFor()

  await unanswered.first().tap()
  await page.getByLabel('Без изменений').check()
  await page.getByLabel('Ответ спортсмену').fill('Отдыхай')
  // `press` focuses the button before it sends the key, so the whole save happens without a
  // pointer.
  await page.getByRole('button', { name: 'Отправить спортсмену' }).press('Enter')
  const isFocusedInView = (selector: string) =>
    page.evaluate(expected => {
      const { activeElement } = document
      // With no focused element, the top falls back to -1 and the check below fails instead of
      // passing by accident.
      const { top = -1 } = activeElement?.getBoundingClientRect() ?? {}
      // `querySelector` returns the first match, so the focus has to be on the first element that
      // fits the selector. For the list of signals, this means the first signal.
      return activeElement === document.querySelector(expected) && top >= 0 && top < window.innerHeight
    }, selector)

  await expect.poll(() => isFocusedInView('[data-coach-inbox-back]')).toBe(true)
  await page.keyboard.press('Enter')
  await expect.poll(() => isFocusedInView('[data-coach-inbox-signal]')).toBe(true)
  // Tells the next open report from the one just answered, whose text no longer asks for a
  // response.
  expect(await page.evaluate(() => document.activeElement?.textContent)).toContain('Нужен ответ')
})

test('if the pain gets worse while the coach writes a response, the first press shows the pain and the second sends', async () => {
  // Starts with unchanged pain, so that the second report below really differs from the one the
  // coach has open.
  await reportPain('stepan', 'unchanged')
  const page = await openTeam()
  await openTab(page, 'Входящие')
  await page.locator('[data-coach-inbox-athlete=athlete-stepan]').click()
  await page.getByLabel('Без изменений').check()
  await page.getByLabel('Ответ спортсмену').fill('Завтра на ковёр')

  // Saved from another page while the form is still filled in. The coach's page may not know about
  // it when the button is pressed.
  await reportPain('stepan', 'worsened')
  await page.getByRole('button', { name: 'Отправить спортсмену' }).tap()
  const refusal = page.getByText('Пока вы писали, спортсмен изменил отчёт о боли')
  await refusal.waitFor()
  const pain = await measure(page.getByText('Усилилось во время работы'))
  expect(pain.top).toBeGreaterThan(0)
  // The pain has to end above the refusal: both are on the screen, and the message doesn't cover
  // what the coach is asked to read.
  expect(pain.bottom).toBeLessThan((await measure(refusal)).top)

  // Nothing is filled in again, so this also shows that the refused attempt kept the choice and
  // the text.
  await page.getByRole('button', { name: 'Отправить спортсмену' }).tap()
  await page.getByText('Ждём ознакомления').waitFor()
})

/**
 * Makes a new visit for each call and returns only when the team is complete. Counts, orders and
 * positions read afterwards would otherwise depend on how much had loaded.
 */
async function openTeam(): Promise<Page> {
  const { page } = await run.visit({ as: 'coach' })
  await page.setViewportSize({ width: 360, height: SCREEN_HEIGHT })
  // The demo team has twelve athletes.
  await expect.poll(() => page.locator(ROW).count()).toBe(12)
  return page
}

/**
 * Searches only the bottom bar, because the same words can occur elsewhere on the page. The name
 * is matched as a part of the label, so a label with extra text such as a counter also fits.
 */
async function openTab(page: Page, name: string): Promise<void> {
  await page.locator('.bottom-nav').getByRole('button', { name }).click()
}

/** Saves a report of pain for the first training block of today, with the rights of the athlete. */
async function reportPain(login: string, change = 'worsened'): Promise<void> {
  const { page } = await run.visit({ as: `${login}@kaldrin.example` })
  const headers = { 'X-Kaldrin-Mobile': '1' }
  // Requests made through `page.request` share the cookies of the visit, so the server treats them
  // as coming from this athlete.
  const { assignedPlans } = await (await page.request.get('/api/v1/plans/assigned', { headers })).json()
  // The day is the one on which `EVENING` falls. A plan for another day would not count as a
  // report of today.
  const plan: AssignedPlan = assignedPlans.find(({ day }: AssignedPlan) => day.dayDate === '2026-03-11')
  const restriction = { bodyArea: 'back', side: 'both', change, impact: 'stopped_session' }
  // Describes a session broken off after 20 minutes. The pain itself travels in the serialized
  // diary inside `notes`, where `change` is the only part that differs between calls.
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
  // Fails here if the server refuses the report, rather than later with a puzzling timeout in the
  // coach's page.
  expect(saved.ok()).toBe(true)
}
