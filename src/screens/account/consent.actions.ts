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
const terms = getHealthDataConsentCopy('ru')
const { systemPermissionGranted, systemPermissionNotGranted } = getHealthDataOnboardingCopy('ru')

/** Health data is read, queued and sent only between an athlete's grant and the end of it, on this phone. */
export class ConsentActions {
  constructor(private readonly app: MobileApp) {}

  hasHealthDataConsent(): boolean {
    const { healthDataConsent, session } = this.app.state
    return session.user?.role === 'athlete' && isHealthDataConsentGranted(healthDataConsent)
  }

  /**
   * Ask it after every wait: false for good once the user has left or the consent has changed. One that is taken back
   * and given again is another one: what was read under the first is not sent.
   */
  captureHealthDataConsent(): () => boolean {
    const { app } = this
    const signIn = captureSignIn(app)
    const { healthDataConsent } = app.state
    return () => signIn.isCurrent() && app.state.healthDataConsent === healthDataConsent
  }

  /** The gate of everything that touches health data. An automatic run passes `silent` and tells nobody. */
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

  async grantHealthDataAccess(): Promise<void> {
    const { app } = this
    const { accountDeletionRequest, healthDataConsent, session } = app.state
    const { user } = session
    if (user?.role !== 'athlete') {
      app.update({ error: copy.athleteConsentOnly })
      return
    }
    if (isHealthDataConsentGranted(healthDataConsent)) {
      await this.agree(user.id, healthDataConsent)
      return
    }
    const now = new Date().toISOString()
    // It is later than a deletion that was requested before, also where the phone's clock is behind the server's.
    const moment = getLatestIsoTimestamp([now, accountDeletionRequest?.requestedAt]) ?? now
    const consent = grantHealthDataConsent(moment, healthDataConsent)
    await this.agree(user.id, withPhoneOwner(user.id, consent))
  }

  /** A borrowed phone holds its owner's nights and trainings: without a "yes" nothing of it is read. */
  async answerWhosePhone(phone: PhoneOwnership): Promise<void> {
    const { healthDataConsent, session } = this.app.state
    if (session.user && this.hasHealthDataConsent()) {
      await this.agree(session.user.id, { ...healthDataConsent, phone })
    }
  }

  private async agree(userId: string, consent: HealthDataConsent): Promise<void> {
    const { app } = this
    const { healthDataConsent, selectedScreen } = app.state
    const isStored = consent === healthDataConsent || tryToStore(() => saveHealthDataConsent(userId, consent))
    const error = isStored ? null : copy.consentNotStored
    // That the phone is not theirs holds from now on, also when it is full.
    const isTakenBack = isOtherUsersPhone(consent) && this.hasHealthDataConsent()
    if (error && !isTakenBack) {
      app.update({ error })
      return
    }
    if (!isOtherUsersPhone(consent)) {
      const patch = { healthDataConsent: consent, message: copy.consentSaved }
      const operation = beginOperation(app, 'grantHealthDataAccess', { patch })
      app.directWatch.service.syncDirectWatchNativeCoordinatorConfig()
      await this.openSystemPermissions(operation)
      return
    }
    // What the phone has given after a mistaken "yes" is not sent any more.
    const { queue } = removeQueuedHealthDataActions(loadQueue(), userId, consent)
    tryToStore(() => saveQueue(queue))
    const isBorrowed = consent.phone === 'borrowed'
    app.update({
      error,
      healthDataConsent: consent,
      queue: loadQueue(),
      message: isBorrowed ? terms.phoneBorrowed : null,
      ...(isBorrowed && selectedScreen === 'health-onboarding' && { selectedScreen: 'dashboard' }),
    })
    // The athlete's own watch is read all the same.
    app.directWatch.service.syncDirectWatchNativeCoordinatorConfig()
  }

  /** The athlete's "no" on the first screen. */
  async continueWithoutHealthDataSync(): Promise<void> {
    const withdrawal = await this.withdraw(
      declineHealthDataConsent(undefined, this.app.state.healthDataConsent),
    )
    if (!withdrawal) return
    this.app.update({ ...withdrawal.patch, isBusy: false, message: null, selectedScreen: 'dashboard' })
    this.app.scrollToScreenTop()
  }

  async revokeHealthDataAccess(): Promise<void> {
    const withdrawal = await this.withdraw(revokeHealthDataConsent(this.app.state.healthDataConsent))
    if (!withdrawal) return
    const { patch, removedCount } = withdrawal
    const message = removedCount > 0 ? copy.consentRevokedWithQueue(removedCount) : copy.consentRevoked
    this.app.updateInBackground({ ...patch, message })
  }

  /** Stops what the phone does with the watch while the application is closed. The pairing stays. */
  async disableHealthDataBackgroundSync(): Promise<void> {
    if (!isDirectWatchRuntime()) return
    const off = {
      authKeyHex: null,
      deviceId: null,
      deviceName: null,
      enabled: false,
      healthDataConsentGranted: false,
    }
    // A phone without one of them still has to switch off the others.
    await configureDirectWatchSyncCoordinator(off).catch(() => {})
    await stopDirectWatchSyncService().catch(() => {})
    await clearDirectWatchBackgroundSyncResult().catch(() => {})
  }

  requestSystemHealthAuthorization(): Promise<HealthAuthorization> {
    return isAppleHealthRuntime() ? requestAppleHealthAuthorization() : requestHealthConnectAuthorization()
  }

  private async openSystemPermissions(operation: UserOperation): Promise<void> {
    const { app } = this
    const { isCurrent } = operation.owner
    const { granted, reason } = await this.askPhone()
    if (!isCurrent()) return
    if (!this.hasHealthDataConsent()) {
      // Withdrawn while the phone was asking.
      app.update(operation.release())
    } else if (granted) {
      app.update({
        ...operation.release(),
        error: null,
        message: systemPermissionGranted,
        selectedScreen: 'watches',
      })
      app.scrollToScreenTop()
      await this.readFirstDay(isCurrent)
    } else {
      const error = reason || systemPermissionNotGranted
      app.update({ ...operation.release(), error, message: systemPermissionNotGranted })
    }
  }

  /** A phone that fails to ask has permitted nothing. */
  private async askPhone(): Promise<HealthAuthorization> {
    try {
      return await this.requestSystemHealthAuthorization()
    } catch (error) {
      return { granted: false, reason: error instanceof Error ? error.message : null }
    }
  }

  private async readFirstDay(isCurrent: () => boolean): Promise<void> {
    const { app } = this
    try {
      await app.deviceHealth.syncDeviceHealth(todayValue(), { trigger: 'onboarding' })
    } catch (error) {
      if (isCurrent()) app.updateInBackground({ error: toFriendlyError(error), isBusy: false, message: null })
    }
  }

  /**
   * The gate closes before anything else, so that nothing starts while the phone tidies up. Null when there is
   * no athlete, or when they have left before the end.
   */
  private async withdraw(decision: HealthDataConsent): Promise<Withdrawal | null> {
    const { app } = this
    const { user } = app.state.session
    if (user?.role !== 'athlete') return null
    const consent = withPhoneOwner(user.id, decision)
    const { isCurrent } = app.captureSignedInUser()
    app.updateInBackground({ healthDataConsent: consent })
    const { isStored, removedCount } = storeWithdrawal(user.id, consent)
    await this.disableHealthDataBackgroundSync()
    if (!isCurrent()) return null
    const patch = {
      error: isStored ? null : copy.consentNotStored,
      healthSyncReliability: createDefaultHealthSyncReliabilityState(),
      queue: loadQueue(),
    }
    return { patch, removedCount }
  }
}

interface Withdrawal {
  patch: Partial<AppState>
  /** Unsent health records that will never be sent. */
  removedCount: number
}

/** What frees room comes first, so that a full phone takes the decision in as well. */
function storeWithdrawal(userId: string, consent: HealthDataConsent) {
  clearDirectWatchRawCacheEntries()
  clearHealthSyncReliabilityState(userId)
  const { queue, removedCount } = removeQueuedHealthDataActions(loadQueue(), userId)
  const isConsentStored = tryToStore(() => saveHealthDataConsent(userId, consent))
  const isQueueStored = tryToStore(() => saveQueue(queue))
  return { isStored: isConsentStored && isQueueStored, removedCount: isQueueStored ? removedCount : 0 }
}
