import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { getRequestListener } from '@hono/node-server'
import axe from 'axe-core'
import { type Browser, chromium, type Page } from 'playwright-core'
import { expect, onTestFinished } from 'vitest'
import { findChromium } from '../../scripts/chromium.js'
import { buildPageWhenStale } from '../../scripts/page.js'
import { createServerApp } from '../../server/app'

export interface Visit {
  page: Page
  /** What the page has logged as errors; a test that provokes one takes it out. */
  errors: string[]
}

/** Chromium on a phone's screen, before a local server with data of its own. */
export class BrowserRun {
  private constructor(
    readonly address: string,
    private readonly server: Server,
    private readonly browser: Browser,
  ) {}

  static async start(): Promise<BrowserRun> {
    await buildPageWhenStale()
    const executablePath = await findChromium()
    if (!executablePath) throw new Error('The browser runs need Chromium: `npm test` installs it')

    const server = createServer(getRequestListener(createServerApp({ database: ':memory:' }).fetch))
    await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
    const { port } = server.address() as AddressInfo
    return new BrowserRun(`http://127.0.0.1:${port}`, server, await chromium.launch({ executablePath }))
  }

  /** Opens the application in a fresh profile. The test fails when the page has logged an error by its end. */
  async visit(path = '/'): Promise<Visit> {
    const context = await this.browser.newContext({
      viewport: { width: 390, height: 844 },
      hasTouch: true,
      locale: 'ru-RU',
      timezoneId: 'Europe/Moscow',
    })
    const page = await context.newPage()
    const errors: string[] = []
    page.on('console', message => message.type() === 'error' && errors.push(message.text()))
    page.on('pageerror', error => errors.push(error.message))
    onTestFinished(async () => {
      await context.close()
      expect(errors, 'errors in the console').toEqual([])
    })
    await page.goto(this.address + path)
    return { page, errors }
  }

  async stop(): Promise<void> {
    await this.browser.close()
    this.server.closeAllConnections()
    this.server.close()
  }
}

/** Serious and critical findings of the accessibility check, each with the elements that it is about. */
export async function findBarriers(page: Page): Promise<string[]> {
  await page.evaluate(axe.source)
  const { violations } = await page.evaluate(() => window.axe.run())
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ help, nodes }) => nodes.map(node => `${help}: ${node.html}`))
}

declare global {
  interface Window {
    axe: typeof axe
  }
}
