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

/** The watch has closed its files of the day. */
const EVENING = new Date('2026-03-11T21:30:00')
const HISTORY = '[data-direct-watch-history-sync]'

let run: BrowserRun
beforeAll(async () => {
  run = await BrowserRun.start(EVENING)
})
afterAll(() => run.stop())

/** As its owner does it, who finds the key on the watch. */
async function linkWatch(page: Page): Promise<void> {
  // The phone may read the watch by itself as soon as it is linked, and fetches the weather for it.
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

test('an athlete links a watch on a small phone, also in large text and without barriers', async () => {
  const { page } = await run.visit({ as: 'athlete', healthConsent: 'granted', phone: 'android' })
  await page.setViewportSize({ width: 360, height: 740 })
  await page.addStyleTag({ content: 'html { font-size: 32px }' })
  await linkWatch(page)
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(360)
  expect(await findBarriers(page)).toEqual([])
})

test('a watch gives a day and its history over a broken network, and keeps what the server lacks', async () => {
  const { page } = await run.visit({
    as: 'nikita@kaldrin.example',
    healthConsent: 'granted',
    phone: 'android',
  })
  await linkWatch(page)
  const countFiles = () => page.evaluate(() => window.phone.directWatch.watch.files.length)
  await page.evaluate(since => {
    const { coordinator, watch } = window.phone.directWatch
    // Nobody has to wait for a watch that is let go at once.
    Object.assign(coordinator, { bridgeMs: 0, readingMs: 0 })
    // Another phone has taken over whatever is older.
    watch.forget(watch.files.filter(({ endsAt }) => endsAt < since).map(({ id }) => id))
  }, Date.parse('2026-03-08T00:00:00'))

  await page.getByRole('button', { name: 'Обновить данные' }).click()
  await page.getByText('Данные часов обновлены.').waitFor()
  const setDelay = (delayMs: number) =>
    page.evaluate(delay => {
      window.phone.directWatch.delayMs = delay
    }, delayMs)
  // The network goes while the watch is read: a request under way would take half a minute to fail.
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
  const answer = await page.request.get('/api/v1/device-health/daily-summaries')
  const { summaries }: { summaries: DeviceHealthDailySummary[] } = await answer.json()
  // The first of the nights had begun the day before.
  const days = ['2026-03-07', '2026-03-08', '2026-03-09', '2026-03-10', '2026-03-11']
  expect(summaries.map(({ entryDate }) => entryDate).sort()).toEqual(days)
})
