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

/** Unanswered reports of pain are counted beside the controls if they are at most this many days old. */
const PAIN_DAYS = 7

/**
 * Renders the controls with which a coach selects a day. The list contains the days with data of the athlete,
 * or of the whole team if `athleteId` is null.
 */
export function renderCoachDayControl(
  state: Pick<AppState, 'data' | 'queue' | 'selectedDayDate' | 'session'>,
  athleteId: string | null,
): Markup {
  const { selectedDayDate } = state
  const unansweredSignals = listUnansweredSignals(getCoachDiaryInboxSignals(state)).filter(
    signal => !athleteId || signal.athleteId === athleteId,
  )
  const unansweredDays = unansweredSignals.map(({ trainingDate }) => trainingDate)
  const painDays = unansweredSignals
    .filter(({ diary }) => diary.restriction !== null)
    .map(({ trainingDate }) => trainingDate)
  const days = getCoachSelectableDayOptions(state, athleteId, unansweredDays, painDays)
  const isListed = days.some(({ date }) => date === selectedDayDate)
  const options = isListed ? days : [{ date: selectedDayDate, label: 'выбранный день' }, ...days]
  const today = todayValue()
  const isToday = selectedDayDate === today
  const dayBefore = addDays(selectedDayDate, -1)
  const recentPainDays = painDays.filter(
    day => day !== selectedDayDate && day <= today && day >= addDays(today, -PAIN_DAYS),
  )
  // Counts each report of pain only one time: on the button that selects its day, or on the list of days if
  // there is no such button.
  const buttonByDay = new Map([
    [dayBefore, '-1'],
    [today, 'today'],
  ])
  const countPainDays = (button?: string) =>
    recentPainDays.filter(day => buttonByDay.get(day) === button).length
  // The title of the screen shows the date too.
  const notice = html`<p class="finding is-watch" data-other-day>Это не сегодня · ${formatDayRelativeLabel(selectedDayDate)}<span class="visually-hidden"> · ${formatDate(selectedDayDate)}</span></p>`
  return html`${athleteId === null && !isToday && notice}
  <section class="day-control" aria-label="Выбор дня спортсмена">
    <label class="date-button"><span class="visually-hidden">День</span>
      <input type="date" value="${selectedDayDate}" data-coach-day-date>
    </label>
    <div class="segmented">${STEPS.map(
      ([shift, label]) =>
        html`<button class="${shift === 'today' && isToday && 'is-active'}" type="button" data-coach-day-shift="${shift}">${label}${renderPainCount(countPainDays(shift))}</button>`,
    )}</div>
    <label class="picker"><span class="visually-hidden">Быстрый выбор</span> ${renderPainCount(countPainDays())} <select data-coach-day-plan-date>${options.map(
      ({ date, label }) =>
        html`<option value="${date}" ${date === selectedDayDate && 'selected'}>${formatDate(date)} · ${label}</option>`,
    )}</select></label>
  </section>`
}

/** Cached between renders, because a season has thousands of signals. */
const listUnansweredSignals = memoize((signals: CoachDiaryInboxSignal[]) =>
  signals.filter(({ status }) => status === 'needs_response'),
)

function renderPainCount(count: number): Markup | null {
  return count > 0 ? html` <small>о боли: ${count}</small>` : null
}
