import { html, type Markup } from '../../lib/markup'

/** The card that every screen shows when it has nothing else to show. */
export function renderEmpty(title: string, text: string): Markup {
  return html`<article class="empty-state"><strong>${title}</strong>${text && html`<p>${text}</p>`}</article>`
}
