import { isSameDirectWatch } from '../../lib/direct-watch/files-to-acknowledge'
import { loadDirectWatchConfig, rememberDirectWatchConfig } from '../../storage/direct-watch-config'
import { saveAcceptedWatchKey } from '../../storage/watch-owners'
import type { MobileApp } from '../app/mobile-app'
import { captureSignIn } from '../common/sign-in'

/**
 * The linked watch at the start of an operation. Reading a watch takes minutes. Meanwhile another user can
 * sign in, the consent can end, or another watch can be linked: the operation must then stop, so that no data
 * is stored for the wrong athlete.
 */
export interface LinkedWatch {
  deviceId: string
  deviceName: string | null
  authKeyHex: string
  /**
   * Returns false when the operation must stop. Check this after every `await`, and before sending, storing
   * or acknowledging data.
   */
  isCurrent: () => boolean
  /**
   * Stores changed fields of the config. After a successful service sync, also stores that the watch has
   * accepted its authentication key. Does nothing if another watch has been linked or another user has signed
   * in.
   */
  updateConfig: (patch: Parameters<typeof rememberDirectWatchConfig>[0]) => void
}

/**
 * Returns the linked watch for an operation that begins now. Returns null if no watch is linked, if its
 * authentication key is missing, or if the user has not said yet whose records are on the watch.
 */
export function captureLinkedWatch(app: MobileApp): LinkedWatch | null {
  const { authKeyHex, deviceId, deviceName, ownSince = null, wearerAskedAt } = loadDirectWatchConfig()
  if (!deviceId || !authKeyHex || wearerAskedAt) return null
  const { user } = app.state.session
  const signIn = captureSignIn(app)
  const isConsentUnchanged = app.consent.captureHealthDataConsent()
  const isLinked = () =>
    signIn.isCurrent() && isSameDirectWatch(loadDirectWatchConfig().deviceId ?? '', deviceId)
  return {
    deviceId,
    deviceName,
    authKeyHex,
    isCurrent: () => app.consent.hasHealthDataConsent() && isConsentUnchanged() && isLinked(),
    updateConfig: patch => {
      if (!isLinked()) return
      rememberDirectWatchConfig(patch)
      const hasAcceptedKey = Boolean(patch.lastServiceSyncedAt)
      if (hasAcceptedKey && user) saveAcceptedWatchKey(deviceId, authKeyHex, { userId: user.id, ownSince })
    },
  }
}

interface RequireLinkedWatchOptions {
  notAthleteMessage: string
  noKeyMessage?: string
  isSilent?: boolean
}

/**
 * Returns the linked watch. If the user, the consent or the setup of the watch doesn't allow an operation,
 * returns null and shows why, unless `isSilent` is set.
 */
export function requireLinkedWatch(app: MobileApp, options: RequireLinkedWatchOptions): LinkedWatch | null {
  const {
    notAthleteMessage,
    noKeyMessage = 'Сначала сохраните ключ часов в настройке часов.',
    isSilent = false,
  } = options
  const refuse = (error: string): null => {
    if (!isSilent) app.update({ error, message: null })
    return null
  }
  if (app.state.session.user?.role !== 'athlete') return refuse(notAthleteMessage)
  if (!app.consent.requireHealthDataConsent(isSilent)) return null
  const { authKeyHex, deviceId, wearerAskedAt } = loadDirectWatchConfig()
  if (!deviceId) return refuse('Сначала выберите часы в настройке часов.')
  if (authKeyHex && wearerAskedAt) return refuse('Сначала ответьте в настройке часов, чьи записи на них.')
  return captureLinkedWatch(app) ?? refuse(noKeyMessage)
}
