import { formatOnce, formatShortDate } from '../../lib/dates'
import { html, type Markup } from '../../lib/markup'
import { centreInStrip } from '../common/centre'

export interface DayOfStrip {
  date: string
  /** The hook that its button bears. */
  hook: Markup
  status: string
}

const formatWeekday = formatOnce(new Intl.DateTimeFormat('ru', { weekday: 'short', timeZone: 'UTC' }))

/** Seven days to choose from. Scrolled by hand, the strip stays there until another day is chosen. */
export function renderDayStrip(label: string, chosenDate: string, days: readonly DayOfStrip[]): Markup {
  return html`<div class="week-strip" role="group" aria-label="${label}" data-day-strip data-keep="${label} ${days[0]?.date} ${chosenDate}">${days.map(
    ({ date, hook, status }) =>
      html`<button type="button" aria-pressed="${String(date === chosenDate)}" ${hook}>${formatWeekday(date)} <strong>${formatShortDate(date)}</strong> ${status}</button>`,
  )}</div>`
}

/** Call it on a fresh page, before what was scrolled by hand is put back. */
export function showChosenDay(root: ParentNode): void {
  const strip = root.querySelector('[data-day-strip]')
  const day = strip?.querySelector('[aria-pressed="true"]')
  if (strip && day) centreInStrip(strip, day)
}
