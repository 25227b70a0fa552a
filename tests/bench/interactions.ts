import type { Page } from 'playwright-core'
import type { DemoUser } from '../demo-session'
import type { LocalSite } from '../local-site'
import { median } from './timing'

/**
 * How long a user waits after a tap or at the start, on a phone that is four times slower than this machine.
 */
export interface InteractionTime {
  name: string
  milliseconds: number
}

const CPU_SLOWDOWN = 4
const START_COUNT = 5
const TAPS_PER_TAB = 3

declare global {
  interface Window {
    /** The time from each tap to the next paint, as measured by the browser. */
    tapTimes: number[]
    firstScreenAt: number
  }
}

/**
 * Measures the time from opening the app to its first screen, and from a tap on each tab to the next paint.
 * Local storage contains the data of a season.
 */
export async function timeStartAndTaps(site: LocalSite, as: DemoUser): Promise<InteractionTime[]> {
  const page = await site.openTab({ as })
  await page.addInitScript(observePaints)
  await page.goto('/')
  // Waits for the first responses, which can take long on a busy machine.
  await page.waitForFunction(() => 'kaldrin.mobile.snapshot' in localStorage)
  await page.waitForLoadState('networkidle')
  await throttleCpu(page)

  const starts: number[] = []
  for (let start = 0; start < START_COUNT; start += 1) {
    await page.reload()
    await page.waitForFunction(() => window.firstScreenAt > 0)
    starts.push(await page.evaluate(() => window.firstScreenAt))
    await page.waitForLoadState('networkidle')
  }
  const stored = await page.evaluate(() => (localStorage['kaldrin.mobile.snapshot'] ?? '').length)
  const times = [
    { name: `${as}: start with ${(stored / 1024).toFixed(0)} kB stored`, milliseconds: median(starts) },
  ]

  const tabs = await page
    .locator('[data-screen]:is(.bottom-nav *)')
    .evaluateAll(all => all.map(tab => tab.getAttribute('data-screen') ?? ''))
  for (const tab of tabs) {
    times.push({ name: `${as}: tap on ${tab}`, milliseconds: await timeTap(page, `[data-screen=${tab}]`) })
  }
  await page.context().close()
  return times
}

/** Measures a tap on a page with one button and one line of text. No tap in the app can be faster. */
export async function timeEmptyPage(site: LocalSite): Promise<InteractionTime[]> {
  const page = await site.openTab()
  await page.addInitScript(observePaints)
  await page.route('**/*', route =>
    route.fulfill({
      contentType: 'text/html; charset=utf-8',
      body: `<nav class="bottom-nav"><button onclick="document.querySelector('p').textContent += '.'">Пусто</button></nav><p>`,
    }),
  )
  await page.goto('/')
  await throttleCpu(page)
  return [{ name: 'an empty page: tap', milliseconds: await timeTap(page, 'button') }]
}

/**
 * Returns the time of the slowest of three taps. This includes the first one, which opens a screen that was
 * not rendered before.
 */
async function timeTap(page: Page, button: string): Promise<number> {
  const times: number[] = []
  for (let round = 0; round < TAPS_PER_TAB; round += 1) {
    const other = page.locator('.bottom-nav button').nth(round === 0 ? 0 : -1)
    await other.tap()
    await page.waitForTimeout(300)
    await page.evaluate(() => {
      window.tapTimes = []
    })
    await page.locator(`.bottom-nav ${button}`).tap()
    await page.waitForTimeout(600)
    times.push(await page.evaluate(() => Math.max(0, ...window.tapTimes)))
  }
  return Math.max(...times)
}

async function throttleCpu(page: Page): Promise<void> {
  const session = await page.context().newCDPSession(page)
  await session.send('Emulation.setCPUThrottlingRate', { rate: CPU_SLOWDOWN })
}

function observePaints(): void {
  window.tapTimes = []
  window.firstScreenAt = 0
  new PerformanceObserver(list => {
    window.tapTimes.push(...list.getEntries().map(({ duration }) => duration))
  }).observe({ type: 'event', durationThreshold: 16 } as PerformanceObserverInit)
  // The browser reports when it has painted the element with the attribute `elementtiming`, which is the
  // heading of the first screen.
  new PerformanceObserver(list => {
    window.firstScreenAt ||= (list.getEntries()[0] as PerformanceEntry & { renderTime: number }).renderTime
  }).observe({ type: 'element' })
  // The callback must not contain a named function: the bundler would wrap it in a helper function that
  // doesn't exist on the page.
  new MutationObserver(() => {
    if (window.firstScreenAt === 0) {
      document.querySelector('.screen-panel :is(h1, h2)')?.setAttribute('elementtiming', 'screen')
    }
  }).observe(document, { childList: true, subtree: true })
}
