import { html, type Markup } from '../../lib/markup'

/** Renders the card of a screen that has nothing to show. If there is a text, adds the icon of the screen. */
export function renderEmpty(title: string, text: string): Markup {
  return html`<article class="empty-state">${text && html`<span class="icon" aria-hidden="true"></span>`}<strong>${title}</strong>${text && html`<p>${text}</p>`}</article>`
}
