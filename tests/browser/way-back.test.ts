/*
 * Checks that the phone's "back" and the views on the screen stay in step with the browser's
 * history. The tests share one `BrowserRun`, and each visits a page of its own, so that its
 * history begins fresh. They open and close views, go back with `page.goBack`, and compare the
 * heading, the focus or the scroll position. `canGoBack` then shows whether an entry is left over.
 * History moves asynchronously, so many of these checks poll or wait for the page to settle first.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { BrowserRun, settled } from './harness'

let run: BrowserRun
beforeAll(async () => {
  run = await BrowserRun.start(new Date('2026-03-11T21:00:00'))
})
afterAll(() => run.stop())

const openTab = (page: Page, name: string) =>
  page.locator('.bottom-nav').getByRole('button', { name, exact: true }).click()
/**
 * Returns a locator, not an element, so each poll looks the heading up again after a render.
 */
const getHeading = (page: Page) => page.locator('.screen-panel h2').first()
/** True if the phone's "back" leads to another view. Otherwise the native shell closes the application. */
const canGoBack = (page: Page) => page.evaluate(() => Reflect.get(window, 'navigation').canGoBack as boolean)
/**
 * If nothing has the focus, the active element is the body, and its long text fails the
 * comparison.
 */
const getFocusedText = (page: Page) => page.evaluate(() => document.activeElement?.textContent?.trim() ?? '')

test('the phone’s "back" closes the open views one by one, the last opened first, and then the application', async () => {
  const { page } = await run.visit({ as: 'athlete' })
  await openTab(page, 'Часы')
  await page.getByRole('button', { name: 'Открыть' }).click()
  await page.getByRole('tab', { name: 'Месяц' }).click()
  await page.getByRole('button', { name: /^Велотренировка/ }).click()
  await expect.poll(() => getHeading(page).textContent()).toBe('Велотренировка')

  // Only two steps lead from the workout to the first view. If choosing the month tab added a
  // history entry, the second step would still show the list of workouts.
  for (const view of ['Тренировки', 'Часы']) {
    expect(await canGoBack(page)).toBe(true)
    await page.goBack()
    await expect.poll(() => getHeading(page).textContent()).toBe(view)
  }
  expect(await canGoBack(page)).toBe(false)
})

test.each([
  ['its back button', (page: Page) => page.getByRole('button', { name: 'Назад' }).click()],
  ['a tab', (page: Page) => openTab(page, 'Часы')],
  ['a reload', (page: Page) => page.reload()],
])(
  'after a view was closed by %s, the phone’s "back" closes the application, or the next view that is opened',
  async (_name, leave) => {
    const { page } = await run.visit({ as: 'athlete' })
    await openTab(page, 'Часы')
    await page.getByRole('button', { name: /^Шаги/ }).click()
    expect(await canGoBack(page)).toBe(true)
    await leave(page)
    // Polls, because the entry of the closed view may disappear only after the action has
    // returned.
    await expect.poll(() => canGoBack(page)).toBe(false)

    await openTab(page, 'Часы')
    await page.getByRole('button', { name: 'Настройка часов' }).click()
    // One step must close the settings. A leftover entry of the steps view would make the last
    // check fail.
    await page.goBack()
    await page.getByRole('button', { name: 'Настройка часов' }).waitFor()
    expect(await canGoBack(page)).toBe(false)
  },
)

test('a view that is opened right after others were closed is closed by the next "back"', async () => {
  const { page } = await run.visit({ as: 'athlete' })
  await openTab(page, 'Часы')
  // Presses the buttons in one step, so that the browser's history is still going back from the closed views.
  await page.evaluate(() => {
    // The hook completes an attribute name, optionally with a value: `detail=steps` becomes
    // `[data-watch-detail=steps]`. A missing button is skipped silently, so each view must be
    // rendered before the next press.
    const press = (hook: string) => document.querySelector<HTMLElement>(`[data-watch-${hook}]`)?.click()
    // Opens and closes two views and leaves the third open. That third view must survive the steps
    // back that belong to the first two.
    for (const hook of ['detail=steps', 'detail-back', 'settings-open', 'settings-back', 'workouts-open'])
      press(hook)
  })

  await expect.poll(() => canGoBack(page)).toBe(true)
  expect(await getHeading(page).textContent()).toBe('Тренировки')
  await page.goBack()
  await expect.poll(() => getHeading(page).textContent()).toBe('Часы')
  expect(await canGoBack(page)).toBe(false)
})

test('a tab opens at its top, even if the browser’s history is slow to leave the view that was open before', async () => {
  const { page } = await run.visit({ as: 'athlete' })
  await openTab(page, 'Часы')
  await page.evaluate(() => {
    window.scrollTo(0, document.body.scrollHeight)
    // `go` needs `history` as its `this`, hence the binding. Only calls through `history.go` are
    // delayed, by 200 ms each.
    const go = history.go.bind(history)
    history.go = steps => setTimeout(go, 200, steps)
  })

  await page.getByRole('button', { name: 'Настройка часов' }).click()
  await openTab(page, 'Главная')

  // Waits until the delayed step back is done. An earlier check of the scroll position would miss
  // a late jump.
  await expect.poll(() => canGoBack(page)).toBe(false)
  await settled(page)
  expect(await page.evaluate(() => window.scrollY)).toBe(0)
})

test('a report or a day opens with the focus on its heading, and "back" returns the focus to the row that opened it', async () => {
  const { page } = await run.visit({ as: 'coach' })
  const reportRow = page.locator('[data-coach-priority-signal]').first()
  // Read before the row is opened, for the comparison after the return. `getFocusedText` trims its
  // result and this call doesn't, so the row's text must have no outer spaces.
  const rowText = await reportRow.textContent()
  await reportRow.press('Enter')
  await page.locator('[data-coach-inbox-back]').waitFor()
  const athlete = await getHeading(page).textContent()
  expect(await getFocusedText(page)).toBe(athlete)

  // Opens a second view above the report, so the first "back" must return to the report and the
  // second to the list.
  await page.locator('summary:has([data-connection-status])').click()
  await page.getByRole('button', { name: 'Конфиденциальность' }).click()
  await page.goBack()
  await expect.poll(() => getHeading(page).textContent()).toBe(athlete)
  await page.goBack()
  await reportRow.waitFor()
  expect(await getFocusedText(page)).toBe(rowText)

  // Report rows are excluded by their signal attribute, which leaves the rows that open a day.
  const dayRow = page.locator('[data-coach-priority-open]:not([data-coach-priority-signal])').first()
  await dayRow.press('Enter')
  await page.getByRole('heading', { name: 'Выполнение' }).waitFor()
  expect(await getFocusedText(page)).toBe('Выполнение')
  await page.goBack()
  await dayRow.waitFor()
  // Compares the whole markup, so that another row with the same text but different attributes
  // doesn't pass.
  expect(await page.evaluate(() => document.activeElement?.outerHTML)).toBe(
    await dayRow.evaluate(button => button.outerHTML),
  )
})

test('an open report is closed when the coach selects another day, so that the inbox shows the list of that day', async () => {
  const { page } = await run.visit({ as: 'coach' })
  await page.locator('[data-coach-priority-signal]').first().click()
  await page.locator('[data-coach-inbox-back]').waitFor()
  await openTab(page, 'Команда')
  await page.getByRole('button', { name: 'Вчера' }).click()
  await settled(page)
  // Selecting the day in another tab must also remove the report's history entry, or "back" would
  // lead to a closed report.
  expect(await canGoBack(page)).toBe(false)

  await openTab(page, 'Входящие')
  await expect.poll(() => getHeading(page).textContent()).toBe('Входящие')
  await expect.poll(() => canGoBack(page)).toBe(false)
  // Returning to the first day must not open the report again.
  await page.getByRole('button', { name: 'Сегодня' }).click()
  await settled(page)
  expect(await getHeading(page).textContent()).toBe('Входящие')
  expect(await canGoBack(page)).toBe(false)
})
