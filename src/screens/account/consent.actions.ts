import { withTimeout } from '../../api/request'
import { isAppleHealthRuntime, requestAppleHealthAuthorization } from '../../integrations/apple-health'
import {
  clearDirectWatchBackgroundSyncResult,
  configureDirectWatchSyncCoordinator,
  isDirectWatchRuntime,
  stopDirectWatchSyncService,
} from '../../integrations/direct-watch/plugin'
import { clearDirectWatchRawCacheEntries } from '../../integrations/direct-watch/raw-cache'
import type { HealthAuthorization } from '../../integrations/health-authorization'
import { requestHealthConnectAuthorization } from '../../integrations/health-connect'
import {
  clearHealthSyncReliabilityState,
  createDefaultHealthSyncReliabilityState,
} from '../../integrations/health-sync-reliability-store'
import { todayValue } from '../../lib/dates'
import { toFriendlyError } from '../../lib/friendly-error'
import { getLatestIsoTimestamp } from '../../lib/timestamp-utils'
import { getHealthDataConsentCopy } from '../../privacy/consent.copy'
import {
  declineHealthDataConsent,
  grantHealthDataConsent,
  isHealthDataConsentGranted,
  isOtherUsersPhone,
  removeQueuedHealthDataActions,
  revokeHealthDataConsent,
  saveHealthDataConsent,
  withPhoneOwner,
} from '../../privacy/health-data-consent'
import { getHealthDataOnboardingCopy } from '../../privacy/onboarding.copy'
import { getPrivacyAccountCopy } from '../../privacy/privacy-account.copy'
import { tryToStore } from '../../storage/json-records'
import { loadQueue, saveQueue } from '../../storage/local-store'
import type { HealthDataConsent, PhoneOwnership } from '../../types/session'
import type { MobileApp } from '../app/mobile-app'
import { captureSignIn } from '../common/sign-in'
import type { AppState } from '../common/state'
import { beginOperation, type UserOperation } from '../common/user-operation'

const copy = getPrivacyAccountCopy('ru')
const consentCopy = getHealthDataConsentCopy('ru')
const { systemPermissionGranted, systemPermissionNotGranted } = getHealthDataOnboardingCopy('ru')

const STOP_SYNC_TIMEOUT_MS = 5000

/**
 * Manages the athlete's consent to the use of health data. Without it, the app reads, queues and sends no
 * health data.
 */
export class ConsentActions {
  constructor(private readonly app: MobileApp) {}

  hasHealthDataConsent(): boolean {
    const { healthDataConsent, session } = this.app.state
    return session.user?.role === 'athlete' && isHealthDataConsentGranted(healthDataConsent)
  }

  /**
   * Returns a function that is true as long as the same user is signed in and the consent has not changed.
   * Call it after every `await`. It stays false if the athlete revokes the consent and gives it again, so
   * that data from before is not sent.
   */
  captureHealthDataConsent(): () => boolean {
    const { app } = this
    const signIn = captureSignIn(app)
    const { healthDataConsent } = app.state
    return () => signIn.isCurrent() && app.state.healthDataConsent === healthDataConsent
  }

  /**
   * Returns false without consent. Unless `silent` is set, this also shows an error and clears the busy flag.
   */
  requireHealthDataConsent(silent = false): boolean {
    if (this.hasHealthDataConsent()) return true
    if (!silent) {
      this.app.update({
        error: 'Сначала откройте «Конфиденциальность» и разрешите синхронизацию health-данных.',
        isBusy: false,
        message: null,
      })
    }
    return false
  }

  /**
   * Gives the athlete's consent, then asks for access to the phone's health store. If the consent was given
   * before, only asks for access again.
   */
  async grantHealthDataAccess(): Promise<void> {
    const { app } = this
    const { accountDeletionRequest, healthDataConsent, session } = app.state
    const { user } = session
    if (user?.role !== 'athlete') {
      app.update({ error: copy.athleteConsentOnly })
      return
    }
    if (isHealthDataConsentGranted(healthDataConsent)) {
      await this.saveConsentAndRequestAccess(user.id, healthDataConsent)
      return
    }
    const now = new Date().toISOString()
    // Uses the time of an earlier deletion request if the device clock is behind the server's. Otherwise the
    // new consent would look older than the request, and `revokeConsentAfterDeletionRequest` would revoke it.
    const grantedAt = getLatestIsoTimestamp([now, accountDeletionRequest?.requestedAt]) ?? now
    const consent = grantHealthDataConsent(grantedAt, healthDataConsent)
    await this.saveConsentAndRequestAccess(user.id, withPhoneOwner(user.id, consent))
  }

  /**
   * Stores whose phone this is. The health store of a borrowed phone contains its owner's data, so it is read
   * only if the athlete answers that the phone is their own.
   */
  async savePhoneOwnership(phone: PhoneOwnership): Promise<void> {
    const { healthDataConsent, session } = this.app.state
    if (session.user && this.hasHealthDataConsent()) {
      await this.saveConsentAndRequestAccess(session.user.id, { ...healthDataConsent, phone })
    }
  }

  /**
   * Stores the consent, which also says whose phone this is. If it is the athlete's own phone, then asks for
   * access to the health store. On any other phone, the health store is not used.
   */
  private async saveConsentAndRequestAccess(userId: string, consent: HealthDataConsent): Promise<void> {
    const { app } = this
    const { healthDataConsent, selectedScreen } = app.state
    const isStored = consent === healthDataConsent || tryToStore(() => saveHealthDataConsent(userId, consent))
    const error = isStored ? null : copy.consentNotStored
    // If the storage is full, refuses the change with an error, because a consent must be stored. Exception:
    // a user who has already consented can always state that the phone belongs to somebody else. This is then
    // kept only until the app is closed.
    const isRestriction = isOtherUsersPhone(consent) && this.hasHealthDataConsent()
    if (error && !isRestriction) {
      app.update({ error })
      return
    }
    if (!isOtherUsersPhone(consent)) {
      const patch = { healthDataConsent: consent, message: copy.consentSaved }
      const operation = beginOperation(app, 'grantHealthDataAccess', { patch })
      app.directWatch.service.syncDirectWatchNativeCoordinatorConfig()
      await this.requestPermissionsAndSync(operation)
      return
    }
    // If the phone is borrowed, removes writes with data from its health store from the queue. They may have
    // been queued while the phone counted as the athlete's own.
    const { queue } = removeQueuedHealthDataActions(loadQueue(), userId, consent)
    tryToStore(() => saveQueue(queue))
    const isBorrowed = consent.phone === 'borrowed'
    app.update({
      error,
      healthDataConsent: consent,
      queue: loadQueue(),
      message: isBorrowed ? consentCopy.phoneBorrowed : null,
      ...(isBorrowed && selectedScreen === 'health-onboarding' && { selectedScreen: 'dashboard' }),
    })
    // Allows the background sync of a linked watch on a borrowed phone too, because the watch is the athlete's.
    app.directWatch.service.syncDirectWatchNativeCoordinatorConfig()
  }

  /** Declines the consent on the onboarding screen and opens the dashboard. */
  async continueWithoutHealthDataSync(): Promise<void> {
    const result = await this.endConsent(
      declineHealthDataConsent(undefined, this.app.state.healthDataConsent),
    )
    if (!result) return
    this.app.update({ ...result.patch, isBusy: false, message: null, selectedScreen: 'dashboard' })
    this.app.scrollToScreenTop()
  }

  async revokeHealthDataAccess(): Promise<void> {
    const result = await this.endConsent(revokeHealthDataConsent(this.app.state.healthDataConsent))
    if (!result) return
    const { patch, removedCount } = result
    const message = removedCount > 0 ? copy.consentRevokedWithQueue(removedCount) : copy.consentRevoked
    this.app.updateInBackground({ ...patch, message })
  }

  /**
   * Stops the background sync of the linked watch. The watch stays linked. Waits at most 5 seconds for a slow
   * phone. Calls `afterStop` when the phone has responded, which can be later.
   */
  async disableHealthDataBackgroundSync(afterStop = async () => {}): Promise<void> {
    if (!isDirectWatchRuntime()) return
    const disabledConfig = {
      authKeyHex: null,
      deviceId: null,
      deviceName: null,
      enabled: false,
      healthDataConsentGranted: false,
    }
    const userId = this.app.state.session.user?.id
    let isResponding = false
    const stop = async (): Promise<void> => {
      for (const call of [
        () => configureDirectWatchSyncCoordinator(disabledConfig),
        stopDirectWatchSyncService,
        clearDirectWatchBackgroundSyncResult,
      ]) {
        // Doesn't stop a sync that the same user has started after a newer consent. If another user has signed
        // in, still stops the sync of the former user.
        if (this.app.state.session.user?.id === userId && this.hasHealthDataConsent()) return
        // Each call may fail, for example because the phone doesn't support it. The next ones must run anyway.
        isResponding = await call().then(
          () => true,
          () => false,
        )
      }
      if (isResponding) await afterStop()
    }
    await withTimeout(stop(), STOP_SYNC_TIMEOUT_MS).catch(() => {})
  }

  requestSystemHealthAuthorization(): Promise<HealthAuthorization> {
    return isAppleHealthRuntime() ? requestAppleHealthAuthorization() : requestHealthConnectAuthorization()
  }

  /** Asks for access to the health store. If it is granted, opens the watch screen and syncs today's data. */
  private async requestPermissionsAndSync(operation: UserOperation): Promise<void> {
    const { app } = this
    const { isCurrent } = operation.owner
    const { granted, reason } = await this.requestSystemPermissions()
    if (!isCurrent()) return
    if (!this.hasHealthDataConsent()) {
      // The athlete has revoked the consent while the permission screen was open.
      app.update(operation.release())
    } else if (granted) {
      app.update({
        ...operation.release(),
        error: null,
        message: systemPermissionGranted,
        selectedScreen: 'watches',
      })
      app.scrollToScreenTop()
      await this.syncToday(isCurrent)
    } else {
      const error = reason || systemPermissionNotGranted
      app.update({ ...operation.release(), error, message: systemPermissionNotGranted })
    }
  }

  /** Asks the user for access to the phone's health store. Treats an error as a refusal. */
  private async requestSystemPermissions(): Promise<HealthAuthorization> {
    try {
      return await this.requestSystemHealthAuthorization()
    } catch (error) {
      return { granted: false, reason: error instanceof Error ? error.message : null }
    }
  }

  private async syncToday(isCurrent: () => boolean): Promise<void> {
    const { app } = this
    try {
      await app.deviceHealth.syncDeviceHealth(todayValue(), { trigger: 'onboarding' })
    } catch (error) {
      if (isCurrent()) app.updateInBackground({ error: toFriendlyError(error), isBusy: false, message: null })
    }
  }

  /**
   * Declines or revokes the consent and deletes health data that was not sent yet. Changes the state first,
   * so that no sync can start during the cleanup. Returns null if the user is not an athlete, or if the user
   * has changed or has given the consent again meanwhile.
   */
  private async endConsent(decision: HealthDataConsent): Promise<EndedConsent | null> {
    const { app } = this
    const { user } = app.state.session
    if (user?.role !== 'athlete') return null
    const consent = withPhoneOwner(user.id, decision)
    const { isCurrent } = app.captureSignedInUser()
    app.updateInBackground({ healthDataConsent: consent })
    const { isStored, removedCount } = deleteHealthDataAndSaveConsent(user.id, consent)
    // Loads the status of the watch again. Otherwise the watch screen would still show the watch as connected.
    await this.disableHealthDataBackgroundSync(async () => {
      if (isCurrent()) await app.directWatch.service.refreshDirectWatchSyncService()
    })
    if (!isCurrent() || this.hasHealthDataConsent()) return null
    const patch = {
      error: isStored ? null : copy.consentNotStored,
      healthSyncReliability: createDefaultHealthSyncReliabilityState(),
      queue: loadQueue(),
    }
    return { patch, removedCount }
  }
}

interface EndedConsent {
  patch: Partial<AppState>
  /** The number of deleted health records that had not been sent yet. */
  removedCount: number
}

/**
 * Deletes the unsent health data, then stores the decision. This order frees space for the decision if the
 * storage is full.
 */
function deleteHealthDataAndSaveConsent(userId: string, consent: HealthDataConsent) {
  clearDirectWatchRawCacheEntries()
  clearHealthSyncReliabilityState(userId)
  const { queue, removedCount } = removeQueuedHealthDataActions(loadQueue(), userId)
  const isConsentStored = tryToStore(() => saveHealthDataConsent(userId, consent))
  const isQueueStored = tryToStore(() => saveQueue(queue))
  return { isStored: isConsentStored && isQueueStored, removedCount: isQueueStored ? removedCount : 0 }
}
