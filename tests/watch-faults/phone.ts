import { vi } from 'vitest'
import { type PhonePlatform, SimulatedPhone } from '../../phone/phone'
import type { WristWatch } from '../../phone/wrist-watch'
import { grantHealthDataConsent } from '../../src/privacy/health-data-consent'
import type { MobileUser } from '../../src/types/session'
import { SmallStorage, WebStorage } from '../app/web-storage'
import { dropTimers } from '../fault-schedules'
import type { FaultyLine } from '../queue-faults/line'

const SECOND = 1000
const ADDRESS = 'http://server.test'

/**
 * The application on a phone beside a watch, without its page: nothing is drawn and nothing else is read from
 * the server. It can be closed in the middle of anything.
 */
export class WatchPhone {
  readonly storage = new SmallStorage()
  readonly phone: SimulatedPhone
  /** Everything that the status lines have told so far. */
  readonly said: string[] = []
  /** What each watch has shown when it was set up. */
  readonly #keys = new Map<WristWatch, string>()
  #life = { isOver: false }
  /** What the server answers to the next sign-in: a check of a password takes long. */
  #signIn: object = {}
  /** In place of reading everything again. */
  readServer: () => Promise<void> = async () => {}
  /** The server refuses what is sent there. */
  refusedPath: string | null = null

  constructor(
    private readonly line: FaultyLine,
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

  /** Without its timers it reads the watch only when it is told to. */
  async start(hasTimers = true): Promise<void> {
    const life = { isOver: false }
    this.#life = life
    vi.stubGlobal('localStorage', this.storage)
    vi.stubGlobal('__KALDRIN_MOBILE_CONFIG__', { apiBaseUrl: ADDRESS })
    vi.stubGlobal('fetch', (path: string, init: RequestInit) => endWith(life, this.#fetch(path, init)))
    const page: { Capacitor?: object } = {}
    this.phone.connect(page)
    vi.stubGlobal('Capacitor', page.Capacitor)
    Object.defineProperty(navigator, 'onLine', {
      get: () => this.line.state !== 'is cut',
      configurable: true,
    })

    modules ??= await loadModules()
    await modules.initializeProtectedLocalStore()
    app = new modules.MobileApp(document.body, modules.createAppState(modules.loadStoredState()))
    leaveOutPage(app)
    app.refresh.refreshData = () => this.readServer()
    const setQuietly = app.setQuietly.bind(app)
    app.setQuietly = patch => {
      const texts = [patch.message, patch.error].filter(text => typeof text === 'string')
      this.said.push(...texts)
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

  /** The page dies at once: whatever it waits for never comes. */
  async restart(): Promise<void> {
    this.#life.isOver = true
    this.phone.disconnect()
    dropTimers()
    await this.line.hangUp()
    modules = null
    await this.start()
  }

  /** What the athlete has agreed to on this phone before. */
  grantConsent({ id }: MobileUser): void {
    const consent = JSON.stringify(grantHealthDataConsent())
    this.storage.setItem(`kaldrin.mobile.healthDataConsent.${id}`, consent)
  }

  /** The former user signs out first. False when the new one did not get in. */
  async signIn(user: MobileUser, sessionToken: string): Promise<boolean> {
    const { session } = this.app
    if (this.app.state.session.user) {
      session.handleLogout()
      await this.wait(3)
    }
    this.#signIn = { sessionToken, user }
    const form = document.createElement('form')
    session.handleLogin(form)
    await this.wait(4)
    return this.app.state.session.user?.id === user.id
  }

  /** As the setup does it, for a watch that shows its key. */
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
      // In small steps only while the server is spoken to: each takes real time.
      const stride = this.line.isQuiet ? Math.min(left, 4) : 1
      await vi.advanceTimersByTimeAsync(stride * SECOND)
      await this.line.deliver()
      await this.settle()
      left -= stride
    }
  }

  /** Lets time pass until this is over. */
  async finish(flow: Promise<unknown>): Promise<void> {
    let isOver = false
    flow.finally(() => {
      isOver = true
    })
    while (!isOver) await this.wait(4)
  }

  /** Lets everything go on that waits for nothing but its turn. */
  async settle(): Promise<void> {
    for (let turn = 0; turn < 3; turn += 1) await new Promise(resolve => setImmediate(resolve))
  }

  #fetch(path: string, init: RequestInit): Promise<Response> {
    const isRefused = this.refusedPath !== null && path.endsWith(this.refusedPath) && init.method === 'POST'
    if (isRefused) return Promise.resolve(Response.json({ message: 'Отказ' }, { status: 422 }))
    if (path.endsWith('/auth/login')) return Promise.resolve(Response.json(this.#signIn))
    if (path.startsWith(ADDRESS)) return this.line.fetch(path, init)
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

/** Drawing and reading everything again would take all the time. */
function leaveOutPage(app: InstanceType<Modules['MobileApp']>): void {
  app.render = () => {}
  app.renderInBackground = () => {}
  app.updateWatchState = patch => app.setQuietly(patch)
  app.reads.refreshTrainingData = async () => {}
  app.push.connectPush = async () => {}
  app.push.clearPushBeforeLogout = async () => {}
}

function endWith<Answer>(life: { isOver: boolean }, answer: Promise<Answer>): Promise<Answer> {
  return new Promise((resolve, reject) => {
    answer.then(
      value => life.isOver || resolve(value),
      error => life.isOver || reject(error),
    )
  })
}
