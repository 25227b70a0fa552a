/*
 * Renders texts as a bulleted list, which is empty without items.
 */
import { html, type Markup } from '../../lib/markup'

export function renderBullets(items: readonly string[]): Markup {
  return html`<ul class="bullets">${items.map(item => html`<li>${item}</li>`)}</ul>`
}
