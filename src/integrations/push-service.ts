import { isRecord } from '../lib/guards'
import { callWithTimeout, PLUGIN_READ_TIMEOUT_MS } from './plugin-call'
import { shellPlatform, shellPlugin } from './shell'

export type PushPermission = 'granted' | 'denied' | 'undecided'

export interface PushListener {
  remove(): Promise<void>
}

interface PushEvents {
  onToken: (token: string) => void
  onRefusal: () => void
  /** Called with the data of a notification that the user has tapped. */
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
  /** The default importance of Android. */
  importance: 3,
  /** Private: the lock screen hides the text of the notification. */
  visibility: 0,
}

/** The push plugin of the phone. */
export class PushService {
  private constructor(
    private readonly plugin: PushPlugin,
    readonly platform: 'android' | 'ios',
  ) {}

  /** Returns null in a browser, and in an app without the plugin. */
  static find(): PushService | null {
    const platform = shellPlatform()
    const plugin = shellPlugin<PushPlugin>('PushNotifications')
    return plugin && platform !== 'web' ? new PushService(plugin, platform) : null
  }

  /**
   * Returns the permission for notifications. With `canAskUser` opens the phone's dialog if the user has not
   * decided yet. Afterwards the user can only change the decision in the phone's settings.
   */
  async readPermission(canAskUser: boolean): Promise<PushPermission> {
    const permission = parsePermission(await callPluginWithTimeout(() => this.plugin.checkPermissions()))
    if (permission !== 'undecided' || !canAskUser) return permission
    return parsePermission(await this.plugin.requestPermissions())
  }

  /** Creates the notification channel, without which Android shows no notifications. */
  async createChannel(): Promise<void> {
    if (this.platform === 'android') await callPluginWithTimeout(() => this.plugin.createChannel(CHANNEL))
  }

  /** Requests a push token. The listeners receive the token or an error later. */
  async register(): Promise<void> {
    await this.plugin.register()
  }

  async unregister(): Promise<void> {
    await callPluginWithTimeout(() => this.plugin.unregister())
  }

  async removeDeliveredNotifications(): Promise<void> {
    await callPluginWithTimeout(() => this.plugin.removeAllDeliveredNotifications())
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

/**
 * True if this build of the app contains the push configuration. Without it the calls of the push plugin
 * fail.
 */
export async function isPushConfigured(): Promise<boolean> {
  const setup = shellPlugin<{ status(): Promise<unknown> }>('PushSetup')
  const status = await callPluginWithTimeout(() => setup?.status())
  return isRecord(status) && status['available'] === true
}

const callPluginWithTimeout = (call: () => unknown): Promise<unknown> =>
  callWithTimeout(call, PLUGIN_READ_TIMEOUT_MS, 'The phone does not respond to calls about push')

function parsePermission(response: unknown): PushPermission {
  const receive = isRecord(response) && response['receive']
  return receive === 'granted' || receive === 'denied' ? receive : 'undecided'
}
