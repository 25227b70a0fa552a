import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { SimulatedPhone } from '../../phone/phone'
import type { DeviceHealthDailySummary } from '../../src/types/device-health'
import { BrowserRun, findBarriers } from './harness'

declare global {
  interface Window {
    phone: SimulatedPhone
  }
}

/** By this time, the watch has completed its activity files of the day. */
const EVENING = new Date('2026-03-11T21:30:00')
const HISTORY = '[data-direct-watch-history-sync]'

let run: BrowserRun
beforeAll(async () => {
  run = await BrowserRun.start(EVENING)
})
afterAll(() => run.stop())

/** Links the watch in the steps of its owner, who reads the authentication key on the watch. */
async function linkWatch(page: Page): Promise<void> {
  // After linking, the application may start a device read by itself, which also fetches the weather for the watch.
  await page.route('https://*.open-meteo.com/**', route =>
    route.fulfill({ json: {}, headers: { 'Access-Control-Allow-Origin': '*' } }),
  )
  await page.getByRole('button', { name: 'Часы', exact: true }).click()
  await page.getByRole('button', { name: /^Настройка часов/ }).click()
  await page.getByText('Для прямой синхронизации выберите часы и сохраните ключ.').waitFor()
  await page.getByRole('button', { name: 'Подключить часы' }).click()
  await page.getByRole('button', { name: 'Найти часы' }).click()
  await page.getByRole('button', { name: 'Выбрать' }).first().click()
  const key = page.getByLabel('Ключ часов')
  await key.fill(await page.evaluate(() => window.phone.directWatch.watch.showNewKey()))
  await key.press('Enter')
  await page.getByRole('button', { name: 'Да, записи мои' }).click()
  await page.getByText('Часы готовы к синхронизации.').waitFor()
}

test('a watch can be linked on a narrow phone with text at 200 %, without accessibility errors', async () => {
  const { page } = await run.visit({ as: 'athlete', healthConsent: 'granted', phone: 'android' })
  await page.setViewportSize({ width: 360, height: 740 })
  await page.addStyleTag({ content: 'html { font-size: 32px }' })
  await linkWatch(page)
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(360)
  expect(await findBarriers(page)).toEqual([])
})

test('a history read that has lost the network can be continued, and the watch keeps its files until they are sent', async () => {
  const { page } = await run.visit({
    as: 'nikita@kaldrin.example',
    healthConsent: 'granted',
    phone: 'android',
  })
  await linkWatch(page)
  const countFiles = () => page.evaluate(() => window.phone.directWatch.watch.files.length)
  await page.evaluate(since => {
    const { coordinator, watch } = window.phone.directWatch
    // Background reads take no time, so that the test doesn't wait for them.
    Object.assign(coordinator, { bridgeMs: 0, readingMs: 0 })
    // Leaves only the last four days on the watch, to keep the test short.
    watch.forget(watch.files.filter(({ endsAt }) => endsAt < since).map(({ id }) => id))
  }, Date.parse('2026-03-08T00:00:00'))

  await page.getByRole('button', { name: 'Обновить данные' }).click()
  await page.getByText('Данные часов обновлены.').waitFor()
  const setDelay = (delayMs: number) =>
    page.evaluate(delay => {
      window.phone.directWatch.delayMs = delay
    }, delayMs)

  // Slows the watch down, so that the network is lost during a device read. A lost request would need half a minute
  // to fail.
  await setDelay(1000)
  await page.locator(HISTORY).click()
  await page
    .locator('.watch-history .chip')
    .getByText(/^[23]\//)
    .waitFor()
  await page.context().setOffline(true)
  await setDelay(0)
  await page.getByText('История часов частично загружена').waitFor()
  expect(await countFiles()).toBeGreaterThan(0)

  await page.context().setOffline(false)
  await page.getByRole('button', { name: 'Дочитать историю' }).click()
  await page.getByText('История часов загружена: все доступные дни').waitFor()
  expect(await countFiles()).toBe(0)

  const response = await page.request.get('/api/v1/device-health/daily-summaries')
  const { summaries }: { summaries: DeviceHealthDailySummary[] } = await response.json()
  // Also contains March 7, because the sleep of the first night began in its evening.
  const days = ['2026-03-07', '2026-03-08', '2026-03-09', '2026-03-10', '2026-03-11']
  expect(summaries.map(({ entryDate }) => entryDate).sort()).toEqual(days)
})
