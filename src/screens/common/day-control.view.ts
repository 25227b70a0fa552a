import { getCoachDiaryInboxSignals } from '../../lib/coach-review/inbox'
import { addDays, formatDate, formatDayRelativeLabel, todayValue } from '../../lib/dates'
import { html, type Markup } from '../../lib/markup'
import { getCoachSelectableDayOptions } from '../../lib/training/coach-day-options'
import type { AppState } from './state'

const STEPS: [shift: string, label: string][] = [
  ['-1', 'Вчера'],
  ['today', 'Сегодня'],
  ['1', 'Завтра'],
]

/** After that a pain that nobody has answered is no news. */
const PAIN_DAYS = 7

/** The day that a coach's screens are about; without an athlete it offers the days of the whole team. */
export function renderCoachDayControl(
  state: Pick<AppState, 'data' | 'queue' | 'selectedDayDate' | 'session'>,
  athleteId: string | null,
): Markup {
  const { selectedDayDate } = state
  const owed = getCoachDiaryInboxSignals(state).filter(
    signal => signal.status === 'needs_response' && (!athleteId || signal.athleteId === athleteId),
  )
  const owedDays = owed.map(({ trainingDate }) => trainingDate)
  const days = getCoachSelectableDayOptions(state, athleteId, owedDays)
  const isListed = days.some(({ date }) => date === selectedDayDate)
  const options = isListed ? days : [{ date: selectedDayDate, label: 'выбранный день' }, ...days]
  const today = todayValue()
  const isToday = selectedDayDate === today
  const dayBefore = addDays(selectedDayDate, -1)
  const painDays = owed
    .filter(({ diary }) => diary.restriction !== null)
    .map(({ trainingDate }) => trainingDate)
    .filter(day => day < today && day >= addDays(today, -PAIN_DAYS))
  const painBefore = painDays.filter(day => day === dayBefore).length
  const painElsewhere = painDays.filter(day => day !== dayBefore && day !== selectedDayDate).length
  const notice = `Это не сегодня · ${formatDayRelativeLabel(selectedDayDate)} · ${formatDate(selectedDayDate)}`
  return html`${athleteId === null && !isToday && html`<p class="note" data-other-day>${notice}</p>`}
  <section class="day-control" aria-label="Выбор дня спортсмена">
    <label>День <input type="date" value="${selectedDayDate}" data-coach-day-date></label>
    <div class="segmented">${STEPS.map(
      ([shift, label]) =>
        html`<button class="${shift === 'today' && isToday && 'is-active'}" type="button" data-coach-day-shift="${shift}">${label}${shift === '-1' && painBefore > 0 && renderPain(painBefore)}</button>`,
    )}</div>
    <label class="picker">Быстрый выбор ${painElsewhere > 0 && renderPain(painElsewhere)} <select data-coach-day-plan-date>${options.map(
      ({ date, label }) =>
        html`<option value="${date}" ${date === selectedDayDate && 'selected'}>${formatDate(date)} · ${label}</option>`,
    )}</select></label>
  </section>`
}

function renderPain(count: number): Markup {
  return html` <small>о боли: ${count}</small>`
}
