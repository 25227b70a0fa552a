import { PushNotifications, PushSetup } from './push'
import { type PhoneMemory, SecureStorage } from './secure-storage'

export type PhonePlatform = 'android' | 'ios'

/** A phone around the page: stand-ins for the native plugins, and what a user or the system does to them. */
export class SimulatedPhone {
  readonly secureStorage: SecureStorage
  readonly push: PushNotifications
  readonly pushSetup = new PushSetup()

  constructor(
    readonly platform: PhonePlatform,
    memory: PhoneMemory,
  ) {
    this.secureStorage = new SecureStorage(memory)
    this.push = new PushNotifications(memory)
  }

  /** Publishes the plugins on the page the way the native shell does. */
  connect(page: object): void {
    this.push.forgetListeners()
    const Plugins = {
      SecureStorage: this.secureStorage,
      PushNotifications: this.push,
      PushSetup: this.pushSetup,
    }
    Object.assign(page, { Capacitor: { getPlatform: () => this.platform, Plugins } })
  }
}
