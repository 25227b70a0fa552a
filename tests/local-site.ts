import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { getRequestListener } from '@hono/node-server'
import { type Browser, type BrowserContext, chromium, type Page } from 'playwright-core'
import type { PhonePlatform } from '../phone/phone'
import { findChromium } from '../scripts/chromium.js'
import { createServerApp, type ServerApp } from '../server/app'
import { type DemoUser, type HealthConsent, openDemoSession } from './demo-session'

/** Turns off Chromium's address suggestions, which take longer to load than the application. */
const WITHOUT_SUGGESTIONS = '--disable-features=WebUIOmniboxPopup,WebUIOmniboxAimPopup'

export interface VisitOptions {
  phone?: PhonePlatform
  /** The user who is signed in at the start. Without it, the application shows the sign-in form. */
  as?: DemoUser
  healthConsent?: HealthConsent
}

/** A local server with its own demo data that serves the built application, and a Chromium to open it. */
export class LocalSite {
  private constructor(
    private readonly app: ServerApp,
    private readonly server: Server,
    private readonly browser: Browser,
    private readonly clockOffset: number,
  ) {}

  /** Starts the server and Chromium. If `moment` is given, the clocks of both begin there. */
  static async start(moment?: Date): Promise<LocalSite> {
    const executablePath = await findChromium()
    if (!executablePath) throw new Error('This needs Chromium: `npm test` installs it')

    const clockOffset = moment ? moment.getTime() - Date.now() : 0
    const app = createServerApp({ now: () => new Date(Date.now() + clockOffset) })
    const server = createServer(getRequestListener(app.fetch))
    await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
    return new LocalSite(
      app,
      server,
      await chromium.launch({ executablePath, args: [WITHOUT_SUGGESTIONS] }),
      clockOffset,
    )
  }

  /** Opens an empty tab of the size of a phone. Each tab has its own cookies and local storage. */
  async openTab({ as, healthConsent }: VisitOptions = {}): Promise<Page> {
    const context = await this.browser.newContext({
      baseURL: this.address,
      viewport: { width: 390, height: 844 },
      hasTouch: true,
      locale: 'ru-RU',
    })
    context.setDefaultTimeout(60_000)
    if (this.clockOffset !== 0) await context.addInitScript(shiftClock, this.clockOffset)
    if (as) await this.signIn(context, as, healthConsent)
    return context.newPage()
  }

  async stop(): Promise<void> {
    await this.browser.close()
    this.server.closeAllConnections()
    this.server.close()
    this.app.close()
  }

  private get address(): string {
    const { port } = this.server.address() as AddressInfo
    return `http://127.0.0.1:${port}`
  }

  private async signIn(context: BrowserContext, as: DemoUser, healthConsent?: HealthConsent): Promise<void> {
    const { cookie, records } = openDemoSession(this.app, as, healthConsent)
    await context.addCookies([{ ...cookie, url: this.address }])
    await context.addInitScript(stored => {
      for (const [key, record] of Object.entries(stored)) localStorage[key] ??= JSON.stringify(record)
    }, records)
  }
}

/**
 * Moves the clock of the tab by `clockOffset` milliseconds. Chromium gets the source of this function, so it
 * must not use anything from outside, such as the helpers that a compiler adds to a function in a property.
 */
function shiftClock(clockOffset: number): void {
  window.Date = new Proxy(Date, {
    construct(Real, parts) {
      return Reflect.construct(Real, parts.length > 0 ? parts : [Real.now() + clockOffset])
    },
    get(Real, name) {
      return name === 'now' ? () => Real.now() + clockOffset : Reflect.get(Real, name)
    },
  })
}
