/*
 * Renders label and value pairs as a definition list, keeping their order and any repeated labels.
 */
import { html, type Markup } from '../../lib/markup'

export type Fact = readonly [label: string, value: string | number | null | undefined]

export function renderFacts(facts: readonly Fact[]): Markup {
  return html`<dl class="rows watch-facts">${facts.map(
    ([label, value]) => html`<div class="row"><dt>${label}</dt> <dd>${value}</dd></div>`,
  )}</dl>`
}
