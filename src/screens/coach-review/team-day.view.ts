import {
  COACH_DAILY_PRIORITY_FILTERS,
  type CoachDailyPriority,
  getCoachDailyPriorities,
} from '../../lib/coach-review/daily-priorities'
import { buildCoachDayDataQuality } from '../../lib/coach-review/data-quality'
import { formatDate, todayValue } from '../../lib/dates'
import { html, type Markup } from '../../lib/markup'
import { formatReadinessStatus, getReadinessEntryForDate } from '../../lib/readiness/readiness-day'
import { isCoachRole } from '../../lib/selection'
import { getCoachDayCleanSummary } from '../../lib/training/day/coach-day-data'
import { getPlansOfDay } from '../../lib/training/day/day-facts'
import { formatAssignedDayCountLabel, formatCompletion } from '../../lib/training/day/execution-texts'
import {
  DAY_PARTS,
  type DayPart,
  isDayRead,
  isOutcomeKnown,
  isTeamDayRead,
} from '../../lib/training/day-coverage'
import type { ReadinessEntry } from '../../types/readiness'
import type { CoachDaySummary } from '../../types/training-day'
import { renderCoachDayControl } from '../common/day-control.view'
import type { AppState } from '../common/state'
import { describeDayStatus, describeUnread, renderEmptyOrUnread } from '../common/unread.view'

const LIST_ID = 'coach-team-priority-list'
/** The coach's own task is no reason to open an athlete's day. */
const COACH_COMMENT_ACTION = 'Добавьте короткий комментарий тренера по дню.'

/** The coach's first look: who needs an answer, who has not reported, who has changed something. */
export function renderCoachTeamDashboardScreen(state: AppState, selectedDayDate: string): Markup {
  const { athletes } = state.data
  const readyCount = athletes.filter(({ athleteId }) =>
    getReadinessEntryForDate(state, athleteId, selectedDayDate),
  ).length
  const plannedCount = athletes.filter(
    ({ athleteId }) => getPlansOfDay(state, athleteId, selectedDayDate).length > 0,
  ).length
  return html`
    <header class="screen-head">
      <h2>Команда</h2>
      <p>${formatDate(selectedDayDate)} · ${
        isTeamDayRead(state, selectedDayDate, 'plans', 'readiness')
          ? `готовность ${readyCount}/${athletes.length} · планы ${plannedCount}/${athletes.length}`
          : describeUnread(state)
      }</p>
    </header>
    ${renderCoachDayControl(state, null)}
    ${renderCoachTeamDayPanel(state, selectedDayDate)}`
}

export function renderCoachTeamDayPanel(state: AppState, selectedDayDate: string): Markup | null {
  const { coachDailyPriorityFilter, data, session } = state
  if (!isCoachRole(session.user?.role) || data.athletes.length === 0) return null
  const { counts, rows } = getCoachDailyPriorities(state, selectedDayDate)
  return html`<section class="stack team-day" aria-label="Приоритеты команды за выбранный день">
    <header class="card-head section-head">
      <div>
        <p class="kicker">Команда за день</p>
        <h3>${formatDate(selectedDayDate)}</h3>
      </div>
      <strong class="card-figure">${counts.all}</strong>
    </header>
    <div class="choices" role="group" aria-label="Фильтр приоритетов команды">${COACH_DAILY_PRIORITY_FILTERS.map(
      ({ id, label }) =>
        html`<button type="button" aria-pressed="${String(id === coachDailyPriorityFilter)}" aria-controls="${LIST_ID}" data-coach-priority-filter="${id}" data-keep="team ${id}">${label} ${counts[id]}</button>`,
    )}</div>
    <p class="muted" role="status" aria-live="polite" aria-atomic="true">Показано: ${rows.length} из ${counts.all}. Сначала отчёты, ожидающие ответа. Счётчики — число спортсменов.</p>
    <div class="stack priority-list" id="${LIST_ID}">${
      rows.length > 0
        ? rows.map(priority => renderPriority(state, priority))
        : renderEmptyOrUnread(
            state,
            isTeamDayRead(state, selectedDayDate, 'plans', 'execution'),
            'По этому фильтру никого нет',
            'Выберите другой фильтр или дату.',
          )
    }</div>
  </section>`
}

function renderPriority(state: AppState, priority: CoachDailyPriority): Markup {
  const { athleteId, athleteName, date, reasons, responseSignalId } = priority
  const dayData = getCoachDayCleanSummary(state, athleteId, date)
  const { readinessEntry, summary } = dayData
  const isRead = (...parts: DayPart[]) => isDayRead(state, athleteId, date, ...parts)
  const isPlanKnown = dayData.plans.length > 0 || isRead('plans')
  // Of a morning that has not come nobody owes anything.
  const isJudged = date <= todayValue() && isRead(...DAY_PARTS)
  const { actions, status } = buildCoachDayDataQuality(dayData)
  const advice = reasons.join(' ') || (isJudged && actions.find(action => action !== COACH_COMMENT_ACTION))
  const action = responseSignalId ? 'Открыть отчёт' : 'Открыть день'
  return html`<article class="card priority-row ${isJudged && getOutline(status, readinessEntry)}" data-coach-priority-athlete="${athleteId}">
    ${(readinessEntry || isRead('readiness')) && renderReadiness(readinessEntry)}
    <div class="priority-facts">
      <header class="card-head">
        <h3>${athleteName}</h3>
        <span class="chip ${isOutcomeKnown(state, dayData) && `is-${summary.status}`}">${describeDayStatus(state, dayData)}</span>
      </header>
      <p class="figure-line">
        ${isPlanKnown && renderPlanCount(summary)}
        ${(hasWork(summary) || (isPlanKnown && isRead('execution', 'devices'))) && html`<span>Вып. <strong>${formatCompletion(summary.completion)}</strong></span>`}
        ${readinessEntry && html`<span>${formatReadinessStatus(readinessEntry.status)}</span>`}
      </p>
    </div>
    <div class="priority-reason">
      ${advice && html`<p>${advice}</p>`}
      <button
        class="${responseSignalId ? 'primary-action' : 'text-action'}"
        type="button"
        aria-label="${action}: ${athleteName}, ${formatDate(date)}"
        data-keep="priority ${athleteId}"
        data-coach-priority-open="${athleteId}"
        data-coach-priority-date="${date}"
        ${responseSignalId && html`data-coach-priority-signal="${responseSignalId}"`}
      >${action}</button>
    </div>
  </article>`
}

function hasWork({ status }: CoachDaySummary): boolean {
  return status === 'completed' || status === 'partial'
}

/** Much data about a bad morning is no good news. */
function getOutline(status: string, readinessEntry: ReadinessEntry | null): string {
  const isCalm = status === 'complete' && readinessEntry?.status !== 'red'
  return isCalm || status === 'insufficient' ? `is-${status}` : ''
}

/** The largest thing on the card: while the list runs by, its colour tells who is in trouble. */
function renderReadiness(entry: ReadinessEntry | null): Markup {
  return html`<p class="priority-score ${entry && `readiness-${entry.status}`}">Гот. <strong>${entry?.score ?? '-'}</strong></p>`
}

function renderPlanCount({ planCount }: CoachDaySummary): Markup {
  return planCount === 0
    ? html`<span>План нет плана</span>`
    : html`<span>План <strong>${planCount}</strong> ${formatAssignedDayCountLabel(planCount)}</span>`
}
