import { isRecord } from '../lib/guards'
import { shellPlatform, shellPlugin } from './shell'

export type PushPermission = 'granted' | 'denied' | 'undecided'

export interface PushListener {
  remove(): Promise<void>
}

interface PushEvents {
  onToken: (token: string) => void
  onRefusal: () => void
  /** The user has tapped a notification that carries this data. */
  onTap: (data: unknown) => void
}

interface PushPlugin {
  checkPermissions(): Promise<unknown>
  requestPermissions(): Promise<unknown>
  createChannel(channel: object): Promise<unknown>
  register(): Promise<unknown>
  unregister(): Promise<unknown>
  removeAllDeliveredNotifications(): Promise<unknown>
  addListener(event: string, listener: (event: unknown) => void): Promise<PushListener>
}

const CHANNEL = {
  id: 'kaldrin_updates',
  name: 'Сообщения и задания',
  description: 'Ответы тренера, отчёты и изменения задания',
  /** Android's default importance. */
  importance: 3,
  /** Private: a locked screen tells that something has come, not what. */
  visibility: 0,
}

/** The phone's own push service. */
export class PushService {
  private constructor(
    private readonly plugin: PushPlugin,
    readonly platform: 'android' | 'ios',
  ) {}

  /** Null in a plain browser, and in a shell without the plugin. */
  static find(): PushService | null {
    const platform = shellPlatform()
    const plugin = shellPlugin<PushPlugin>('PushNotifications')
    return plugin && platform !== 'web' ? new PushService(plugin, platform) : null
  }

  /** May ask the user, who is asked once: a denial can only be taken back in the phone's settings. */
  async readPermission(mayAsk: boolean): Promise<PushPermission> {
    const permission = toPermission(await this.plugin.checkPermissions())
    if (permission !== 'undecided' || !mayAsk) return permission
    return toPermission(await this.plugin.requestPermissions())
  }

  /** Android shows nothing that belongs to no channel. */
  async createChannel(): Promise<void> {
    if (this.platform === 'android') await this.plugin.createChannel(CHANNEL)
  }

  /** The token, or the refusal, arrives as an event. */
  async register(): Promise<void> {
    await this.plugin.register()
  }

  async unregister(): Promise<void> {
    await this.plugin.unregister()
  }

  async removeDeliveredNotifications(): Promise<void> {
    await this.plugin.removeAllDeliveredNotifications()
  }

  listen({ onToken, onRefusal, onTap }: PushEvents): Promise<PushListener[]> {
    return Promise.all([
      this.plugin.addListener('registration', event => {
        const token = isRecord(event) && event['value']
        if (token && typeof token === 'string') onToken(token)
        else onRefusal()
      }),
      this.plugin.addListener('registrationError', onRefusal),
      this.plugin.addListener('pushNotificationActionPerformed', event => {
        const notification = isRecord(event) && event['notification']
        onTap(isRecord(notification) ? notification['data'] : null)
      }),
    ])
  }
}

/** Whether this build carries the native push configuration. Without it the phone's service fails. */
export async function isPushConfigured(): Promise<boolean> {
  const status = await shellPlugin<{ status(): Promise<unknown> }>('PushSetup')?.status()
  return isRecord(status) && status['available'] === true
}

function toPermission(answer: unknown): PushPermission {
  const receive = isRecord(answer) && answer['receive']
  return receive === 'granted' || receive === 'denied' ? receive : 'undecided'
}
