import { html, type Markup } from '../../lib/markup'
import type { ReadinessFactorRow } from '../../types/readiness'

/** Renders one saved answer. The color shows how serious it is. */
export function renderReadinessFactorRow({ label, value, detail, severity }: ReadinessFactorRow): Markup {
  return html`<article class="readiness-factor-row is-${severity}">
    <span>${label}</span> <strong>${value}</strong> <small class="${severity === 'neutral' && 'visually-hidden'}">${detail}</small>
  </article>`
}
