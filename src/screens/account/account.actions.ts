import type { MobileApiClient } from '../../api/client'
import { toFriendlyError } from '../../lib/friendly-error'
import { getPrivacyAccountCopy } from '../../privacy/privacy-account.copy'
import type { MobileApp } from '../app/mobile-app'
import { raiseBusyFlag } from '../common/busy-flag'
import type { AppState } from '../common/state'

const copy = getPrivacyAccountCopy('ru')

/** The server deletes the account at the end of a term; until then the request can be taken back. */
export class AccountActions {
  constructor(private readonly app: MobileApp) {}

  async requestAccountDeletion(): Promise<void> {
    const { app } = this
    const { isOnline, session } = app.state
    if (!session.user || !isOnline) {
      const error = isOnline ? copy.signInForDeletion : copy.internetForDeletion
      app.update({ accountDeletionConfirmationOpen: false, error })
      return
    }
    const attempt = this.begin(copy.sendingDeletion)
    try {
      const { request } = await attempt.api.requestAccountDeletion()
      if (!attempt.isCurrent()) return
      // It concerns athletes alone. Should the phone be too full to store it, its alert stays.
      await app.consent.revokeHealthDataAccess()
      attempt.end({
        accountDeletionConfirmationOpen: false,
        accountDeletionRequest: request,
        message: copy.deletionAccepted,
      })
    } catch (error) {
      attempt.end({
        accountDeletionConfirmationOpen: false,
        error: toFriendlyError(error),
        message: null,
      })
    }
  }

  async cancelAccountDeletion(): Promise<void> {
    const { isOnline, session } = this.app.state
    if (!session.user || !isOnline) {
      this.app.update({ error: copy.internetForCancellation })
      return
    }
    const attempt = this.begin(copy.cancellingDeletion)
    try {
      const { request } = await attempt.api.cancelAccountDeletion()
      attempt.end({
        accountDeletionConfirmationOpen: false,
        accountDeletionRequest: request,
        error: null,
        message: copy.deletionCancelled,
      })
    } catch (error) {
      attempt.end({ error: toFriendlyError(error), message: null })
    }
  }

  private begin(message: string): Attempt {
    const { app } = this
    const { api, isCurrent } = app.captureTrainingOwner()
    const lowerBusyFlag = raiseBusyFlag(app, { message })
    const end = (patch: Partial<AppState>) => {
      if (isCurrent()) app.updateInBackground({ ...patch, ...lowerBusyFlag() })
    }
    return { api, isCurrent, end }
  }
}

interface Attempt {
  api: MobileApiClient
  isCurrent: () => boolean
  /** Shows the outcome, unless the user has left meanwhile. */
  end: (patch: Partial<AppState>) => void
}
