import { html, type Markup } from '../../lib/markup'

/** Renders the card of a screen that has nothing to show. */
export function renderEmpty(title: string, text: string): Markup {
  return html`<article class="empty-state"><strong>${title}</strong>${text && html`<p>${text}</p>`}</article>`
}
