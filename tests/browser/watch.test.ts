/*
 * Opens the watch screens in a browser at a width of 360 pixels and checks what a user would see:
 * edges, scroll positions, canvas pixels and accessibility barriers. The tests share one
 * `BrowserRun`, which starts at a fixed evening time and stops after the last of them, but each
 * visits a page of its own. Athlete tests begin in `openWatch`, which returns when the rings are
 * shown, while the coach's test opens the results by itself. Tests that compare scroll positions
 * must record the position after the last scroll that Playwright causes.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { DemoUser } from '../demo-session'
import { BrowserRun, findBarriers, measure, settled } from './harness'

/** By this time, both workouts of the day were recorded. */
const EVENING = new Date('2026-03-11T21:00:00')

let run: BrowserRun
beforeAll(async () => {
  run = await BrowserRun.start(EVENING)
})
// The arrow function reads `run` when the hook is called. Passing `run.stop` itself would read the
// variable while the file loads, before `beforeAll` has assigned it.
afterAll(() => run.stop())

/**
 * Without `exact`, Playwright would accept any button whose name contains the text, in upper or
 * lower case.
 */
const openTab = (page: Page, name: string) =>
  page.locator('.bottom-nav').getByRole('button', { name, exact: true }).click()
const getScrollY = (page: Page) => page.evaluate(() => window.scrollY)

/**
 * Sets the narrow viewport before the tab is opened, so that the watch view is laid out for 360
 * pixels from its beginning.
 */
async function openWatch(as: DemoUser = 'athlete'): Promise<Page> {
  const { page } = await run.visit({ as })
  await page.setViewportSize({ width: 360, height: 740 })
  await openTab(page, 'Часы')
  await page.locator('.watch-rings').waitFor()
  return page
}

test('the month of a watch value shows its last day without scrolling', async () => {
  const page = await openWatch()
  expect(await findBarriers(page)).toEqual([])

  await page.getByRole('button', { name: /^Шаги/ }).click()
  await page.getByRole('tab', { name: 'Месяц' }).click()
  // The chart of thirty days is wider than the screen, and scrolls to its last day by itself.
  await settled(page)
  // If the chart stayed at its first day, the right edge of the last one would lie beyond the
  // viewport's 360 pixels.
  expect((await measure(page.locator('.watch-detail-trend-chart > :last-child'))).right).toBeLessThanOrEqual(
    360,
  )
  expect(await findBarriers(page)).toEqual([])
})

test('a workout opens at its top, and closing it returns to the same place in the list of workouts', async () => {
  const page = await openWatch()
  await page.getByRole('button', { name: 'Открыть' }).click()
  await page.getByRole('tab', { name: 'Месяц' }).click()
  const ride = page.getByRole('button', { name: /^Велотренировка/ })
  // Hovering scrolls the button into view. The click below then has no need to scroll, so the
  // recorded position is the one at which the list is left.
  await ride.hover()
  const scrollY = await getScrollY(page)
  // At position 0, the test would also pass if the list simply opened at its top again.
  expect(scrollY).toBeGreaterThan(0)

  await ride.click()
  await page.getByRole('img', { name: 'График пульса тренировки' }).waitFor()
  await page.locator('.device-workout-series.speed').waitFor()
  expect(await getScrollY(page)).toBe(0)
  expect(await findBarriers(page)).toEqual([])

  await page.getByRole('button', { name: 'Назад' }).click()
  await expect.poll(() => getScrollY(page)).toBe(scrollY)
})

test('"back" from the workout of a training session returns the coach to the same place in the results', async () => {
  const { page } = await run.visit({ as: 'coach' })
  await page.setViewportSize({ width: 360, height: 740 })
  await openTab(page, 'Факт')
  await page.getByText('Данные тренировки с устройства').click()
  const details = page.getByRole('button', { name: 'Детали тренировки' }).first()
  await details.waitFor()
  // The position is recorded after the page has settled, because content that arrives later could
  // still shift the button.
  await settled(page)
  await details.hover()
  const scrollY = await getScrollY(page)
  expect(scrollY).toBeGreaterThan(0)

  await details.click()
  await page.getByText('Зоны ЧСС').waitFor()
  expect(await findBarriers(page)).toEqual([])

  // Goes back through the browser's history, unlike the test above, which presses the button on
  // the screen.
  await page.goBack()
  await details.waitFor()
  await expect.poll(() => getScrollY(page)).toBe(scrollY)
})

test('a zoomed chart stays zoomed and is not replaced when the page is rendered again', async () => {
  // This athlete's watch is linked directly. Health stores deliver no samples for the chart of a day.
  const page = await openWatch('ruslan@kaldrin.example')
  await page.getByRole('button', { name: /^Пульс/ }).click()
  await settled(page)
  const box = await measure(page.locator('.u-over'))
  await page.mouse.move(box.x + 40, box.y + 60)
  await page.mouse.down()
  // Drags 120 pixels to the right at a constant height, from 40 to 160, with intermediate mouse
  // events as in a real drag.
  await page.mouse.move(box.x + 160, box.y + 60, { steps: 4 })
  await page.mouse.up()
  const reset = page.getByRole('button', { name: 'Весь график' })
  await reset.waitFor()

  // Holds this very canvas. A locator would search again after a render and find the replacement,
  // which would hide the fault.
  const chart = await page.locator('.mobile-line-plot canvas').elementHandle()
  // Each "offline" event renders the page.
  const replacedCount = await page.evaluate(canvas => {
    let count = 0
    for (let event = 0; event < 20; event += 1) {
      window.dispatchEvent(new Event('offline'))
      // Listeners run before `dispatchEvent` returns, so a replacement they make is seen at once.
      // A removed canvas stays disconnected: if the first event replaced it, the count would be
      // 20.
      if (!canvas?.isConnected) count += 1
    }
    return count
  }, chart)
  expect(replacedCount).toBe(0)
  expect(await reset.isVisible()).toBe(true)
})

test('the last time label below a chart is not cut off at the right edge', async () => {
  const page = await openWatch()
  const samples = [6, 12, 18].map(hour => ({
    athleteId: 'athlete-artyom',
    entryDate: '2026-03-11',
    metric: 'heart_rate',
    sampledAt: new Date(2026, 2, 11, hour).toISOString(),
    value: 60 + hour,
  }))
  // The route must exist before the reload, which makes the application start again and ask for
  // the samples anew.
  await page.route('**/device-health/samples?*', route => route.fulfill({ json: { samples } }))

  await page.reload()
  await openTab(page, 'Часы')
  await page.getByRole('button', { name: /^Пульс/ }).click()
  await page.locator('.mobile-line-plot canvas').waitFor()
  await settled(page)

  // Reads a strip one pixel wide, with four color bytes per pixel, and returns the largest byte.
  // Without a drawing context the result is 255, so the test fails instead of passing unchecked.
  const edgeColor = await page.locator('.mobile-line-plot canvas').evaluate((canvas: HTMLCanvasElement) => {
    const pixels = canvas.getContext('2d')?.getImageData(canvas.width - 1, 0, 1, canvas.height).data
    return Math.max(...(pixels ?? [255]))
  })
  // The last column of pixels is transparent. A label that is cut off would have colored some of them.
  expect(edgeColor).toBe(0)
})

test('with text at 200 %, no screen of the watch is wider than the phone', async () => {
  const page = await openWatch()
  await page.addStyleTag({ content: 'html { font-size: 32px }' })
  // Compares the width of the content with that of the window, and is called again after each
  // change of screen.
  const overflows = () => page.evaluate(() => document.documentElement.scrollWidth > window.innerWidth)
  expect(await overflows()).toBe(false)
  await page.getByRole('button', { name: 'Открыть' }).click()
  await page.getByRole('tab', { name: 'Месяц' }).click()
  expect(await overflows()).toBe(false)
  await page.getByRole('button', { name: /^Велотренировка/ }).click()
  await page.locator('.device-workout-series.speed').waitFor()
  expect(await overflows()).toBe(false)
})
