import { PluginEvents } from './plugin-events'
import type { PhoneMemory } from './secure-storage'

type Permission = 'granted' | 'denied' | 'prompt'

/** What the server sends along; a phone shows none of it. */
type PushData = Record<string, unknown>

const PERMISSION = 'simulated-phone.push-permission'

export class PushNotifications extends PluginEvents {
  /** What the user chooses when the phone asks. */
  choice: Permission = 'granted'
  /** The reason why the push service refuses this phone, if it does. */
  registrationError: string | null = null
  token = 'simulated-push-token'
  readonly channels: { id: string }[] = []
  isRegistered = false
  /** On the lock screen, the newest last. */
  delivered: PushData[] = []

  constructor(private readonly memory: PhoneMemory) {
    super()
  }

  /** As the phone's settings have it. */
  get permission(): Permission {
    const stored = this.memory.getItem(PERMISSION)
    return stored === 'granted' || stored === 'denied' ? stored : 'prompt'
  }

  set permission(permission: Permission) {
    this.memory.setItem(PERMISSION, permission)
  }

  async checkPermissions(): Promise<{ receive: Permission }> {
    return { receive: this.permission }
  }

  async requestPermissions(): Promise<{ receive: Permission }> {
    if (this.permission === 'prompt') this.permission = this.choice
    return { receive: this.permission }
  }

  async createChannel(channel: { id: string }): Promise<void> {
    this.channels.push(channel)
  }

  async register(): Promise<void> {
    this.isRegistered = this.registrationError === null
    if (this.isRegistered) this.emit('registration', { value: this.token })
    else this.emit('registrationError', { error: this.registrationError })
  }

  async unregister(): Promise<void> {
    this.isRegistered = false
  }

  async removeAllDeliveredNotifications(): Promise<void> {
    this.delivered = []
  }

  /** A notification arrives. Without the user's permission nothing shows. */
  deliver(data: PushData): void {
    if (this.isRegistered && this.permission === 'granted') this.delivered.push(data)
  }

  /** The user taps a notification, which opens the application; without data the newest delivered one. */
  tap(data = this.delivered.at(-1)): void {
    if (!data) throw new Error('No notification has been delivered')
    this.delivered = this.delivered.filter(other => other !== data)
    this.emit('pushNotificationActionPerformed', { actionId: 'tap', notification: { id: '1', data } })
  }
}

export class PushSetup {
  isAvailable = true

  async status(): Promise<{ available: boolean }> {
    return { available: this.isAvailable }
  }
}
