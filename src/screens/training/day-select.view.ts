import { formatDate } from '../../lib/dates'
import { html, type Markup } from '../../lib/markup'
import type { PlanDateOption } from '../../lib/training/plans/plan-date-options'

/** The options of a choice of days; the selected day stands first when it has no plan. */
export function renderDayOptions(options: readonly PlanDateOption[], selectedDate: string): Markup {
  const isListed = options.some(option => option.date === selectedDate)
  return html`${
    !isListed &&
    html`<option value="${selectedDate}" selected>${formatDate(selectedDate)} · выбранный день</option>`
  }${options.map(
    ({ date, label }) =>
      html`<option value="${date}" ${date === selectedDate && 'selected'}>${formatDate(date)} · ${label}</option>`,
  )}`
}
