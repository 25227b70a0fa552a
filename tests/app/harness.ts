import { expect, onTestFinished, vi } from 'vitest'
import { type PhonePlatform, SimulatedPhone } from '../../phone/phone'
import type { MobileUser } from '../../src/types/session'
import { type DemoSession, type DemoUser, type HealthConsent, openDemoSession } from '../demo-session'
import { dropTimers } from '../fault-schedules'
import { openDemoServer } from './demo-server'
import { Page } from './page'
import { ServerLine } from './server-line'
import { WebStorage } from './web-storage'

const ADDRESS = 'http://127.0.0.1:8787/'
const WEDNESDAY_MORNING = '2026-03-11T08:00:00'
const SECOND = 1000

export interface StartOptions {
  /** Who is signed in already; without it the application asks for a sign-in. */
  as?: DemoUser
  healthConsent?: HealthConsent
  /** The phone that holds the page; a plain browser without it. */
  phone?: PhonePlatform
  /** The phone's date and time, without an offset. */
  now?: string
  /** Where the server stands; the phone is where the test's own `TZ` is. */
  serverZone?: string
  /** The server also answers what no list of its requests holds: how the plan of a certain day was adapted. */
  adaptsEveryDay?: boolean
  /** Records that the application finds in its storage. */
  stored?: Record<string, unknown>
  isOffline?: boolean
}

/** Starts the real application on a DOM, with the real server behind a line that a test can disturb. */
export async function startApp(options: StartOptions = {}): Promise<TestApp> {
  vi.useFakeTimers({
    now: new Date(options.now ?? WEDNESDAY_MORNING),
    toFake: ['Date', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'],
  })
  const app = new TestApp(options)
  onTestFinished(async () => {
    await app.close()
    expect(app.server.unlisted).toEqual([])
  })
  await app.open()
  return app
}

export class TestApp {
  readonly server: ServerLine
  storage = new WebStorage()
  readonly phone: SimulatedPhone | null
  /** Who was signed in at the start. */
  readonly user: MobileUser | null
  /** Writes and reads on another device, whose network always works. */
  readonly elsewhere: (as: DemoUser, request: string, body?: object) => Promise<unknown>
  readonly #openSession: (as: DemoUser) => DemoSession
  readonly #phones = new Map<DemoUser, Pick<TestApp, 'storage'> & Pick<ServerLine, 'cookie'>>()
  #page: Page | null = null

  constructor(options: StartOptions) {
    const server = openDemoServer(options.serverZone)
    this.elsewhere = async (as, request, body) => {
      const [method = '', path = ''] = request.split(' ')
      const headers = { Authorization: `Bearer ${openDemoSession(server, as).token}` }
      const init = { method, headers, ...(body && { body: JSON.stringify(body) }) }
      const response = await server.fetch(new Request(`${ADDRESS}api/v1${path}`, init))
      if (!response.ok) throw new Error(`${request} answers ${response.status}: ${await response.text()}`)
      return response.json()
    }
    onTestFinished(server.close)
    this.#openSession = as => openDemoSession(server, as)
    this.server = new ServerLine(request => server.fetch(request))
    this.server.isConnected = !options.isOffline
    if (options.serverZone) this.server.adaptationOfDay = options.adaptsEveryDay ? 'is told' : 'is refused'
    this.phone = options.phone ? new SimulatedPhone(options.phone, new WebStorage()) : null
    const session = options.as ? openDemoSession(server, options.as, options.healthConsent) : null
    this.user = session?.user ?? null
    if (session) this.#resume(session)
    this.#store(options.stored ?? {})
  }

  #resume({ cookie, token, records }: DemoSession): void {
    this.server.cookie = `${cookie.name}=${cookie.value}`
    this.phone?.secureStorage.set({ key: 'session-token', value: token })
    this.#store(records)
  }

  #store(records: Record<string, unknown>): void {
    for (const [key, record] of Object.entries(records)) {
      this.storage.setItem(key, typeof record === 'string' ? record : JSON.stringify(record))
    }
  }

  /** Loads the page; after `close` the same person opens the application again. */
  async open(): Promise<void> {
    this.#page = new Page(ADDRESS, {
      localStorage: this.storage,
      fetch: this.server.fetch,
      requestAnimationFrame: (draw: FrameRequestCallback) => setTimeout(() => draw(Date.now()), 16),
      cancelAnimationFrame: clearTimeout,
      __KALDRIN_MOBILE_CONFIG__: { apiBaseUrl: ADDRESS },
      Capacitor: undefined,
    })
    Object.defineProperty(navigator, 'onLine', { get: () => this.server.isConnected, configurable: true })
    this.phone?.connect(globalThis)
    vi.resetModules()
    await import('../../src/main')
    await this.wait(SECOND / 10)
  }

  async close(): Promise<void> {
    dropTimers()
    this.phone?.disconnect()
    await this.#page?.close()
    this.#page = null
  }

  /** Somebody of the team opens the application on a phone of their own, as they have left it. */
  async pickUpPhoneOf(as: DemoUser, now?: string): Promise<void> {
    await this.close()
    if (now) vi.setSystemTime(now)
    const phone = this.#phones.get(as)
    this.storage = phone?.storage ?? new WebStorage()
    if (phone) this.server.cookie = phone.cookie
    else this.#resume(this.#openSession(as))
    this.#phones.set(as, { storage: this.storage, cookie: this.server.cookie })
    await this.open()
  }

  /** Presses an element as a finger does, and waits until the application has come to rest. */
  async press(selector: string): Promise<void> {
    const element = this.find(selector)
    if (element.matches(':disabled')) throw new Error(`${selector} is disabled`)
    element.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
    element.dispatchEvent(new PointerEvent('pointerup', { bubbles: true }))
    element.click()
    await this.settled()
  }

  /** Types into a field, or chooses an option, and leaves it. */
  async fill(selector: string, value: string): Promise<void> {
    const field = this.find<HTMLInputElement>(selector)
    field.focus()
    field.value = value
    field.dispatchEvent(new Event('input', { bubbles: true }))
    field.dispatchEvent(new Event('change', { bubbles: true }))
    field.blur()
    await this.settled()
  }

  find<Found extends HTMLElement = HTMLElement>(selector: string): Found {
    const element = document.querySelector<Found>(selector)
    if (!element) throw new Error(`The page has no ${selector}. It shows: ${this.text()}`)
    return element
  }

  has(selector: string): boolean {
    return document.querySelector(selector) !== null
  }

  /** What a reader sees, with every run of spaces as one. */
  text(selector = '#app'): string {
    return (document.querySelector(selector)?.textContent ?? '').replace(/\s+/g, ' ').trim()
  }

  /** A record that the application has stored, or null. */
  stored<Record = unknown>(key: string): Record | null {
    const text = this.storage.getItem(key)
    return text === null ? null : JSON.parse(text)
  }

  async goOffline(): Promise<void> {
    this.server.isConnected = false
    window.dispatchEvent(new Event('offline'))
    await this.settled()
  }

  async goOnline(): Promise<void> {
    this.server.isConnected = true
    window.dispatchEvent(new Event('online'))
    await this.settled()
  }

  /** Lets time pass, second by second, so that no request outlives its time limit while it is answered. */
  async wait(milliseconds: number): Promise<void> {
    for (let left = milliseconds; left > 0; left -= SECOND) {
      await vi.advanceTimersByTimeAsync(Math.min(left, SECOND))
      await this.settled()
    }
  }

  /** Waits until every answer on its way has arrived and been worked in. */
  async settled(): Promise<void> {
    for (let quietTurns = 0; quietTurns < 3; quietTurns += 1) {
      await new Promise(resolve => setImmediate(resolve))
      await vi.advanceTimersByTimeAsync(0)
      if (this.server.underWay.size > 0) quietTurns = 0
    }
  }
}
