import type { Page } from 'playwright-core'
import type { DemoUser } from '../demo-session'
import type { LocalSite } from '../local-site'
import { median } from './timing'

/** What a hand feels on a phone that is four times slower than this machine. */
export interface HandTime {
  name: string
  milliseconds: number
}

const SLOWER = 4
const STARTS = 5
const ROUNDS = 3

declare global {
  interface Window {
    /** From a tap to the next picture, as the browser itself has measured it. */
    tapTimes: number[]
    firstScreenAt: number
  }
}

/** With a season stored: from opening the page to its first screen, and from a tap on each tab to the next picture. */
export async function timeHand(site: LocalSite, as: DemoUser): Promise<HandTime[]> {
  const page = await site.openTab({ as })
  await page.addInitScript(watchPictures)
  await page.goto('/')
  // On a busy machine the first answers come late.
  await page.waitForFunction(() => 'kaldrin.mobile.snapshot' in localStorage)
  await page.waitForLoadState('networkidle')
  await slowDown(page)

  const starts: number[] = []
  for (let start = 0; start < STARTS; start += 1) {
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

/** The least that any tap takes: a page with one button and one line. */
export async function timeEmptyPage(site: LocalSite): Promise<HandTime[]> {
  const page = await site.openTab()
  await page.addInitScript(watchPictures)
  await page.route('**/*', route =>
    route.fulfill({
      contentType: 'text/html; charset=utf-8',
      body: `<nav class="bottom-nav"><button onclick="document.querySelector('p').textContent += '.'">Пусто</button></nav><p>`,
    }),
  )
  await page.goto('/')
  await slowDown(page)
  return [{ name: 'an empty page: tap', milliseconds: await timeTap(page, 'button') }]
}

/** The slowest of a few taps: the first look at a screen counts like every other. */
async function timeTap(page: Page, button: string): Promise<number> {
  const times: number[] = []
  for (let round = 0; round < ROUNDS; round += 1) {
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

async function slowDown(page: Page): Promise<void> {
  const session = await page.context().newCDPSession(page)
  await session.send('Emulation.setCPUThrottlingRate', { rate: SLOWER })
}

function watchPictures(): void {
  window.tapTimes = []
  window.firstScreenAt = 0
  new PerformanceObserver(list => {
    window.tapTimes.push(...list.getEntries().map(({ duration }) => duration))
  }).observe({ type: 'event', durationThreshold: 16 } as PerformanceObserverInit)
  // The browser says when it has painted the heading of the first screen.
  new PerformanceObserver(list => {
    window.firstScreenAt ||= (list.getEntries()[0] as PerformanceEntry & { renderTime: number }).renderTime
  }).observe({ type: 'element' })
  // Without a function of its own name, which the bundler would wrap in a helper that the page lacks.
  new MutationObserver(() => {
    if (window.firstScreenAt === 0) {
      document.querySelector('.screen-panel :is(h1, h2)')?.setAttribute('elementtiming', 'screen')
    }
  }).observe(document, { childList: true, subtree: true })
}
