import axe from 'axe-core'
import type { Locator, Page } from 'playwright-core'
import { expect, onTestFinished } from 'vitest'
import { LocalSite, type VisitOptions } from '../local-site'

export interface Visit {
  page: Page
  /** What the page has logged as errors; a test that provokes one takes it out. */
  errors: string[]
}

export class BrowserRun {
  private constructor(private readonly site: LocalSite) {}

  /** The clock stands still at the moment, if there is one. */
  static async start(moment?: Date): Promise<BrowserRun> {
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
    await page.goto(options.phone ? `/?phone=${options.phone}` : '/')
    return { page, errors }
  }

  stop(): Promise<void> {
    return this.site.stop()
  }
}

/** Where an element stands on the screen. A render may replace it between its being found and measured. */
export async function getTop(element: Locator): Promise<number> {
  for (;;) {
    const top = await element.evaluate(found =>
      found.isConnected ? found.getBoundingClientRect().top : null,
    )
    if (top !== null) return top
  }
}

/** Serious and critical findings of the accessibility check, each with its elements, and what is wrong with the headings. */
export async function findBarriers(page: Page): Promise<string[]> {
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
