import type { MobileApiClient } from '../api/client'
import { path } from '../api/paths'
import { createUuid, isUuid } from '../lib/ids'

/** All users of the phone share its installation id; each decides alone whether to get notifications. */
const INSTALLATION_KEY = 'kaldrin.push.installation-id'
const OPT_IN_PREFIX = 'kaldrin.push.opt-in.'

export type PushApi = Pick<MobileApiClient, 'request'>

export function optedIn(userId: string): boolean {
  return localStorage.getItem(OPT_IN_PREFIX + userId) === 'true'
}

export function rememberOptIn(userId: string): void {
  localStorage.setItem(OPT_IN_PREFIX + userId, 'true')
}

export function forgetOptIn(userId: string): void {
  localStorage.removeItem(OPT_IN_PREFIX + userId)
}

/** Tells the server to send the user's notifications to this phone. */
export async function addDevice(api: PushApi, platform: 'android' | 'ios', token: string): Promise<void> {
  const body = JSON.stringify({ installationId: installationId(), platform, token })
  await api.request('/notifications/devices', { method: 'POST', body })
}

export async function removeDevice(api: PushApi): Promise<void> {
  await api.request(path`/notifications/devices/${installationId()}`, { method: 'DELETE' })
}

function installationId(): string {
  const stored = localStorage.getItem(INSTALLATION_KEY)
  if (isUuid(stored)) return stored
  const id = createUuid()
  localStorage.setItem(INSTALLATION_KEY, id)
  return id
}
