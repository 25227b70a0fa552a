import { readString } from '../../lib/forms'
import { onFirst, onSubmit } from '../../lib/hooks'
import type { MobileApp } from '../app/mobile-app'

export function bindSessionHooks(app: MobileApp, root: HTMLElement): void {
  onSubmit(root, 'data-login-form', form => app.session.handleLogin(form))
  onFirst(root, 'data-sign-in-open', 'click', () => app.session.openSignIn())
  onFirst(root, 'data-sign-in-close', 'click', () => app.session.closeSignIn())
  onFirst(root, 'data-toggle-password', 'click', button => togglePassword(root, button))
  onFirst<HTMLFormElement>(root, 'data-nutrition-invitation-accept-form', 'input', form => {
    // The next render fills the form from the draft; this one would only disturb the typing.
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
  onFirst(root, 'data-nutrition-invitation-switch-account', 'click', () => app.session.handleLogout(true))
}

/** Changes the field in place: a render would empty it. */
function togglePassword(root: HTMLElement, button: HTMLElement): void {
  const field = root.querySelector<HTMLInputElement>('[data-password-input]')
  if (!field) return
  const isShown = field.type === 'password'
  field.type = isShown ? 'text' : 'password'
  button.textContent = isShown ? 'Скрыть' : 'Показать'
  button.setAttribute('aria-pressed', String(isShown))
}
