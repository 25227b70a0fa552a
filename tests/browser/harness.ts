import axe from 'axe-core'
import type { Locator, Page, Request } from 'playwright-core'
import { expect, onTestFinished } from 'vitest'
import { LocalSite, type VisitOptions } from '../local-site'

/** Of the server and of its visitors, unless a test says otherwise. */
export const TODAY = '2026-03-11'

export interface Visit {
  page: Page
  /** What the page has logged as errors; a test that provokes one takes it out. */
  errors: string[]
}

export class BrowserRun {
  private constructor(private readonly site: LocalSite) {}

  /** The clock goes on from the moment, so that no run comes near a midnight. */
  static async start(moment = new Date(`${TODAY}T08:00:00`)): Promise<BrowserRun> {
    return new BrowserRun(await LocalSite.start(moment))
  }

  /** Opens the application in a fresh profile. The test fails when the page has logged an error by its end. */
  async visit(options: VisitOptions = {}): Promise<Visit> {
    const page = await this.site.openTab(options)
    const errors: string[] = []
    page.on('console', message => {
      // Whatever a test cuts off the network by itself is no fault of the page.
      const isFault = message.type() === 'error' && !message.text().includes('ERR_INTERNET_DISCONNECTED')
      if (isFault) errors.push(message.text())
    })
    page.on('pageerror', error => errors.push(error.message))
    onTestFinished(async () => {
      // An answer that the test still holds ends with the page.
      if (!page.isClosed()) await page.unrouteAll({ behavior: 'ignoreErrors' })
      await page.context().close()
      expect(errors, 'errors in the console').toEqual([])
    })
    countRequests(page)
    page.context().on('page', countRequests)
    await page.goto(options.phone ? `/?phone=${options.phone}` : '/')
    await settled(page)
    return { page, errors }
  }

  stop(): Promise<void> {
    return this.site.stop()
  }
}

/** What each page is asking for. */
const underWay = new WeakMap<Page, Set<Request>>()

function countRequests(page: Page): void {
  const requests = new Set<Request>()
  underWay.set(page, requests)
  page.on('request', request => requests.add(request))
  page.on('requestfinished', request => requests.delete(request))
  page.on('requestfailed', request => requests.delete(request))
}

/**
 * Waits until the page has drawn the answers to all that it was asking for. A tab, a day or an athlete that is opened
 * afterwards is read anew: whoever measures there waits once more.
 */
export async function settled(page: Page): Promise<void> {
  for (let quietTurns = 0; quietTurns < 3; quietTurns += 1) {
    // Two frames, since the application begins with the second one, and whatever was to be done after them.
    await page.evaluate(async () => {
      for (const wait of [requestAnimationFrame, requestAnimationFrame, requestIdleCallback]) {
        await new Promise(done => wait(done))
      }
    })
    if (underWay.get(page)?.size) quietTurns = 0
  }
}

/** Where an element stands on the screen. A render may replace it between its being found and measured. */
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

/** Serious and critical findings of the accessibility check, each with its elements, and what is wrong with the headings. */
export async function findBarriers(page: Page): Promise<string[]> {
  await settled(page)
  if (!(await page.evaluate(() => 'axe' in window))) await page.evaluate(axe.source)
  // The header's menu shows who is signed in and is named by what it opens; tabs name their badge in words.
  const rules = { 'label-content-name-mismatch': { enabled: false } }
  // The whole report of a long screen is half a megabyte.
  const violations = await page.evaluate(async options => (await window.axe.run(options)).violations, {
    rules,
  })
  const barriers = violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ help, nodes }) => nodes.map(node => `${help}: ${node.html}`))
  return [...barriers, ...(await page.evaluate(findMisplacedHeadings))]
}

/** Runs in the page, which begins with its one main heading and skips no level after it, in open sections too. */
function findMisplacedHeadings(): string[] {
  const headings = [...document.querySelectorAll('h1, h2, h3, h4, h5, h6')].filter(heading =>
    heading.checkVisibility(),
  )
  let former = 0
  return headings.flatMap(({ localName, textContent }, index) => {
    const level = Number(localName.slice(1))
    const isMisplaced = level > former + 1 || (level === 1) !== (index === 0)
    former = level
    return isMisplaced ? [`Misplaced heading: ${localName} ${textContent}`] : []
  })
}

declare global {
  interface Window {
    axe: typeof axe
  }
}
