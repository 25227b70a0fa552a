import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { DemoUser } from '../demo-session'
import { BrowserRun, findBarriers, measure, settled } from './harness'

/** Both trainings of the day are over. */
const EVENING = new Date('2026-03-11T21:00:00')

let run: BrowserRun
beforeAll(async () => {
  run = await BrowserRun.start(EVENING)
})
afterAll(() => run.stop())

const openTab = (page: Page, name: string) =>
  page.locator('.bottom-nav').getByRole('button', { name, exact: true }).click()
const getPlace = (page: Page) => page.evaluate(() => window.scrollY)

async function openWatch(as: DemoUser = 'athlete'): Promise<Page> {
  const { page } = await run.visit({ as })
  await page.setViewportSize({ width: 360, height: 740 })
  await openTab(page, 'Часы')
  await page.locator('.watch-rings').waitFor()
  return page
}

test('an athlete goes from the day down to a workout, and comes back to each place', async () => {
  const page = await openWatch()
  expect(await findBarriers(page)).toEqual([])

  await page.getByRole('button', { name: /^Шаги/ }).click()
  await page.getByRole('tab', { name: 'Месяц' }).click()
  // Thirty days are wider than the phone: the last one is in view.
  await settled(page)
  expect((await measure(page.locator('.watch-detail-trend-chart > :last-child'))).right).toBeLessThanOrEqual(
    360,
  )
  expect(await findBarriers(page)).toEqual([])
  await page.getByRole('button', { name: 'Назад' }).click()

  await page.getByRole('button', { name: 'Открыть' }).click()
  await page.getByRole('tab', { name: 'Месяц' }).click()
  const ride = page.getByRole('button', { name: /^Велотренировка/ })
  await ride.hover()
  const place = await getPlace(page)
  expect(place).toBeGreaterThan(0)
  await ride.click()
  await page.getByRole('img', { name: 'График пульса тренировки' }).waitFor()
  await page.locator('.device-workout-series.speed').waitFor()
  expect(await getPlace(page)).toBe(0)
  expect(await findBarriers(page)).toEqual([])
  await page.getByRole('button', { name: 'Назад' }).click()
  await expect.poll(() => getPlace(page)).toBe(place)
})

test('a coach opens the workout behind a training, and comes back to that training', async () => {
  const { page } = await run.visit({ as: 'coach' })
  await page.setViewportSize({ width: 360, height: 740 })
  await openTab(page, 'Факт')
  const details = page.getByRole('button', { name: 'Детали тренировки' }).first()
  await details.waitFor()
  await settled(page)
  await details.hover()
  const place = await getPlace(page)
  expect(place).toBeGreaterThan(0)
  await details.click()
  await page.getByText('Зоны ЧСС').waitFor()
  expect(await findBarriers(page)).toEqual([])
  await page.goBack()
  await details.waitFor()
  await expect.poll(() => getPlace(page)).toBe(place)
})

test('a chart that a finger has zoomed stays as it is while the data is read again', async () => {
  // A health store knows no course of a day.
  const page = await openWatch('ruslan@kaldrin.example')
  await page.getByRole('button', { name: /^Пульс/ }).click()
  await settled(page)
  const box = await measure(page.locator('.u-over'))
  await page.mouse.move(box.x + 40, box.y + 60)
  await page.mouse.down()
  await page.mouse.move(box.x + 160, box.y + 60, { steps: 4 })
  await page.mouse.up()
  const reset = page.getByRole('button', { name: 'Весь график' })
  await reset.waitFor()
  const drawing = await page.locator('.mobile-line-plot canvas').elementHandle()
  const lost = await page.evaluate(canvas => {
    let times = 0
    for (let refresh = 0; refresh < 20; refresh += 1) {
      window.dispatchEvent(new Event('offline'))
      if (!canvas?.isConnected) times += 1
    }
    return times
  }, drawing)
  expect(lost).toBe(0)
  expect(await reset.isVisible()).toBe(true)
})

test('the last time below a chart is not cut off', async () => {
  const page = await openWatch()
  const samples = [6, 12, 18].map(hour => ({
    athleteId: 'athlete-artyom',
    entryDate: '2026-03-11',
    metric: 'heart_rate',
    sampledAt: new Date(2026, 2, 11, hour).toISOString(),
    value: 60 + hour,
  }))
  await page.route('**/device-health/samples?*', route => route.fulfill({ json: { samples } }))
  await page.reload()
  await openTab(page, 'Часы')
  await page.getByRole('button', { name: /^Пульс/ }).click()
  await page.locator('.mobile-line-plot canvas').waitFor()
  await settled(page)
  const edge = await page.locator('.mobile-line-plot canvas').evaluate((canvas: HTMLCanvasElement) => {
    const pixels = canvas.getContext('2d')?.getImageData(canvas.width - 1, 0, 1, canvas.height).data
    return Math.max(...(pixels ?? [255]))
  })
  expect(edge).toBe(0)
})

test('with text at 200 % nothing of the watch is wider than the phone', async () => {
  const page = await openWatch()
  await page.addStyleTag({ content: 'html { font-size: 32px }' })
  const overflows = () => page.evaluate(() => document.documentElement.scrollWidth > window.innerWidth)
  expect(await overflows()).toBe(false)
  await page.getByRole('button', { name: 'Открыть' }).click()
  await page.getByRole('tab', { name: 'Месяц' }).click()
  expect(await overflows()).toBe(false)
  await page.getByRole('button', { name: /^Велотренировка/ }).click()
  await page.locator('.device-workout-series.speed').waitFor()
  expect(await overflows()).toBe(false)
})
