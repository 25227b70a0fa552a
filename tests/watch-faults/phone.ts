import { vi } from 'vitest'
import { type PhonePlatform, SimulatedPhone } from '../../phone/phone'
import type { WristWatch } from '../../phone/wrist-watch'
import { grantHealthDataConsent } from '../../src/privacy/health-data-consent'
import type { MobileUser } from '../../src/types/session'
import { SmallStorage, WebStorage } from '../app/web-storage'
import { dropTimers } from '../fault-schedules'
import type { FaultyConnection } from '../queue-faults/connection'

const SECOND = 1000
const ADDRESS = 'http://server.test'

/**
 * The app on a phone with a watch, without its screens: nothing is rendered, and only data of the watch is
 * exchanged with the server. The app can be closed at any moment.
 */
export class WatchPhone {
  readonly storage = new SmallStorage()
  readonly phone: SimulatedPhone
  /** All texts that the status lines have shown. */
  readonly statusTexts: string[] = []
  /** The authentication key of each linked watch. */
  readonly #keys = new Map<WristWatch, string>()
  #page = { isClosed: false }
  /**
   * The response to the next login request. It replaces a real login, because checking a password takes long.
   */
  #loginResponse: object = {}
  /** Replaces the full refresh of the app. */
  readServer: () => Promise<void> = async () => {}
  /** The server refuses all writes to this path. */
  refusedPath: string | null = null

  constructor(
    private readonly connection: FaultyConnection,
    platform: PhonePlatform = 'android',
  ) {
    this.phone = new SimulatedPhone(platform, new WebStorage())
  }

  get app(): InstanceType<Modules['MobileApp']> {
    if (!app) throw new Error('The application is not running')
    return app
  }

  get modules(): Modules {
    if (!modules) throw new Error('The application is not running')
    return modules
  }

  /** Starts the app. Without its timers, it reads the watch only when the test says so. */
  async start(hasTimers = true): Promise<void> {
    const page = { isClosed: false }
    this.#page = page
    vi.stubGlobal('localStorage', this.storage)
    vi.stubGlobal('__KALDRIN_MOBILE_CONFIG__', { apiBaseUrl: ADDRESS })
    vi.stubGlobal('fetch', (path: string, init: RequestInit) => ignoreIfClosed(page, this.#fetch(path, init)))
    const bridge: { Capacitor?: object } = {}
    this.phone.connect(bridge)
    vi.stubGlobal('Capacitor', bridge.Capacitor)
    Object.defineProperty(navigator, 'onLine', {
      get: () => this.connection.state !== 'is cut',
      configurable: true,
    })

    modules ??= await loadModules()
    await modules.initializeProtectedLocalStore()
    app = new modules.MobileApp(document.body, modules.createAppState(modules.loadStoredState()))
    disableScreens(app)
    app.refresh.refreshData = () => this.readServer()
    const setQuietly = app.setQuietly.bind(app)
    app.setQuietly = patch => {
      const texts = [patch.message, patch.error].filter(text => typeof text === 'string')
      this.statusTexts.push(...texts)
      setQuietly(patch)
    }
    modules.listenToDirectWatch(app)
    if (!app.consent.hasHealthDataConsent()) app.consent.disableHealthDataBackgroundSync()
    if (hasTimers) {
      app.directWatch.background.startDirectWatchAutoSync()
      app.deviceHealth.startHealthSyncReliabilityLifecycle()
    }
    await this.settle()
  }

  /**
   * Closes the page in the middle of everything, and starts the app again. The old page never receives the
   * responses for which it was waiting.
   */
  async restart(): Promise<void> {
    this.#page.isClosed = true
    this.phone.disconnect()
    dropTimers()
    await this.connection.endConnection()
    modules = null
    await this.start()
  }

  /** Stores the consent to health data, as if the athlete had given it on this phone before. */
  grantConsent({ id }: MobileUser): void {
    const consent = JSON.stringify(grantHealthDataConsent())
    this.storage.setItem(`kaldrin.mobile.healthDataConsent.${id}`, consent)
  }

  /** Signs out the former user, then signs in the new one. Returns false if the sign-in has failed. */
  async signIn(user: MobileUser, sessionToken: string): Promise<boolean> {
    const { session } = this.app
    if (this.app.state.session.user) {
      session.handleLogout()
      await this.wait(3)
    }
    this.#loginResponse = { sessionToken, user }
    const form = document.createElement('form')
    session.handleLogin(form)
    await this.wait(4)
    return this.app.state.session.user?.id === user.id
  }

  /** Links a watch with the key that it shows, like the setup in the app. */
  async link(watch: WristWatch): Promise<void> {
    const { linkDirectWatch, loadDirectWatchConfig, saveDirectWatchConfig } = this.modules
    const authKeyHex = this.#keys.get(watch) ?? watch.showNewKey()
    this.#keys.set(watch, authKeyHex)
    this.phone.directWatch.bluetooth.permission = 'granted'
    linkDirectWatch(watch.id, watch.name)
    await saveDirectWatchConfig({ ...loadDirectWatchConfig(), authKeyHex })
    await this.app.directWatch.service.syncDirectWatchNativeCoordinatorConfig()
  }

  async wait(seconds: number): Promise<void> {
    let left = seconds
    while (left > 0) {
      // Takes small steps only while there are requests, because each step takes real time.
      const step = this.connection.isIdle ? Math.min(left, 4) : 1
      await vi.advanceTimersByTimeAsync(step * SECOND)
      await this.connection.deliver()
      await this.settle()
      left -= step
    }
  }

  /** Lets the simulated time pass until the promise is settled. */
  async finish(flow: Promise<unknown>): Promise<void> {
    let isSettled = false
    flow.finally(() => {
      isSettled = true
    })
    while (!isSettled) await this.wait(4)
  }

  /** Lets pending promise callbacks run. */
  async settle(): Promise<void> {
    for (let turn = 0; turn < 3; turn += 1) await new Promise(resolve => setImmediate(resolve))
  }

  #fetch(path: string, init: RequestInit): Promise<Response> {
    const isRefused = this.refusedPath !== null && path.endsWith(this.refusedPath) && init.method === 'POST'
    if (isRefused) return Promise.resolve(Response.json({ message: 'Отказ' }, { status: 422 }))
    if (path.endsWith('/auth/login')) return Promise.resolve(Response.json(this.#loginResponse))
    if (path.startsWith(ADDRESS)) return this.connection.fetch(path, init)
    return Promise.reject(new TypeError('Failed to fetch'))
  }
}

async function loadModules() {
  vi.resetModules()
  return {
    ...(await import('../../src/screens/app/mobile-app')),
    ...(await import('../../src/screens/app/stored-state')),
    ...(await import('../../src/screens/common/state')),
    ...(await import('../../src/screens/watch-link/direct-watch-events')),
    ...(await import('../../src/storage/direct-watch-config')),
    ...(await import('../../src/storage/local-store')),
    ...(await import('../../src/sync/queue-changes')),
  }
}

type Modules = Awaited<ReturnType<typeof loadModules>>
let modules: Modules | null = null
let app: InstanceType<Modules['MobileApp']> | null = null

/** Disables rendering, refreshes and notifications, which would take nearly all the time of the tests. */
function disableScreens(app: InstanceType<Modules['MobileApp']>): void {
  app.render = () => {}
  app.renderInBackground = () => {}
  app.updateWatchState = patch => app.setQuietly(patch)
  app.reads.refreshTrainingData = async () => {}
  app.push.connectPush = async () => {}
  app.push.clearPushBeforeLogout = async () => {}
}

/** Returns a promise that is never settled if the page was closed before. */
function ignoreIfClosed<Value>(page: { isClosed: boolean }, response: Promise<Value>): Promise<Value> {
  return new Promise((resolve, reject) => {
    response.then(
      value => page.isClosed || resolve(value),
      error => page.isClosed || reject(error),
    )
  })
}
