import { afterAll, beforeAll, expect, test } from 'vitest'
import { BrowserRun, findBarriers } from './harness'

let run: BrowserRun
beforeAll(async () => {
  run = await BrowserRun.start()
})
afterAll(() => run.stop())

test('an athlete links a watch on a small phone, also in large text and without barriers', async () => {
  const { page } = await run.visit({
    as: 'athlete',
    hasDirectWatch: true,
    healthConsent: 'granted',
    phone: 'android',
  })
  await page.setViewportSize({ width: 360, height: 740 })
  await page.addStyleTag({ content: 'html { font-size: 32px }' })
  await page.getByRole('button', { name: 'Часы', exact: true }).click()
  await page.getByRole('button', { name: /^Настройка часов/ }).click()
  await page.getByText('Для прямой синхронизации выберите часы и сохраните ключ.').waitFor()
  await page.locator('summary', { hasText: /^Настройка$/ }).click()
  await page.getByRole('button', { name: 'Найти часы' }).click()
  await page.getByRole('button', { name: 'Выбрать' }).first().click()
  const key = page.getByLabel('Ключ часов')
  await key.fill(await page.evaluate('phone.directWatch.watch.showNewKey()'))
  await key.press('Enter')
  await page.getByText('Часы готовы к синхронизации.').waitFor()
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(360)
  expect(await findBarriers(page)).toEqual([])
})
