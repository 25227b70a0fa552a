import { getCoachDiaryInboxSignals } from '../../lib/coach-review/inbox'
import { formatDate, formatDayRelativeLabel, todayValue } from '../../lib/dates'
import { html, type Markup } from '../../lib/markup'
import { getCoachSelectableDayOptions } from '../../lib/training/coach-day-options'
import type { AppState } from './state'

const STEPS: [shift: string, label: string][] = [
  ['-1', 'Вчера'],
  ['today', 'Сегодня'],
  ['1', 'Завтра'],
]

/** The day that a coach's screens are about; without an athlete it offers the days of the whole team. */
export function renderCoachDayControl(
  state: Pick<AppState, 'data' | 'queue' | 'selectedDayDate' | 'session'>,
  athleteId: string | null,
): Markup {
  const { selectedDayDate } = state
  const owedDays = getCoachDiaryInboxSignals(state)
    .filter(signal => signal.status === 'needs_response' && (!athleteId || signal.athleteId === athleteId))
    .map(({ trainingDate }) => trainingDate)
  const days = getCoachSelectableDayOptions(state, athleteId, owedDays)
  const isListed = days.some(({ date }) => date === selectedDayDate)
  const options = isListed ? days : [{ date: selectedDayDate, label: 'выбранный день' }, ...days]
  const isToday = selectedDayDate === todayValue()
  const notice = `Это не сегодня · ${formatDayRelativeLabel(selectedDayDate)} · ${formatDate(selectedDayDate)}`
  return html`${athleteId === null && !isToday && html`<p class="note" data-other-day>${notice}</p>`}
  <section class="day-control" aria-label="Выбор дня спортсмена">
    <label>День <input type="date" value="${selectedDayDate}" data-coach-day-date></label>
    <div class="segmented">${STEPS.map(
      ([shift, label]) =>
        html`<button class="${shift === 'today' && isToday && 'is-active'}" type="button" data-coach-day-shift="${shift}">${label}</button>`,
    )}</div>
    <label class="picker">Быстрый выбор <select data-coach-day-plan-date>${options.map(
      ({ date, label }) =>
        html`<option value="${date}" ${date === selectedDayDate && 'selected'}>${formatDate(date)} · ${label}</option>`,
    )}</select></label>
  </section>`
}
