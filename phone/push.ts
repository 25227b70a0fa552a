import { PluginEvents } from './plugin-events'

type Permission = 'granted' | 'denied' | 'prompt'

export class PushNotifications extends PluginEvents {
  permission: Permission = 'prompt'
  /** What the user chooses when the phone asks. */
  choice: Permission = 'granted'
  /** The reason why the push service refuses this phone, if it does. */
  registrationError: string | null = null
  token = 'simulated-push-token'
  readonly channels: { id: string }[] = []
  isRegistered = false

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

  async removeAllDeliveredNotifications(): Promise<void> {}

  /** The user taps a notification that carries this data. */
  tap(data: Record<string, unknown>): void {
    this.emit('pushNotificationActionPerformed', { actionId: 'tap', notification: { id: '1', data } })
  }
}

export class PushSetup {
  isAvailable = true

  async status(): Promise<{ available: boolean }> {
    return { available: this.isAvailable }
  }
}
