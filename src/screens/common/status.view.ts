import { html, type Markup } from '../../lib/markup'
import { SESSION_EXPIRED_MESSAGE } from '../../lib/server-messages'
import type { AppState } from './state'

type StatusState = Pick<
  AppState,
  'connection' | 'error' | 'isOnline' | 'isSignInOpen' | 'message' | 'session'
>

/**
 * Renders the status message and the error message. Screen readers read the status message at the next pause,
 * and the error message immediately.
 */
export function renderStatus(state: StatusState): Markup {
  return html`<div class="status-lines${isSignInNeeded(state) && ' is-expired'}">
    <div role="status" aria-live="polite" aria-atomic="true" data-status-message>${renderMessage(state.message)}</div>
    <div role="alert" aria-live="assertive" aria-atomic="true" data-status-error>${renderError(getShownError(state))}</div>
    <button class="secondary-action" type="button" data-sign-in-open>Войти</button>
  </div>`
}

/**
 * Returns the error message. Without one, returns the notice that the user must sign in again, if necessary.
 */
export function getShownError(state: StatusState): string | null {
  return state.error ?? (isSignInNeeded(state) ? SESSION_EXPIRED_MESSAGE : null)
}

/** True if the status lines must offer to sign in again. */
export function isSignInNeeded({ connection, isOnline, isSignInOpen, session }: StatusState): boolean {
  return session.user !== null && !isSignInOpen && isOnline && connection.session === 'expired'
}

export function renderMessage(message: string | null): Markup {
  return html`${message && html`<p class="status-message">${message}</p>`}`
}

export function renderError(error: string | null): Markup {
  return html`${error && html`<p class="status-error">${error}</p>`}`
}
