import {
  COACH_DAILY_PRIORITY_FILTERS,
  type CoachDailyPriority,
  getCoachDailyPriorities,
  NOT_MARKED_AS_MISSED,
  PAIN_NEEDS_RESPONSE,
  splitReasons,
} from '../../lib/coach-review/daily-priorities'
import { buildCoachDayDataQuality } from '../../lib/coach-review/data-quality'
import { formatDate, todayValue } from '../../lib/dates'
import { html, type Markup } from '../../lib/markup'
import { formatReadinessStatus, getReadinessEntryForDate } from '../../lib/readiness/readiness-day'
import { isCoachRole } from '../../lib/selection'
import { getCoachDayCleanSummary, hasReportedPain } from '../../lib/training/day/coach-day-data'
import { formatAssignedDayCountLabel, formatCompletion } from '../../lib/training/day/execution-texts'
import { getPlansOfDay } from '../../lib/training/day/execution-totals'
import {
  DAY_DATA_KINDS,
  type DayDataKind,
  isDayLoaded,
  isTeamDayLoaded,
} from '../../lib/training/day-coverage'
import type { CoachDayDataQualityStatus } from '../../types/coach-review'
import type { ReadinessStatus } from '../../types/readiness'
import type { CoachDayStatus, CoachDaySummary } from '../../types/training-day'
import { renderScoreRing } from '../common/badges.view'
import { renderCoachDayControl } from '../common/day-control.view'
import { describeDayStatus, describeUnread, renderEmptyOrUnread } from '../common/not-loaded.view'
import type { AppState } from '../common/state'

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
        isTeamDayLoaded(state, selectedDayDate, 'plans', 'readiness')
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
  const firstUnreported = rows.find(({ missingReportCount }) => missingReportCount > 0)
  return html`<section class="stack team-day" aria-label="Приоритеты команды за выбранный день">
    <header class="for-readers">
      <p>Команда за день</p>
      <h3>${formatDate(selectedDayDate)}</h3>
      <strong>${counts.all}</strong>
    </header>
    <div class="card counts" role="group" aria-label="Фильтр приоритетов команды">${COACH_DAILY_PRIORITY_FILTERS.map(
      ({ id, label }) =>
        html`<button class="${id === 'needs_response' && counts[id] > 0 && 'is-risk'}" type="button" aria-pressed="${String(id === coachDailyPriorityFilter)}" aria-controls="${LIST_ID}" data-coach-priority-filter="${id}" data-keep="team ${id}">${label} <strong>${counts[id]}</strong></button>`,
    )}</div>
    <p class="muted" role="status" aria-live="polite" aria-atomic="true">Показано: ${rows.length} из ${counts.all}. Сначала отчёты, ожидающие ответа. Счётчики — число спортсменов.</p>
    <div class="stack priority-list" id="${LIST_ID}">${
      rows.length > 0
        ? rows.map(priority => renderPriority(state, priority, priority === firstUnreported))
        : renderEmptyOrUnread(
            state,
            isTeamDayLoaded(state, selectedDayDate, 'plans', 'execution'),
            'По этому фильтру никого нет',
            'Выберите другой фильтр или дату.',
          )
    }</div>
  </section>`
}

function renderPriority(state: AppState, priority: CoachDailyPriority, isFirstUnreported: boolean): Markup {
  const { athleteId, athleteName, date, reasons, responseSignalId } = priority
  const dayData = getCoachDayCleanSummary(state, athleteId, date)
  const { readinessEntry, summary } = dayData
  const isRead = (...parts: DayDataKind[]) => isDayLoaded(state, athleteId, date, ...parts)
  const isPlanKnown = dayData.plans.length > 0 || isRead('plans')
  const isCompletionKnown = hasWork(summary) || (isPlanKnown && isRead('execution', 'devices'))
  // On a future day nothing is missing yet.
  const isJudged = date <= todayValue() && isRead(...DAY_DATA_KINDS)
  const { actions, status } = buildCoachDayDataQuality(dayData)
  const colors = getPriorityColors(priority, {
    dataStatus: isJudged ? status : null,
    dayStatus: summary.status,
    readinessStatus: readinessEntry?.status ?? null,
    hasReportedPain: hasReportedPain(dayData),
  })
  const advice = reasons.length === 0 && isJudged && actions.find(action => action !== COACH_COMMENT_ACTION)
  const action = responseSignalId ? 'Открыть отчёт' : 'Открыть день'
  return html`<article class="card priority-row ${colors.card}" data-coach-priority-athlete="${athleteId}">
    ${
      (readinessEntry || isRead('readiness')) &&
      html`<p class="priority-score ${colors.score}">Гот. ${renderScoreRing(readinessEntry?.score)}</p>`
    }
    <div class="stack priority-facts">
      <h3>${athleteName}</h3>
      <p class="priority-figures">
        <span>${describeDayStatus(state, dayData)}</span>
        ${isPlanKnown && renderPlanCount(summary, isCompletionKnown)}
        ${isCompletionKnown && html`<span>Вып. <strong>${formatCompletion(summary.completion)}</strong></span>`}
      </p>
      ${readinessEntry && renderReadinessStatus(readinessEntry.status, colors.score)}
      ${renderReasons(priority, isFirstUnreported)}
      ${advice && html`<p>${advice}</p>`}
      <button
        class="${responseSignalId ? 'primary-action' : 'card-link'}"
        type="button"
        aria-label="${action}: ${athleteName}, ${formatDate(date)}"
        data-keep="priority ${athleteId}"
        data-coach-priority-open="${athleteId}"
        data-coach-priority-date="${date}"
        ${responseSignalId && html`data-coach-priority-signal="${responseSignalId}"`}
      ><span class="${!responseSignalId && 'for-readers'}">${action}</span></button>
    </div>
  </article>`
}

function hasWork({ status }: CoachDaySummary): boolean {
  return status === 'completed' || status === 'partial'
}

interface DayColorFacts {
  /** Also if a coach has answered the report. */
  hasReportedPain: boolean
  /** Null as long as the day can't be judged. */
  dataStatus: CoachDayDataQualityStatus | null
  dayStatus: CoachDayStatus
  readinessStatus: ReadinessStatus | null
}

/**
 * Returns the state classes of an athlete's card and of the readiness score in it. An unanswered report colors the card.
 * Beside it or a reported pain, the score is gray. The card is only green if nothing on it is a reason to worry.
 */
export function getPriorityColors(
  { needsResponseCount, reasons }: Pick<CoachDailyPriority, 'needsResponseCount' | 'reasons'>,
  { dataStatus, dayStatus, hasReportedPain, readinessStatus }: DayColorFacts,
): { card: string; score: string } {
  if (needsResponseCount > 0) return { card: 'is-risk', score: '' }
  const isAllWell =
    dataStatus === 'complete' &&
    dayStatus === 'completed' &&
    readinessStatus === 'green' &&
    reasons.length === 0 &&
    !hasReportedPain
  return {
    card: isAllWell ? 'is-complete' : dataStatus === 'insufficient' ? 'is-insufficient' : '',
    score: readinessStatus && !hasReportedPain ? `readiness-${readinessStatus}` : '',
  }
}

/** Beside a gray score, a green status says nothing that the coach needs to see. */
function renderReadinessStatus(status: string, scoreClass: string): Markup {
  const isHidden = !scoreClass && status === 'green'
  return html`<p class="priority-lead ${isHidden ? 'for-readers' : scoreClass}">${formatReadinessStatus(status)}</p>`
}

/** Unanswered reports lead. The explanation of a missing report is visible on the first card only. */
function renderReasons(priority: CoachDailyPriority, isFirstUnreported: boolean): Markup {
  const { others, unanswered } = splitReasons(priority)
  const [count, explanation] = unanswered
  const isCountSaid = priority.needsResponseCount === 1 && explanation === PAIN_NEEDS_RESPONSE
  return html`
    ${count && html`<p class="priority-lead is-risk"><span class="${isCountSaid && 'for-readers'}">${count}</span> ${explanation}</p>`}
    ${
      others.length > 0 &&
      html`<p>${others.map(reason =>
        reason.endsWith(NOT_MARKED_AS_MISSED)
          ? html`${reason.slice(0, -NOT_MARKED_AS_MISSED.length)}<span class="${!isFirstUnreported && 'for-readers'}">${NOT_MARKED_AS_MISSED}</span> `
          : html`${reason} `,
      )}</p>`
    }`
}

/** One planned day is clear from the completion beside it. */
function renderPlanCount({ planCount }: CoachDaySummary, isCompletionKnown: boolean): Markup {
  return planCount === 0
    ? html`<span>План нет плана</span>`
    : html`<span class="${planCount === 1 && isCompletionKnown && 'for-readers'}">План <strong>${planCount}</strong> ${formatAssignedDayCountLabel(planCount)}</span>`
}
