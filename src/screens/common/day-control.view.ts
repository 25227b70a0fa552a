import { type CoachDiaryInboxSignal, getCoachDiaryInboxSignals } from '../../lib/coach-review/inbox'
import { addDays, formatDate, formatDayRelativeLabel, todayValue } from '../../lib/dates'
import { html, type Markup } from '../../lib/markup'
import { memoize } from '../../lib/memoize'
import { getCoachSelectableDayOptions } from '../../lib/training/day/coach-day-options'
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
  const owed = keepOwed(getCoachDiaryInboxSignals(state)).filter(
    signal => !athleteId || signal.athleteId === athleteId,
  )
  const owedDays = owed.map(({ trainingDate }) => trainingDate)
  const painDays = owed
    .filter(({ diary }) => diary.restriction !== null)
    .map(({ trainingDate }) => trainingDate)
  const days = getCoachSelectableDayOptions(state, athleteId, owedDays, painDays)
  const isListed = days.some(({ date }) => date === selectedDayDate)
  const options = isListed ? days : [{ date: selectedDayDate, label: 'выбранный день' }, ...days]
  const today = todayValue()
  const isToday = selectedDayDate === today
  const dayBefore = addDays(selectedDayDate, -1)
  const recentPainDays = painDays.filter(
    day => day !== selectedDayDate && day <= today && day >= addDays(today, -PAIN_DAYS),
  )
  // Each pain is told of once, beside the shortest way to its day.
  const ways = new Map([
    [dayBefore, '-1'],
    [today, 'today'],
  ])
  const countPains = (way?: string) => recentPainDays.filter(day => ways.get(day) === way).length
  const notice = `Это не сегодня · ${formatDayRelativeLabel(selectedDayDate)} · ${formatDate(selectedDayDate)}`
  return html`${athleteId === null && !isToday && html`<p class="note" data-other-day>${notice}</p>`}
  <section class="day-control" aria-label="Выбор дня спортсмена">
    <label class="date-button"><span class="for-readers">День</span>
      <input type="date" value="${selectedDayDate}" data-coach-day-date>
    </label>
    <div class="segmented">${STEPS.map(
      ([shift, label]) =>
        html`<button class="${shift === 'today' && isToday && 'is-active'}" type="button" data-coach-day-shift="${shift}">${label}${renderPain(countPains(shift))}</button>`,
    )}</div>
    <label class="picker"><span class="for-readers">Быстрый выбор</span> ${renderPain(countPains())} <select data-coach-day-plan-date>${options.map(
      ({ date, label }) =>
        html`<option value="${date}" ${date === selectedDayDate && 'selected'}>${formatDate(date)} · ${label}</option>`,
    )}</select></label>
  </section>`
}

/** Few of the thousands of a season, and asked for by each render. */
const keepOwed = memoize((signals: CoachDiaryInboxSignal[]) =>
  signals.filter(({ status }) => status === 'needs_response'),
)

function renderPain(count: number): Markup | null {
  return count > 0 ? html` <small>о боли: ${count}</small>` : null
}
