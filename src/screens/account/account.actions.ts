import { toFriendlyError } from '../../lib/friendly-error'
import { getPrivacyAccountCopy } from '../../privacy/privacy-account.copy'
import type { MobileApp } from '../app/mobile-app'
import { beginOperation, type OperationOptions } from '../common/user-operation'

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
    const operation = beginOperation(app, 'requestAccountDeletion', aboutAccount(copy.sendingDeletion))
    try {
      const { request } = await operation.owner.api.requestAccountDeletion()
      if (!operation.owner.isCurrent()) return
      // It concerns athletes alone. Should the phone be too full to store it, its alert stays.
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

  /** The answer to the request was lost, or it was made elsewhere. A consent that was given after it holds. */
  async followDeletionRequest(): Promise<void> {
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
    const operation = beginOperation(this.app, 'cancelAccountDeletion', aboutAccount(copy.cancellingDeletion))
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

/** The outcome is told wherever the user has gone in the meantime. */
const aboutAccount = (message: string): OperationOptions => ({ describeView: () => null, patch: { message } })
