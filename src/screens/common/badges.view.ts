import { createDayFormat } from '../../lib/dates'
import { html, type Markup } from '../../lib/markup'

/** Renders a score from 0 to 100 inside a ring. A CSS class of the surrounding element sets its color. */
export function renderScoreRing(score: number | null | undefined): Markup {
  return html`<span class="ring" style="--value: ${score ?? 0}">${score ?? '-'}</span>`
}

/** Formats a date as "5 мар.". Without the day, the month would be "март". */
const formatDayAndMonth = createDayFormat({ day: 'numeric', month: 'short' })

/**
 * Renders day and month like a calendar sheet. Screen readers skip the badge, so write the whole date beside
 * it.
 */
export function renderDateBadge(date: string | null): Markup {
  const [day, month] = formatDayAndMonth(date).split(/\s/)
  return html`<span class="date-badge" aria-hidden="true">${day} <small>${month}</small></span>`
}
