import { blurActiveControl } from '../../lib/forms'
import { onEach } from '../../lib/hooks'
import type { PhoneOwnership } from '../../types/session'
import type { MobileApp } from '../app/mobile-app'

/** Consent, the deletion of the account, and push notifications. */
export function bindAccountHooks(app: MobileApp, root: HTMLElement): void {
  const onClick = (hook: string, start: () => void) => onEach(root, hook, 'click', start)

  onClick('data-health-consent-grant', () => app.consent.grantHealthDataAccess())
  onEach(root, 'data-health-phone', 'click', ({ dataset }) =>
    app.consent.answerWhosePhone(dataset['healthPhone'] as PhoneOwnership),
  )
  onClick('data-health-onboarding-skip', () => app.consent.continueWithoutHealthDataSync())
  onClick('data-health-consent-revoke', () => {
    // The same operation follows a late answer of the server, so it waits for a control in use.
    blurActiveControl()
    app.consent.revokeHealthDataAccess()
  })

  onClick('data-account-deletion-open', () =>
    app.update({ accountDeletionConfirmationOpen: true, error: null, message: null }),
  )
  onClick('data-account-deletion-close', () => app.update({ accountDeletionConfirmationOpen: false }))
  onClick('data-account-deletion-confirm', () => app.account.requestAccountDeletion())
  onClick('data-account-deletion-cancel', () => app.account.cancelAccountDeletion())

  app.push.bindPushSettings()
}
