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
  /** The user who is signed in at the start. Without it, the application shows the sign-in form. */
  as?: DemoUser
  healthConsent?: HealthConsent
  /** The simulated phone. Without it, the application runs in a plain browser. */
  phone?: PhonePlatform
  /** The phone's local date and time, without an offset. Default: 08:00 on Wednesday, 2026-03-11. */
  now?: string
  /** The time zone of the server. That of the phone is the `TZ` of the test. */
  serverZone?: string
  /** The server also responds to requests for the adapted plan of a certain date. Only with `serverZone`. */
  adaptsEveryDay?: boolean
  /** Values that are in local storage at the start, by key. */
  stored?: Record<string, unknown>
  isOffline?: boolean
}

/**
 * Starts the application on a DOM, with the local server. A test disturbs the connection through
 * `app.server`.
 */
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
  /** The user who was signed in at the start. */
  readonly user: MobileUser | null
  /**
   * Sends a request from another device of a user, even if the phone is offline. Throws on an error status.
   */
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
    if (session) this.#restoreSession(session)
    this.#storeValues(options.stored ?? {})
  }

  #restoreSession({ cookie, token, records }: DemoSession): void {
    this.server.cookie = `${cookie.name}=${cookie.value}`
    this.phone?.secureStorage.set({ key: 'session-token', value: token })
    this.#storeValues(records)
  }

  #storeValues(records: Record<string, unknown>): void {
    for (const [key, record] of Object.entries(records)) {
      this.storage.setItem(key, typeof record === 'string' ? record : JSON.stringify(record))
    }
  }

  /** Starts the application. After `close`, it finds the same local storage and session. */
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

  /** Ends the application without warning, as a phone does. Nothing that it had scheduled runs any more. */
  async close(): Promise<void> {
    dropTimers()
    this.phone?.disconnect()
    await this.#page?.close()
    this.#page = null
  }

  /**
   * Closes the application and opens it on the phone of another user, with the local storage of that phone.
   */
  async pickUpPhoneOf(as: DemoUser, now?: string): Promise<void> {
    await this.close()
    if (now) vi.setSystemTime(now)
    const phone = this.#phones.get(as)
    this.storage = phone?.storage ?? new WebStorage()
    if (phone) this.server.cookie = phone.cookie
    else this.#restoreSession(this.#openSession(as))
    this.#phones.set(as, { storage: this.storage, cookie: this.server.cookie })
    await this.open()
  }

  /** Taps an element and waits until all responses have arrived. Throws if the element is disabled. */
  async press(selector: string): Promise<void> {
    const element = this.find(selector)
    if (element.matches(':disabled')) throw new Error(`${selector} is disabled`)
    element.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
    element.dispatchEvent(new PointerEvent('pointerup', { bubbles: true }))
    element.click()
    await this.settled()
  }

  /** Focuses a field, sets its value, and leaves the field. */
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

  /** Returns the text of the first matching element with single spaces, or '' if there is none. */
  text(selector = '#app'): string {
    return (document.querySelector(selector)?.textContent ?? '').replace(/\s+/g, ' ').trim()
  }

  /** Returns the parsed value from local storage, or null. */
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

  /**
   * Moves the clock on in steps of a second, so that no request times out while the server is processing it.
   */
  async wait(milliseconds: number): Promise<void> {
    for (let left = milliseconds; left > 0; left -= SECOND) {
      await vi.advanceTimersByTimeAsync(Math.min(left, SECOND))
      await this.settled()
    }
  }

  /** Waits until the application has processed all responses, except those that the test holds back. */
  async settled(): Promise<void> {
    for (let quietTurns = 0; quietTurns < 3; quietTurns += 1) {
      await new Promise(resolve => setImmediate(resolve))
      await vi.advanceTimersByTimeAsync(0)
      if (this.server.underWay.size > 0) quietTurns = 0
    }
  }
}
