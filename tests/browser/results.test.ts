/*
 * Plays the athlete and the coach in a browser and checks the results screen: how reports are
 * saved, sent, answered and corrected, and that the page doesn't jump while someone works in it.
 * Tests that need both sides save a report on the athlete's page first, then open a second page as
 * the coach. The data of a run outlives a single test, so the tests that save reports use
 * different sessions. `openResults` leads each test to the screen, while `fetchReports` and
 * `respondToReports` talk to the server directly.
 */
import type { Locator, Page, Request } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { addDays } from '../../src/lib/dates'
import { serializeCoachDiaryResponse } from '../../src/lib/diary/coach-diary-response'
import type { ExecutionResult } from '../../src/types/training'
import { BrowserRun, findBarriers, getTop, measure, settled, TODAY } from './harness'

/**
 * Set in `beforeAll`, so it can be used only inside tests and hooks, not while the module loads.
 */
let run: BrowserRun
beforeAll(async () => {
  run = await BrowserRun.start()
})
afterAll(() => run.stop())

/**
 * Serves both as a part of the server's paths and as the option value in the coach's select. It
 * has to be the user that `visit` signs in as 'athlete', because the first test compares the
 * blocks sent by that page with this athlete's reports.
 */
const ATHLETE = 'athlete-artyom'
const CARD = '[data-execution-session-key]'

test('a report of three blocks that was saved offline is sent without repeats after a restart, and the coach sees it', async () => {
  const { page } = await run.visit({ as: 'athlete' })
  const context = page.context()
  // Filled by a listener on the context instead of the page, so it covers the page that saves the
  // report as well as the one that is opened after it.
  const sentBlockIds: string[] = []
  context.on(
    'request',
    request => isReport(request) && sentBlockIds.push(request.postDataJSON().assignedBlockId),
  )
  // The native shell has the application's files on the phone. Here, the server also delivers them offline.
  await context.route(
    url => !url.pathname.startsWith('/api/'),
    async route => route.fulfill({ response: await route.fetch() }),
  )

  await openResults(page)
  await page.locator(CARD).first().locator('summary').first().click()
  await context.setOffline(true)
  await page.getByRole('button', { name: 'По плану' }).click()
  await page.getByLabel('Что важно знать тренеру?').fill('Последний подход дался тяжело')
  await page.getByRole('button', { name: 'Сохранить тренировку' }).click()
  await expect.poll(() => page.locator(CARD).first().textContent()).toContain('Ожидает отправки')
  // Closing the page discards everything that the application holds in memory. The context keeps
  // its storage, so the new page can know of the waiting report only from there.
  await page.close()

  const reopened = await context.newPage()
  await reopened.goto('/')
  await openResults(reopened)
  const card = reopened.locator(CARD).first()
  expect(await card.textContent()).toContain('Ожидает отправки')
  // An attempt to send would be in the list too, even a failed one, because the event fires when a
  // request is issued.
  expect(sentBlockIds).toEqual([])

  await context.setOffline(false)
  await expect.poll(() => card.textContent()).toContain('Отчёт сохранён')
  // Both checks are needed. The ids a, b, c, a would pass the first with three different values,
  // but fail the second with a length of 4.
  expect(new Set(sentBlockIds).size).toBe(3)
  expect(sentBlockIds).toHaveLength(3)

  const { page: coach } = await run.visit({ as: 'coach' })
  const reports = await fetchReports(coach, TODAY)
  // Both sides are sorted, because the order in which the server lists the blocks doesn't matter
  // here. `sort` also reorders `sentBlockIds` itself, which is harmless after the last check of
  // its order.
  expect(reports.map(report => report.assignedBlockId).sort()).toEqual(sentBlockIds.sort())
  await openResults(coach)
  await coach.getByLabel('Выбрать спортсмена').selectOption(ATHLETE)
  await coach.getByText('Последний подход дался тяжело').first().waitFor()
  expect(await findBarriers(coach)).toEqual([])
})

test('the open line with the workouts of a day stays visible when the coach has linked the last workout', async () => {
  const { page } = await run.visit({ as: 'coach' })
  await openResults(page)
  await page.getByLabel('Единый день').selectOption(addDays(TODAY, -1))
  const values = page.locator('.day-figures > summary')
  const line = page.locator('.day-support').last()
  const workout = page.locator('[data-device-workout-link]').first()
  await line.waitFor({ state: 'hidden' })
  await values.click()
  await line.locator('summary').first().click()
  // The link has to be read before it is removed: afterwards the select holds the empty value, and
  // the test couldn't restore the same workout.
  const linked = await workout.inputValue()
  await workout.selectOption('')
  await line.getByText('0/1').waitFor()
  // Toggles the figures back before the workout is linked again. `selectOption` waits for a
  // visible select, so the line now has to be visible without their help.
  await values.click()

  await workout.selectOption(linked)
  await line.getByText('1/1').waitFor()
  expect(await workout.isVisible()).toBe(true)
})

test('a report of two blocks is still shown as saved after the athlete has confirmed the coach’s response', async () => {
  const { page } = await run.visit({ as: 'athlete' })
  const day = addDays(TODAY, 2)
  // A locator searches the page anew at each use. This one therefore still finds the session after
  // the refresh and the reload below, although the elements are new by then.
  const card = page.locator(CARD).filter({ hasText: 'Кросс' })
  await openResults(page)
  await page.getByLabel('Открыть другую дату').fill(day)
  await card.locator('summary').first().click()
  await page.getByRole('button', { name: 'С изменениями' }).click()
  await page.getByRole('button', { name: 'Сохранить тренировку' }).click()
  await expect.poll(() => card.textContent()).toContain('Отчёт сохранён')

  const { page: coach } = await run.visit({ as: 'coach' })
  const reports = await fetchReports(coach, day)
  // A report is stored per block, so one press of the save button gives two results for this
  // session.
  expect(reports).toHaveLength(2)
  await respondToReports(coach, reports, 'Завтра без бега')

  // Refreshes from within the application, so the first check of the card runs in the same page
  // that saved the report. The reload further down repeats it in a page that has to load
  // everything again.
  await page.getByLabel('Открыть действия профиля').click()
  await page.getByRole('button', { name: 'Обновить' }).click()
  await page.getByText('Завтра без бега').waitFor()
  await page.getByRole('button', { name: 'Ознакомился' }).click()
  await page.getByText('Новый ответ').waitFor({ state: 'detached' })
  expect(await card.textContent()).toContain('Отчёт сохранён')
  expect(await findBarriers(page)).toEqual([])

  await page.reload()
  await openResults(page)
  await page.getByLabel('Открыть другую дату').fill(day)
  await expect.poll(() => card.textContent()).toContain('Отчёт сохранён')
})

test('the date field keeps the focus while a date is typed, and the report of a past day can’t be changed', async () => {
  const { page } = await run.visit({ as: 'athlete' })
  await openResults(page)
  const field = page.getByLabel('Открыть другую дату')
  const yesterday = addDays(TODAY, -1)
  await field.focus()
  // Changes the date by keyboard. If a render replaced the field in response, the new element
  // wouldn't have the focus, and the comparison with `document.activeElement` would fail.
  await page.keyboard.press('ArrowUp')
  expect(await field.evaluate(input => input === document.activeElement)).toBe(true)

  await field.fill(yesterday)
  await page.keyboard.press('Enter')
  await page.getByText('Архивный день доступен только для просмотра').waitFor()
  await page.locator(CARD).first().locator('summary').first().click()
  expect(await page.getByRole('button', { name: 'По плану' }).isDisabled()).toBe(true)
  expect(await findBarriers(page)).toEqual([])
})

test('each press of the history button loads 20 more days of the athlete', async () => {
  const { page } = await run.visit({ as: 'athlete' })
  await openResults(page)
  await page.getByRole('button', { name: 'Загрузить историю' }).click()
  await page.getByText(/История: загружено 20 из/).waitFor()
  // The button has another name after the first load. Its second press adds 20 days to the 20 that
  // are there, hence the 40 below. The patterns leave the total open.
  await page.getByRole('button', { name: 'Загрузить ещё 20 дней' }).click()
  await page.getByText(/История: загружено 40 из/).waitFor()
})

test('the coach’s day select stays in place on the screen when another day is selected', async () => {
  const { page } = await run.visit({ as: 'coach' })
  await openResults(page)
  const daySelect = page.getByLabel('Единый день')
  // Away from the edges, the field has room to move up or down, so a jump in either direction
  // shows. The position is measured only after this scrolling.
  await daySelect.evaluate(field => field.scrollIntoView({ block: 'center' }))
  const top = await getTop(daySelect)
  await daySelect.selectOption(addDays(TODAY, 2))
  await settled(page)
  // The sign of the difference doesn't matter: a shift of 2 pixels up or down passes, one of 3
  // fails.
  expect(Math.abs((await getTop(daySelect)) - top)).toBeLessThan(3)
})

test('the first training session of the day is visible without scrolling', async () => {
  // This athlete has no watch. Workouts from a watch would be above the sessions.
  const { page } = await run.visit({ as: 'nikita@kaldrin.example' })
  await page.setViewportSize({ width: 360, height: 740 })
  await openResults(page)
  await expectAboveTabs(page.locator(`${CARD} > summary`).first())
})

test('a coach’s response opens the training session that it is about and scrolls to its header', async () => {
  const { page } = await run.visit({ as: 'nikita@kaldrin.example' })
  await page.setViewportSize({ width: 360, height: 740 })
  await page.locator('.bottom-nav').getByRole('button', { name: 'Тренер' }).click()
  // Other kinds of messages may be about a cancelled session, which can't be opened.
  await page.locator('[data-athlete-coach-message-entry^="answer-"]').first().click()
  // Matches only an open session. The test itself has clicked no session header, so the press on
  // the message must have opened it.
  await expectAboveTabs(page.locator(`${CARD}[open] > summary`))
})

test('the block that a coach has corrected stays in place on the screen', async () => {
  const { page } = await run.visit({ as: 'athlete' })
  await openResults(page)
  // Today's first session already has the report from the first test, so this one takes the last.
  await page.locator(CARD).last().locator('summary').first().click()
  await page.getByRole('button', { name: 'По плану' }).click()
  await page.getByRole('button', { name: 'Сохранить тренировку' }).click()
  await page.getByText('Отчёт по тренировке сохранён').waitFor()

  const { page: coach } = await run.visit({ as: 'coach' })
  await openResults(coach)
  await coach.getByLabel('Выбрать спортсмена').selectOption(ATHLETE)
  const block = coach.locator('.plan-block:has([data-coach-execution-correction-form])').first()
  await block.getByText('Исправить факт выполнения').click()
  await block.getByLabel('Причина исправления').fill('Уточнено вместе')
  const save = block.getByRole('button', { name: 'Сохранить исправление' })

  // Scrolls the button into view before the block is measured. Otherwise the click could do that
  // scrolling itself, and the test would take it for a jump of the block.
  await save.hover()
  const top = await getTop(block)
  await save.click()
  await block.getByText('История исправлений').waitFor()
  // Compares only the upper edge, so the block may grow downwards when the history of corrections
  // appears in it.
  expect(Math.abs((await getTop(block)) - top)).toBeLessThan(3)
})

/** Expects the whole element to be visible, above the tabs at the lower end of the screen. */
async function expectAboveTabs(element: Locator): Promise<void> {
  const tabs = element.page().locator('.bottom-nav')
  // Measures both elements at each call, so polling can follow a scroll that is still running.
  // With the tabs at 680, an element from 640 to 690 isn't visible yet, and one that starts at -5
  // isn't either.
  const isVisible = async () => {
    const { bottom, top } = await measure(element)
    return top >= 0 && bottom <= (await getTop(tabs))
  }
  await expect.poll(isVisible).toBe(true)
}

async function openResults(page: Page): Promise<void> {
  // Without `exact`, the name would match any button whose name contains this word, in upper or
  // lower case.
  await page.getByRole('button', { name: 'Факт', exact: true }).click()
  await page.getByRole('heading', { name: /^Выполнение/ }).waitFor()
  await settled(page)
}

function isReport(request: Request): boolean {
  // The method matters because the same path also answers reads. The listener in the first test
  // parses a body only after this check has passed, so it never tries to do so for other requests.
  return request.method() === 'POST' && request.url().endsWith('/api/v1/execution')
}

async function fetchReports(coach: Page, day: string): Promise<ExecutionResult[]> {
  // Requests made through a page use the cookies of its context, so this needs the page of a
  // signed-in coach.
  const response = await coach.request.get(`/api/v1/coach/athletes/${ATHLETE}/execution?entryDate=${day}`)
  const { results } = await response.json()
  return results
}

/** Sends one coach response to all blocks of a training session. */
async function respondToReports(coach: Page, reports: ExecutionResult[], message: string): Promise<void> {
  // The plan, the date and the source of the response come from the first report alone. The caller
  // must therefore pass reports of a single session, and at least one.
  const [source] = reports
  const response = { sourceExecutionResultId: source?.id ?? '', decision: 'adjust_next_session', message }
  const data = {
    athleteId: ATHLETE,
    assignedPlanId: source?.assignedPlanId,
    entryDate: source?.trainingDate,
    scope: 'tasks',
    notes: serializeCoachDiaryResponse(response),
    assignedBlockIds: reports.map(report => report.assignedBlockId),
    assignedExerciseIds: [],
  }
  const headers = { 'X-Kaldrin-Mobile': '1' }
  const saved = await coach.request.post('/api/v1/coach/diary', { data, headers })
  // `post` doesn't throw on an error status. Without this check, a refused response would show up
  // only later, as a timeout on the athlete's page.
  expect(saved.ok()).toBe(true)
}
