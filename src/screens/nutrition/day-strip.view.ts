import { createDayFormat, formatShortDate } from '../../lib/dates'
import { html, type Markup } from '../../lib/markup'

interface DayOfStrip {
  date: string
  /** The attributes of the day's button. */
  hook: Markup
  status: string
}

const formatWeekday = createDayFormat({ weekday: 'short' })

/**
 * Renders a button for each day of a week. A strip that the user has scrolled keeps its position until another day is
 * selected.
 */
export function renderDayStrip(
  label: string,
  chosenDate: string,
  days: readonly DayOfStrip[],
  className = 'week-strip',
): Markup {
  return html`<div class="${className}" role="group" aria-label="${label}" data-day-strip data-keep="${label} ${days[0]?.date} ${chosenDate}">${days.map(
    ({ date, hook, status }) =>
      html`<button type="button" aria-pressed="${String(date === chosenDate)}" ${hook}>${formatWeekday(date)} <strong>${formatShortDate(date)}</strong> ${status}</button>`,
  )}</div>`
}
