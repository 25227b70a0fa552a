import { isSameDirectWatch } from '../../integrations/direct-watch/files-to-acknowledge'
import { loadDirectWatchConfig, rememberDirectWatchConfig } from '../../storage/direct-watch-config'
import { saveAcceptedWatchKey } from '../../storage/watch-owners'
import type { MobileApp } from '../app/mobile-app'
import { captureSignIn } from '../common/sign-in'

/**
 * The athlete's watch, from the start of a flow to its end. Reading it takes minutes, in which somebody else may sign
 * in, the consent may end or another watch be chosen: no athlete's data may then be filed under another's name.
 */
export interface LinkedWatch {
  deviceId: string
  deviceName: string | null
  authKeyHex: string
  /** Ask it after every wait, and before anything is sent, written or acknowledged. */
  isCurrent: () => boolean
  /** Notes how the link stands, as long as it is the same one. */
  note: (patch: Parameters<typeof rememberDirectWatchConfig>[0]) => void
}

/** Null while no watch with its key is linked, or nobody has said whose records are on it. */
export function captureLinkedWatch(app: MobileApp): LinkedWatch | null {
  const { authKeyHex, deviceId, deviceName, ownSince = null, wearerAskedAt } = loadDirectWatchConfig()
  if (!deviceId || !authKeyHex || wearerAskedAt) return null
  const { user } = app.state.session
  const signIn = captureSignIn(app)
  const isConsentKept = app.consent.captureHealthDataConsent()
  const isLinked = () =>
    signIn.isCurrent() && isSameDirectWatch(loadDirectWatchConfig().deviceId ?? '', deviceId)
  return {
    deviceId,
    deviceName,
    authKeyHex,
    isCurrent: () => app.consent.hasHealthDataConsent() && isConsentKept() && isLinked(),
    note: patch => {
      if (!isLinked()) return
      rememberDirectWatchConfig(patch)
      const hasAcceptedKey = Boolean(patch.lastServiceSyncedAt)
      if (hasAcceptedKey && user) saveAcceptedWatchKey(deviceId, authKeyHex, { userId: user.id, ownSince })
    },
  }
}

interface WatchGate {
  /** Said to a user of another role. */
  notAthlete: string
  noKey?: string
  isSilent?: boolean
}

/** The watch for something that was asked for; null after a word about what is missing. */
export function requireLinkedWatch(app: MobileApp, gate: WatchGate): LinkedWatch | null {
  const { notAthlete, noKey = 'Сначала сохраните ключ часов в настройке часов.', isSilent = false } = gate
  const refuse = (error: string): null => {
    if (!isSilent) app.update({ error, message: null })
    return null
  }
  if (app.state.session.user?.role !== 'athlete') return refuse(notAthlete)
  if (!app.consent.requireHealthDataConsent(isSilent)) return null
  const { authKeyHex, deviceId, wearerAskedAt } = loadDirectWatchConfig()
  if (!deviceId) return refuse('Сначала выберите часы в настройке часов.')
  if (authKeyHex && wearerAskedAt) return refuse('Сначала ответьте в настройке часов, чьи записи на них.')
  return captureLinkedWatch(app) ?? refuse(noKey)
}
