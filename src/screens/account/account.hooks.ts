import { blurActiveControl } from '../../lib/forms'
import { onEach } from '../../lib/hooks'
import type { PhoneOwnership } from '../../types/session'
import type { MobileApp } from '../app/mobile-app'

/** Binds the controls for health data consent, account deletion and push notifications. */
export function bindAccountHooks(app: MobileApp, root: HTMLElement): void {
  const onClick = (attribute: string, action: () => void) => onEach(root, attribute, 'click', action)

  onClick('data-health-consent-grant', () => app.consent.grantHealthDataAccess())
  onEach(root, 'data-health-phone', 'click', ({ dataset }) =>
    app.consent.savePhoneOwnership(dataset['healthPhone'] as PhoneOwnership),
  )
  onClick('data-health-onboarding-skip', () => app.consent.continueWithoutHealthDataSync())
  onClick('data-health-consent-revoke', () => {
    // Removes the focus from the button, because `revokeHealthDataAccess` doesn't render the result while a
    // control has the focus.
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
