import { html, type Markup } from '../../lib/markup'
import type { AppState } from './state'

/** Two live regions: screen readers say the first when there is a pause, the second at once. */
export function renderStatus(state: Pick<AppState, 'error' | 'message'>): Markup {
  return html`<div class="status-lines">
    <div role="status" aria-live="polite" aria-atomic="true" data-status-message>${renderMessage(state.message)}</div>
    <div role="alert" aria-live="assertive" aria-atomic="true" data-status-error>${renderError(state.error)}</div>
  </div>`
}

export function renderMessage(message: string | null): Markup {
  return html`${message && html`<p class="status-message">${message}</p>`}`
}

export function renderError(error: string | null): Markup {
  return html`${error && html`<p class="status-error">${error}</p>`}`
}
