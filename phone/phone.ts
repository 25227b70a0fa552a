import { AppleHealth } from './apple-health'
import { Bridge } from './bridge'
import { DirectWatch } from './direct-watch'
import { HealthConnect } from './health-connect'
import { PushNotifications, PushSetup } from './push'
import { type PhoneMemory, SecureStorage } from './secure-storage'
import { WatchSourceDetector } from './watch-source-detector'

export type PhonePlatform = 'android' | 'ios'

/**
 * A simulated phone: replaces the native plugins, and lets tests and developers control the user, the system
 * and errors.
 */
export class SimulatedPhone {
  readonly secureStorage: SecureStorage
  readonly push: PushNotifications
  readonly pushSetup = new PushSetup()
  readonly appleHealth: AppleHealth
  readonly healthConnect: HealthConnect
  readonly watchSourceDetector = new WatchSourceDetector()
  readonly directWatch: DirectWatch
  #bridge: Bridge | null = null

  constructor(
    readonly platform: PhonePlatform,
    memory: PhoneMemory,
  ) {
    this.secureStorage = new SecureStorage(memory)
    this.push = new PushNotifications(memory)
    this.appleHealth = new AppleHealth(memory)
    this.healthConnect = new HealthConnect(memory)
    this.directWatch = new DirectWatch(memory)
  }

  /** Publishes the plugins as `Capacitor` on this object, like the native app does on `window`. */
  connect(page: object): void {
    this.disconnect()
    const bridge = new Bridge(this.platform)
    this.#bridge = bridge
    this.directWatch.resume()
    const plugins = {
      SecureStorage: this.secureStorage,
      PushNotifications: this.push,
      PushSetup: this.pushSetup,
      ...(this.platform === 'ios'
        ? { AppleHealth: this.appleHealth }
        : {
            HealthConnect: this.healthConnect,
            WatchSourceDetector: this.watchSourceDetector,
            DirectWatch: this.directWatch,
          }),
    }
    const Plugins = Object.fromEntries(
      Object.entries(plugins).map(([name, plugin]) => [name, bridge.publish(plugin)]),
    )
    Object.assign(page, { Capacitor: { getPlatform: () => this.platform, Plugins } })
  }

  /** Simulates that the app is closed or crashes: it receives no more responses and events. */
  disconnect(): void {
    this.#bridge?.close()
    this.push.forgetListeners()
    this.directWatch.forgetListeners()
  }
}
