import { createDayFormat, formatShortDate } from '../../lib/dates'
import { html, type Markup } from '../../lib/markup'

interface DayOfStrip {
  date: string
  /** The attributes of the day's button. */
  attributes: Markup
  status: Markup | string
}

const formatWeekday = createDayFormat({ weekday: 'short' })

/**
 * Renders a row with a button for each day of a week. If the user has scrolled the row, it keeps its position
 * until another day is selected.
 */
export function renderDayStrip(
  label: string,
  selectedDate: string,
  days: readonly DayOfStrip[],
  className = 'week-strip',
): Markup {
  return html`<div class="${className}" role="group" aria-label="${label}" data-day-strip data-keep="${label} ${days[0]?.date} ${selectedDate}">${days.map(
    ({ date, attributes, status }) =>
      html`<button type="button" aria-pressed="${String(date === selectedDate)}" ${attributes}>${formatWeekday(date)} <strong>${formatShortDate(date)}</strong> ${status}</button>`,
  )}</div>`
}
