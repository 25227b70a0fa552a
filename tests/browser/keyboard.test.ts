import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { DemoUser } from '../demo-session'
import { BrowserRun, settled } from './harness'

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
  await settled(page)
  const button = page.getByRole('button', { name }).last()
  const count = await page.getByRole('button', { name }).count()
  await button.press('Enter')
  await expect.poll(() => page.getByRole('button', { name }).count()).toBeLessThan(count)
  await settled(page)
  const place = await page.evaluate(() => window.scrollY)
  await page.keyboard.press('Tab')
  const jump = await page.evaluate(from => Math.abs(window.scrollY - from), place)
  expect(jump).toBeLessThan(844)
  expect(
    await page.evaluate(() => document.activeElement?.closest('.app-topbar, .coach-utility-menu')),
  ).toBeNull()
})

test.each<[string, DemoUser, string, string, string]>([
  ['Загрузить историю', 'athlete', 'Факт', 'Загрузить ещё 20 дней', 'Загрузить ещё 20 дней'],
  ['Сохранить черновик цели', 'coach', 'Питание', 'сохранена как черновик', 'Сохранить черновик цели'],
])(
  'the next Tab leads to «%s» again, which was locked or got a new version meanwhile',
  async (name, as, tab, outcome, next) => {
    const { page } = await run.visit({ as })
    await openTab(page, tab)
    const button = page.getByRole('button', { name, includeHidden: true })
    await expect.poll(() => button.evaluate(pressWithFocus)).toBe(true)
    await page.getByText(outcome).first().waitFor()
    await settled(page)
    await page.keyboard.press('Tab')
    await expect.poll(() => page.evaluate(() => document.activeElement?.textContent?.trim())).toBe(next)
  },
)

/** Runs in the page, in one step: the first reads draw it anew. False while the button takes no press. */
function pressWithFocus(button: HTMLElement): boolean {
  button.closest('details')?.setAttribute('open', '')
  button.focus()
  const hasFocus = document.activeElement === button
  if (hasFocus) button.click()
  return hasFocus
}

test('the next Tab leads into a form that a button has opened, also once the page was drawn anew', async () => {
  const { page } = await run.visit({ as: 'coach' })
  await openTab(page, 'Питание')
  await settled(page)
  await page.getByRole('button', { name: 'Изменить рацион' }).press('Enter')
  const form = page.locator('form[data-nutrition-draft-form]')
  const drawn = await form.elementHandle()
  await page.context().setOffline(true)
  await expect.poll(() => drawn?.evaluate(element => element.isConnected)).toBe(false)
  await page.keyboard.press('Tab')
  expect(await form.evaluate(element => element.contains(document.activeElement))).toBe(true)
})

test('the head of a section keeps the focus while the page is drawn anew, so that Enter opens it', async () => {
  const { page } = await run.visit({ as: 'athlete' })
  await openTab(page, 'Факт')
  await settled(page)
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
    await expect.poll(() => tab.evaluate(button => button === document.activeElement)).toBe(true)
  }
})
