import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { DemoUser } from '../demo-session'
import { BrowserRun } from './harness'

let run: BrowserRun
beforeAll(async () => {
  run = await BrowserRun.start(new Date('2026-03-11T07:30:00'))
})
afterAll(() => run.stop())

const openTab = (page: Page, name: string) =>
  page.locator('.bottom-nav').getByRole('button', { name }).click()

test.each<[string, DemoUser, string]>([
  ['Принять версию', 'canteen', 'Заказы'],
  ['Отметить выдачу', 'canteen', 'Заказы'],
  ['Ознакомился', 'athlete', 'Тренер'],
])('a keyboard goes on where «%s» stood, which is gone once it was pressed', async (name, as, tab) => {
  const { page } = await run.visit({ as })
  page.on('dialog', dialog => dialog.accept())
  await openTab(page, tab)
  await page.waitForLoadState('networkidle')
  const button = page.getByRole('button', { name }).last()
  const count = await page.getByRole('button', { name }).count()
  await button.press('Enter')
  await expect.poll(() => page.getByRole('button', { name }).count()).toBeLessThan(count)
  await page.waitForLoadState('networkidle')
  const place = await page.evaluate(() => window.scrollY)
  await page.keyboard.press('Tab')
  const jump = await page.evaluate(from => Math.abs(window.scrollY - from), place)
  expect(jump).toBeLessThan(844)
  expect(
    await page.evaluate(() => document.activeElement?.closest('.app-topbar, .coach-utility-menu')),
  ).toBeNull()
})

test('the next Tab goes on where a button was locked or left while its answer was awaited', async () => {
  const { page } = await run.visit({ as: 'athlete' })
  await openTab(page, 'Факт')
  await page.waitForLoadState('networkidle')
  await page.getByRole('button', { name: 'Загрузить историю' }).press('Enter')
  await page.waitForLoadState('networkidle')
  await page.keyboard.press('Tab')
  expect(await page.evaluate(() => document.activeElement?.closest('.screen-panel'))).not.toBeNull()
})

test('the head of a section keeps the focus while the page is drawn anew, so that Enter opens it', async () => {
  const { page } = await run.visit({ as: 'athlete' })
  await openTab(page, 'Факт')
  await page.waitForLoadState('networkidle')
  const head = page.locator('.session-card:not([open]) > summary').first()
  await head.focus()
  const drawn = await head.elementHandle()
  await page.context().setOffline(true)
  await expect.poll(() => drawn?.evaluate(element => element.isConnected)).toBe(false)
  await page.keyboard.press('Enter')
  expect(await page.locator('.session-card[open]').count()).toBe(1)
})

test('the arrow keys move between the periods of the watch', async () => {
  const { page } = await run.visit({ as: 'athlete' })
  await openTab(page, 'Часы')
  await page.getByRole('button', { name: /^Шаги/ }).click()
  await page.getByRole('tab', { name: 'День' }).focus()
  for (const [key, name] of [
    ['ArrowRight', 'Неделя'],
    ['End', 'Месяц'],
    ['ArrowRight', 'День'],
  ] as const) {
    await page.keyboard.press(key)
    const tab = page.getByRole('tab', { name, selected: true })
    expect(await tab.evaluate(button => button === document.activeElement)).toBe(true)
  }
})
