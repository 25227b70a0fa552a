/*
 * Wraps the status lines in a page without header, panel or tabs, and supplies an empty switch
 * notice.
 */
import { html, type Markup } from '../../lib/markup'
import type { AppState } from './state'
import { renderStatus } from './status.view'

export function renderLogin(state: AppState): Markup {
  return html`<main class="mobile-shell mobile-shell-auth">${renderStatus(state)}</main>`
}

export function renderNutritionInvitationSwitchNotice(_state: AppState): Markup {
  return html``
}
