import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { getRequestListener } from '@hono/node-server'
import { type Browser, type BrowserContext, chromium, type Page } from 'playwright-core'
import type { PhonePlatform } from '../phone/phone'
import { findChromium } from '../scripts/chromium.js'
import { createServerApp, type ServerApp } from '../server/app'
import { type DemoUser, type HealthConsent, openDemoSession } from './demo-session'

/** Each new window would load the pages that suggest addresses, which costs more than the application. */
const WITHOUT_SUGGESTIONS = '--disable-features=WebUIOmniboxPopup,WebUIOmniboxAimPopup'

export interface VisitOptions {
  phone?: PhonePlatform
  /** Who is signed in already; without it the page asks for a sign-in. */
  as?: DemoUser
  healthConsent?: HealthConsent
}

/** The built page behind a local server with data of its own, and Chromium to look at it. */
export class LocalSite {
  private constructor(
    private readonly app: ServerApp,
    private readonly server: Server,
    private readonly browser: Browser,
    private readonly lead: number,
  ) {}

  /** The clock of the server and of its visitors goes on from the moment, if there is one. */
  static async start(moment?: Date): Promise<LocalSite> {
    const executablePath = await findChromium()
    if (!executablePath) throw new Error('This needs Chromium: `npm test` installs it')

    const lead = moment ? moment.getTime() - Date.now() : 0
    const app = createServerApp({ now: () => new Date(Date.now() + lead) })
    const server = createServer(getRequestListener(app.fetch))
    await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
    return new LocalSite(
      app,
      server,
      await chromium.launch({ executablePath, args: [WITHOUT_SUGGESTIONS] }),
      lead,
    )
  }

  /** An empty page on a phone's screen, with a profile of its own. */
  async openTab({ as, healthConsent }: VisitOptions = {}): Promise<Page> {
    const context = await this.browser.newContext({
      baseURL: this.address,
      viewport: { width: 390, height: 844 },
      hasTouch: true,
      locale: 'ru-RU',
    })
    context.setDefaultTimeout(60_000)
    if (this.lead !== 0) await context.addInitScript(shiftClock, this.lead)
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

/** Runs in the page before the application; a function in a property would bring the names of a compiler along. */
function shiftClock(lead: number): void {
  window.Date = new Proxy(Date, {
    construct(Real, parts) {
      return Reflect.construct(Real, parts.length > 0 ? parts : [Real.now() + lead])
    },
    get(Real, name) {
      return name === 'now' ? () => Real.now() + lead : Reflect.get(Real, name)
    },
  })
}
