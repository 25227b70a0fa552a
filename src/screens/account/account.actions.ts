import { toFriendlyError } from '../../lib/friendly-error'
import { getPrivacyAccountCopy } from '../../privacy/privacy-account.copy'
import type { MobileApp } from '../app/mobile-app'
import { beginOperation, type OperationOptions } from '../common/user-operation'

const copy = getPrivacyAccountCopy('ru')

/**
 * Sends and cancels the request to delete the account. The server deletes the account only after a waiting
 * period.
 */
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
    const operation = beginOperation(
      app,
      'requestAccountDeletion',
      withMessageOnAllScreens(copy.sendingDeletion),
    )
    try {
      const { request } = await operation.owner.api.requestAccountDeletion()
      if (!operation.owner.isCurrent()) return
      // Does nothing for other users than athletes. If the storage is full, this shows an error, which stays
      // visible beside the message below.
      await app.consent.revokeHealthDataAccess()
      operation.end(
        {},
        {
          accountDeletionConfirmationOpen: false,
          accountDeletionRequest: request,
          message: copy.deletionAccepted,
        },
      )
    } catch (error) {
      operation.end(
        {},
        {
          accountDeletionConfirmationOpen: false,
          error: toFriendlyError(error),
          message: null,
        },
      )
    }
  }

  /**
   * Revokes the consent to health data if it is older than a pending deletion request. The request may have
   * been made on another device, or the app may not have received the response.
   */
  async revokeConsentAfterDeletionRequest(): Promise<void> {
    const { app } = this
    const { accountDeletionRequest: request, healthDataConsent } = app.state
    const isOlder = Date.parse(healthDataConsent.grantedAt ?? '') < Date.parse(request?.requestedAt ?? '')
    if (request?.status !== 'requested' || !isOlder || !app.consent.hasHealthDataConsent()) return
    const { isCurrent } = app.captureSignedInUser()
    await app.consent.revokeHealthDataAccess()
    if (isCurrent()) app.updateInBackground({ message: copy.deletionAccepted })
  }

  async cancelAccountDeletion(): Promise<void> {
    const { isOnline, session } = this.app.state
    if (!session.user || !isOnline) {
      this.app.update({ error: copy.internetForCancellation })
      return
    }
    const operation = beginOperation(
      this.app,
      'cancelAccountDeletion',
      withMessageOnAllScreens(copy.cancellingDeletion),
    )
    try {
      const { request } = await operation.owner.api.cancelAccountDeletion()
      operation.end(
        {},
        {
          accountDeletionConfirmationOpen: false,
          accountDeletionRequest: request,
          error: null,
          message: copy.deletionCancelled,
        },
      )
    } catch (error) {
      operation.end({}, { error: toFriendlyError(error), message: null })
    }
  }
}

/**
 * Options for an operation whose outcome is shown on every screen, because it doesn't depend on the selected
 * athlete or day.
 */
const withMessageOnAllScreens = (message: string): OperationOptions => ({
  describeView: () => null,
  patch: { message },
})
