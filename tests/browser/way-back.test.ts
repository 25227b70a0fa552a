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
const getHeading = (page: Page) => page.locator('.screen-panel h2').first()
/** What the shell asks before it closes the application. */
const canGoBack = (page: Page) => page.evaluate(() => Reflect.get(window, 'navigation').canGoBack as boolean)
const getFocused = (page: Page) => page.evaluate(() => document.activeElement?.textContent?.trim() ?? '')

test('each "back" of the phone closes the view that was opened last, and the outermost lets the shell close', async () => {
  const { page } = await run.visit({ as: 'athlete' })
  await openTab(page, 'Часы')
  await page.getByRole('button', { name: 'Открыть' }).click()
  await page.getByRole('tab', { name: 'Месяц' }).click()
  await page.getByRole('button', { name: /^Велотренировка/ }).click()
  await expect.poll(() => getHeading(page).textContent()).toBe('Велотренировка')
  for (const view of ['Тренировки', 'Часы']) {
    expect(await canGoBack(page)).toBe(true)
    await page.goBack()
    await expect.poll(() => getHeading(page).textContent()).toBe(view)
  }
  expect(await canGoBack(page)).toBe(false)
})

test.each([
  ['its own way back', (page: Page) => page.getByRole('button', { name: 'Назад' }).click()],
  ['a tab', (page: Page) => openTab(page, 'Часы')],
  ['a reload', (page: Page) => page.reload()],
])(
  'a view that was left by %s leaves no "back" behind, and the next one has its own',
  async (_name, leave) => {
    const { page } = await run.visit({ as: 'athlete' })
    await openTab(page, 'Часы')
    await page.getByRole('button', { name: /^Шаги/ }).click()
    expect(await canGoBack(page)).toBe(true)
    await leave(page)
    await expect.poll(() => canGoBack(page)).toBe(false)

    await openTab(page, 'Часы')
    await page.getByRole('button', { name: 'Настройка часов' }).click()
    await page.goBack()
    await page.getByRole('button', { name: 'Настройка часов' }).waitFor()
    expect(await canGoBack(page)).toBe(false)
  },
)

test('quick presses lose no step: what is opened while the page still goes back is closed by the next "back"', async () => {
  const { page } = await run.visit({ as: 'athlete' })
  await openTab(page, 'Часы')
  await page.evaluate(() => {
    const press = (hook: string) => document.querySelector<HTMLElement>(`[data-watch-${hook}]`)?.click()
    for (const hook of ['detail=steps', 'detail-back', 'settings-open', 'settings-back', 'workouts-open'])
      press(hook)
  })
  await expect.poll(() => canGoBack(page)).toBe(true)
  expect(await getHeading(page).textContent()).toBe('Тренировки')
  await page.goBack()
  await expect.poll(() => getHeading(page).textContent()).toBe('Часы')
  expect(await canGoBack(page)).toBe(false)
})

test('a tab opens at its top, however long the browser takes to leave the former view', async () => {
  const { page } = await run.visit({ as: 'athlete' })
  await openTab(page, 'Часы')
  await page.evaluate(() => {
    window.scrollTo(0, document.body.scrollHeight)
    const go = history.go.bind(history)
    history.go = steps => setTimeout(go, 200, steps)
  })
  await page.getByRole('button', { name: 'Настройка часов' }).click()
  await openTab(page, 'Главная')
  await expect.poll(() => canGoBack(page)).toBe(false)
  await settled(page)
  expect(await page.evaluate(() => window.scrollY)).toBe(0)
})

test('a coach begins at the heading of a report or a day, and comes back to the line that led there', async () => {
  const { page } = await run.visit({ as: 'coach' })
  const line = page.locator('[data-coach-priority-signal]').first()
  const name = await line.textContent()
  await line.press('Enter')
  await page.locator('[data-coach-inbox-back]').waitFor()
  const athlete = await getHeading(page).textContent()
  expect(await getFocused(page)).toBe(athlete)
  await page.locator('summary:has([data-connection-status])').click()
  await page.getByRole('button', { name: 'Конфиденциальность' }).click()
  await page.goBack()
  await expect.poll(() => getHeading(page).textContent()).toBe(athlete)
  await page.goBack()
  await line.waitFor()
  expect(await getFocused(page)).toBe(name)

  const day = page.locator('[data-coach-priority-open]:not([data-coach-priority-signal])').first()
  await day.press('Enter')
  await page.getByRole('heading', { name: 'Выполнение' }).waitFor()
  expect(await getFocused(page)).toBe('Выполнение')
  await page.goBack()
  await day.waitFor()
  expect(await page.evaluate(() => document.activeElement?.outerHTML)).toBe(
    await day.evaluate(button => button.outerHTML),
  )
})

test('a report of another day is no view: whoever chooses a day finds its list', async () => {
  const { page } = await run.visit({ as: 'coach' })
  await page.locator('[data-coach-priority-signal]').first().click()
  await page.locator('[data-coach-inbox-back]').waitFor()
  await openTab(page, 'Команда')
  await page.getByRole('button', { name: 'Вчера' }).click()
  await settled(page)
  expect(await canGoBack(page)).toBe(false)
  await openTab(page, 'Входящие')
  await expect.poll(() => getHeading(page).textContent()).toBe('Входящие')
  await expect.poll(() => canGoBack(page)).toBe(false)
  await page.getByRole('button', { name: 'Сегодня' }).click()
  await settled(page)
  expect(await getHeading(page).textContent()).toBe('Входящие')
  expect(await canGoBack(page)).toBe(false)
})
