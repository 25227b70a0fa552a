import { createDayFormat } from '../../lib/dates'
import { html, type Markup } from '../../lib/markup'

/** Renders a score from 0 to 100 inside a ring. A CSS class of the surrounding element sets its color. */
export function renderScoreRing(score: number | null | undefined): Markup {
  return html`<span class="ring" style="--value: ${score ?? 0}">${score ?? '-'}</span>`
}

const formatDayOfMonth = createDayFormat({ day: 'numeric' })
const formatMonth = createDayFormat({ month: 'short' })

/**
 * Renders day and month like a calendar sheet. Screen readers skip the badge, so write the whole date beside
 * it.
 */
export function renderDateBadge(date: string | null): Markup {
  return html`<span class="date-badge" aria-hidden="true">${formatDayOfMonth(date)} <small>${formatMonth(date)}</small></span>`
}
