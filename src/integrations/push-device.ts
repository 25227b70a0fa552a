import type { MobileApiClient } from '../api/client'
import { path } from '../api/paths'
import { createUuid, isUuid } from '../lib/ids'

/**
 * The installation id identifies this phone for all its users. Whether to get notifications is stored for
 * each user.
 */
const INSTALLATION_KEY = 'kaldrin.push.installation-id'
const OPT_IN_PREFIX = 'kaldrin.push.opt-in.'

export type PushApi = Pick<MobileApiClient, 'request'>

export function optedIn(userId: string): boolean {
  return localStorage.getItem(OPT_IN_PREFIX + userId) === 'true'
}

export function saveOptIn(userId: string): void {
  localStorage.setItem(OPT_IN_PREFIX + userId, 'true')
}

export function deleteOptIn(userId: string): void {
  localStorage.removeItem(OPT_IN_PREFIX + userId)
}

/** Makes the server send the user's notifications to this phone. */
export async function registerPushDevice(
  api: PushApi,
  platform: 'android' | 'ios',
  token: string,
): Promise<void> {
  const body = JSON.stringify({ installationId: installationId(), platform, token })
  await api.request('/notifications/devices', { method: 'POST', body })
}

export async function unregisterPushDevice(api: PushApi): Promise<void> {
  await api.request(path`/notifications/devices/${installationId()}`, { method: 'DELETE' })
}

function installationId(): string {
  const stored = localStorage.getItem(INSTALLATION_KEY)
  if (isUuid(stored)) return stored
  const id = createUuid()
  localStorage.setItem(INSTALLATION_KEY, id)
  return id
}
