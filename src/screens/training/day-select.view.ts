import { formatDate } from '../../lib/dates'
import { html, type Markup } from '../../lib/markup'
import type { PlanDateOption } from '../../lib/training/plans/plan-date-options'

/** Renders the options of a select of days. If the selected day has no plan, adds it as the first option. */
function renderDayOptions(options: readonly PlanDateOption[], selectedDate: string): Markup {
  const isListed = options.some(option => option.date === selectedDate)
  return html`${
    !isListed &&
    html`<option value="${selectedDate}" selected>${formatDayOption({ date: selectedDate, label: NO_PLAN })}</option>`
  }${options.map(
    option =>
      html`<option value="${option.date}" ${option.date === selectedDate && 'selected'}>${formatDayOption(option)}</option>`,
  )}`
}

/**
 * Renders the selected day as a title with a chevron. An invisible select covers the title and opens the list
 * of days. `attribute` is the data attribute of the select.
 */
export function renderDayPicker(
  label: string,
  attribute: 'data-execution-date-filter' | 'data-plan-date-filter',
  options: readonly PlanDateOption[],
  selectedDate: string,
): Markup {
  const selected = options.find(({ date }) => date === selectedDate) ?? { date: selectedDate, label: NO_PLAN }
  return html`<label class="picker is-title">
    <span class="visually-hidden">${label}</span>
    <span aria-hidden="true">${formatDayOption(selected)}</span>
    <select ${attribute}>${renderDayOptions(options, selectedDate)}</select>
  </label>`
}

const NO_PLAN = 'выбранный день'

function formatDayOption({ date, label }: PlanDateOption): string {
  return `${formatDate(date)} · ${label}`
}
