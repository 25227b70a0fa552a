import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { getRequestListener } from '@hono/node-server'
import axe from 'axe-core'
import { type Browser, type BrowserContext, chromium, type Page } from 'playwright-core'
import { expect, onTestFinished } from 'vitest'
import type { PhonePlatform } from '../../phone/phone'
import { findChromium } from '../../scripts/chromium.js'
import { buildPageWhenStale } from '../../scripts/page.js'
import { createServerApp, type ServerApp } from '../../server/app'
import { type DemoUser, type HealthConsent, openDemoSession } from '../demo-session'

export interface VisitOptions {
  phone?: PhonePlatform
  /** Who is signed in already; without it the page asks for a sign-in. */
  as?: DemoUser
  healthConsent?: HealthConsent
}

export interface Visit {
  page: Page
  /** What the page has logged as errors; a test that provokes one takes it out. */
  errors: string[]
}

/** Chromium on a phone's screen, before a local server with data of its own. */
export class BrowserRun {
  private constructor(
    readonly address: string,
    private readonly app: ServerApp,
    private readonly server: Server,
    private readonly browser: Browser,
  ) {}

  static async start(): Promise<BrowserRun> {
    await buildPageWhenStale()
    const executablePath = await findChromium()
    if (!executablePath) throw new Error('The browser runs need Chromium: `npm test` installs it')

    const app = createServerApp()
    const server = createServer(getRequestListener(app.fetch))
    await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
    const { port } = server.address() as AddressInfo
    const browser = await chromium.launch({ executablePath })
    return new BrowserRun(`http://127.0.0.1:${port}`, app, server, browser)
  }

  /** Opens the application in a fresh profile. The test fails when the page has logged an error by its end. */
  async visit({ phone, as, healthConsent }: VisitOptions = {}): Promise<Visit> {
    const context = await this.browser.newContext({
      viewport: { width: 390, height: 844 },
      hasTouch: true,
      locale: 'ru-RU',
      timezoneId: 'Europe/Moscow',
    })
    context.setDefaultTimeout(10_000)
    if (as) await this.signIn(context, as, healthConsent)
    const page = await context.newPage()
    const errors: string[] = []
    page.on('console', message => message.type() === 'error' && errors.push(message.text()))
    page.on('pageerror', error => errors.push(error.message))
    onTestFinished(async () => {
      await context.close()
      expect(errors, 'errors in the console').toEqual([])
    })
    await page.goto(phone ? `${this.address}/?phone=${phone}` : this.address)
    return { page, errors }
  }

  private async signIn(context: BrowserContext, as: DemoUser, healthConsent?: HealthConsent): Promise<void> {
    const { cookie, records } = openDemoSession(this.app, as, healthConsent)
    await context.addCookies([{ ...cookie, url: this.address }])
    await context.addInitScript(stored => {
      for (const [key, record] of Object.entries(stored)) localStorage[key] ??= JSON.stringify(record)
    }, records)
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
  // The header's menu shows who is signed in and is named by what it opens; tabs name their badge in words.
  const rules = { 'label-content-name-mismatch': { enabled: false } }
  const { violations } = await page.evaluate(options => window.axe.run(options), { rules })
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ help, nodes }) => nodes.map(node => `${help}: ${node.html}`))
}

declare global {
  interface Window {
    axe: typeof axe
  }
}
