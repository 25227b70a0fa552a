/*
 * Connects the sign-in and invitation controls under a root element to `app.session`, finding them
 * by the data attributes that the views render. Submits and clicks run session actions. Typing in
 * the invitation form only updates the draft in the state, and the password toggle changes nothing
 * but the page itself.
 */
import { readString } from '../../lib/forms'
import { onFirst, onSubmit } from '../../lib/hooks'
import type { MobileApp } from '../app/mobile-app'

export function bindSignInHooks(app: MobileApp, root: HTMLElement): void {
  onSubmit(root, 'data-login-form', form => app.session.handleLogin(form))
  onFirst(root, 'data-sign-in-open', 'click', () => app.session.openSignIn())
  onFirst(root, 'data-sign-in-close', 'click', () => app.session.closeSignIn())
  onFirst(root, 'data-toggle-password', 'click', button => togglePassword(root, button))
  onFirst<HTMLFormElement>(root, 'data-nutrition-invitation-accept-form', 'input', form => {
    // Stores the input for the next render without rendering now, which would disturb the typing.
    app.setQuietly({
      nutritionInvitationAcceptanceDraft: {
        fullName: readString(form, 'fullName'),
        token: readString(form, 'invitationToken'),
      },
    })
  })
  onSubmit(root, 'data-nutrition-invitation-accept-form', form =>
    app.session.handleNutritionInvitationAcceptance(form),
  )
  // Passing true makes `handleLogout` carry the invitation draft into the signed-out state, so the
  // invitation form still contains the code and the name.
  onFirst(root, 'data-nutrition-invitation-switch-account', 'click', () => app.session.handleLogout(true))
}

/** Changes the field without a render, which would empty it. */
function togglePassword(root: HTMLElement, button: HTMLElement): void {
  const field = root.querySelector<HTMLInputElement>('[data-password-input]')
  if (!field) return
  const willBeVisible = field.type === 'password'
  field.type = willBeVisible ? 'text' : 'password'
  button.textContent = willBeVisible ? 'Скрыть' : 'Показать'
  button.setAttribute('aria-pressed', String(willBeVisible))
}
