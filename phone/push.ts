import { PluginEvents } from './plugin-events'
import type { PhoneMemory } from './secure-storage'

type Permission = 'granted' | 'denied' | 'prompt'

/** The data in a notification, which the phone does not show. */
type PushData = Record<string, unknown>

const PERMISSION_KEY = 'simulated-phone.push-permission'

export class PushNotifications extends PluginEvents {
  /** The user's answer to the permission request. */
  choice: Permission = 'granted'
  /** If not null, the registration fails with this error. */
  registrationError: string | null = null
  token = 'simulated-push-token'
  readonly channels: { id: string }[] = []
  isRegistered = false
  /** The notifications on the lock screen, newest last. */
  delivered: PushData[] = []

  constructor(private readonly memory: PhoneMemory) {
    super()
  }

  /** The permission in the phone's settings. */
  get permission(): Permission {
    const stored = this.memory.getItem(PERMISSION_KEY)
    return stored === 'granted' || stored === 'denied' ? stored : 'prompt'
  }

  set permission(permission: Permission) {
    this.memory.setItem(PERMISSION_KEY, permission)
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

  /** Simulates a notification. Ignored if the phone is not registered or the permission is missing. */
  deliver(data: PushData): void {
    if (this.isRegistered && this.permission === 'granted') this.delivered.push(data)
  }

  /** Simulates a tap on a notification. Without `data` this is the newest one on the lock screen. */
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
