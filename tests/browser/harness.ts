import axe from 'axe-core'
import type { Locator, Page, Request } from 'playwright-core'
import { expect, onTestFinished } from 'vitest'
import { LocalSite, type VisitOptions } from '../local-site'

/** The date on the clocks of the server and the browser, unless a test starts them at another time. */
export const TODAY = '2026-03-11'

export interface Visit {
  page: Page
  /**
   * Errors in the browser's console. The test fails if any are left at its end, so a test that provokes an error
   * removes it from this array.
   */
  errors: string[]
}

export class BrowserRun {
  private constructor(private readonly site: LocalSite) {}

  /**
   * Starts a local server and a browser, whose clocks run on from `moment`. Because of the fixed start, no test
   * runs across midnight.
   */
  static async start(moment = new Date(`${TODAY}T08:00:00`)): Promise<BrowserRun> {
    return new BrowserRun(await LocalSite.start(moment))
  }

  /**
   * Opens the application in a new browser profile and waits until its first data is rendered. The test fails if
   * the console has errors at its end.
   */
  async visit(options: VisitOptions = {}): Promise<Visit> {
    const page = await this.site.openTab(options)
    const errors: string[] = []
    page.on('console', message => {
      // Ignores requests that fail because the test has switched the network off.
      const isUnexpected = message.type() === 'error' && !message.text().includes('ERR_INTERNET_DISCONNECTED')
      if (isUnexpected) errors.push(message.text())
    })
    page.on('pageerror', error => errors.push(error.message))
    onTestFinished(async () => {
      // Ignores errors of route handlers that still hold a response when the page is closed.
      if (!page.isClosed()) await page.unrouteAll({ behavior: 'ignoreErrors' })
      await page.context().close()
      expect(errors, 'errors in the console').toEqual([])
    })
    trackRequests(page)
    page.context().on('page', trackRequests)
    await page.goto(options.phone ? `/?phone=${options.phone}` : '/')
    await settled(page)
    return { page, errors }
  }

  stop(): Promise<void> {
    return this.site.stop()
  }
}

/** The requests of each page that are in flight. */
const pendingRequests = new WeakMap<Page, Set<Request>>()

function trackRequests(page: Page): void {
  const requests = new Set<Request>()
  pendingRequests.set(page, requests)
  page.on('request', request => requests.add(request))
  page.on('requestfinished', request => requests.delete(request))
  page.on('requestfailed', request => requests.delete(request))
}

/**
 * Waits until no request is in flight and the page has rendered the responses. Call it again after opening a tab, a
 * day or an athlete, because the application then sends new requests.
 */
export async function settled(page: Page): Promise<void> {
  for (let quietRounds = 0; quietRounds < 3; quietRounds += 1) {
    // Waits for two frames, because the application starts in the second one, and for the work scheduled after them.
    await page.evaluate(async () => {
      for (const wait of [requestAnimationFrame, requestAnimationFrame, requestIdleCallback]) {
        await new Promise(done => wait(done))
      }
    })
    if (pendingRequests.get(page)?.size) quietRounds = 0
  }
}

/**
 * Returns the position and size of an element on the screen. Searches the element again if a render has replaced it
 * before it was measured.
 */
export async function measure(element: Locator): Promise<DOMRect> {
  for (;;) {
    const box = await element.evaluate(found =>
      found.isConnected ? found.getBoundingClientRect().toJSON() : null,
    )
    if (box) return box
  }
}

export async function getTop(element: Locator): Promise<number> {
  return (await measure(element)).top
}

/**
 * Checks the accessibility of the page. Returns one text for each element with a serious or critical finding, and
 * for each misplaced heading.
 */
export async function findBarriers(page: Page): Promise<string[]> {
  await settled(page)
  if (!(await page.evaluate(() => 'axe' in window))) await page.evaluate(axe.source)
  // The menu in the header shows the user's name, but its accessible name says what it opens. The accessible name of
  // a tab describes its badge in words. The rule would report both.
  const rules = { 'label-content-name-mismatch': { enabled: false } }
  // Returns only the violations from the browser: the complete result for a long screen has half a megabyte.
  const violations = await page.evaluate(async options => (await window.axe.run(options)).violations, {
    rules,
  })
  const barriers = violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ help, nodes }) => nodes.map(node => `${help}: ${node.html}`))
  return [...barriers, ...(await page.evaluate(findMisplacedHeadings))]
}

/**
 * Runs in the browser. Returns visible headings that skip a level, and those that break the rule that the first
 * heading is the only `h1`.
 */
function findMisplacedHeadings(): string[] {
  const headings = [...document.querySelectorAll('h1, h2, h3, h4, h5, h6')].filter(heading =>
    heading.checkVisibility(),
  )
  let previousLevel = 0
  return headings.flatMap(({ localName, textContent }, index) => {
    const level = Number(localName.slice(1))
    const isMisplaced = level > previousLevel + 1 || (level === 1) !== (index === 0)
    previousLevel = level
    return isMisplaced ? [`Misplaced heading: ${localName} ${textContent}`] : []
  })
}

declare global {
  interface Window {
    axe: typeof axe
  }
}
