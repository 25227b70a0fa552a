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
import { describeDayStatus, describeNotLoaded, renderEmptyOrNotLoaded } from '../common/not-loaded.view'
import type { AppState } from '../common/state'

const LIST_ID = 'coach-team-priority-list'

/**
 * Renders the start screen of a coach. It shows which athletes need a response, have not reported or have
 * changed something in their training.
 */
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
          : describeNotLoaded(state)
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
    <header class="visually-hidden">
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
        : renderEmptyOrNotLoaded(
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
  const isLoaded = (...parts: DayDataKind[]) => isDayLoaded(state, athleteId, date, ...parts)
  const isPlanLoaded = dayData.plans.length > 0 || isLoaded('plans')
  const isCompletionLoaded = hasCompletedWork(summary) || (isPlanLoaded && isLoaded('execution', 'devices'))
  // Reports no missing data for a future day, or before everything is loaded.
  const canJudgeData = date <= todayValue() && isLoaded(...DAY_DATA_KINDS)
  const { signals, status } = buildCoachDayDataQuality(dayData)
  const colors = getPriorityColors(priority, {
    dataStatus: canJudgeData ? status : null,
    dayStatus: summary.status,
    readinessStatus: readinessEntry?.status ?? null,
    hasReportedPain: hasReportedPain(dayData),
  })
  // Leaves out a missing comment, because it is a task for the coach and not a fact about the athlete.
  const firstGap = signals.find(({ key, present }) => !present && key !== 'coachComment')
  const advice = reasons.length === 0 && canJudgeData && firstGap?.action
  const action = responseSignalId ? 'Открыть отчёт' : 'Открыть день'
  return html`<article class="card priority-row ${colors.card}" data-coach-priority-athlete="${athleteId}">
    ${
      (readinessEntry || isLoaded('readiness')) &&
      html`<p class="priority-score ${colors.score}">Гот. ${renderScoreRing(readinessEntry?.score)}</p>`
    }
    <div class="stack priority-facts">
      <h3>${athleteName}</h3>
      <p class="priority-figures">
        <span>${describeDayStatus(state, dayData)}</span>
        ${isPlanLoaded && renderPlanCount(summary, isCompletionLoaded)}
        ${isCompletionLoaded && html`<span>Вып. <strong>${formatCompletion(summary.completion)}</strong></span>`}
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
      ><span class="${!responseSignalId && 'visually-hidden'}">${action}</span></button>
    </div>
  </article>`
}

function hasCompletedWork({ status }: CoachDaySummary): boolean {
  return status === 'completed' || status === 'partial'
}

interface DayColorFacts {
  /** True if the athlete has reported pain, even if a coach has already responded. */
  hasReportedPain: boolean
  /** Null if the day is in the future or not completely loaded. */
  dataStatus: CoachDayDataQualityStatus | null
  dayStatus: CoachDayStatus
  readinessStatus: ReadinessStatus | null
}

/**
 * Returns the color classes of an athlete's card and of the readiness score in it. An unanswered report
 * colors the card red. The score is gray if there is an unanswered report or reported pain.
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

/**
 * Renders the readiness status in its own color. A green status is only for screen readers if reported pain or
 * an unanswered report has made the score gray.
 */
function renderReadinessStatus(status: string, scoreClass: string): Markup {
  const isHidden = !scoreClass && status === 'green'
  return html`<p class="priority-lead ${isHidden ? 'visually-hidden' : `readiness-${status}`}">${formatReadinessStatus(status)}</p>`
}

/**
 * Renders the reasons why the athlete is in the list, unanswered reports first. The explanation of a missing
 * report is visible only in the first card that has one. In the other cards, it is only for screen readers.
 */
function renderReasons(
  { needsResponseCount, reasonParts }: CoachDailyPriority,
  isFirstUnreported: boolean,
): Markup {
  const { others, unanswered } = reasonParts
  const isCountRedundant = needsResponseCount === 1 && unanswered?.isAboutPain
  return html`
    ${unanswered && html`<p class="priority-lead is-risk"><span class="${isCountRedundant && 'visually-hidden'}">${unanswered.count}</span> ${unanswered.problem}</p>`}
    ${
      others.length > 0 &&
      html`<p>${others.map(
        ({ note, text }) =>
          html`${text} ${note && html`<span class="${!isFirstUnreported && 'visually-hidden'}">${note}</span> `}`,
      )}</p>`
    }`
}

/**
 * Renders the number of planned days. The number 1 is only for screen readers if the completion is shown
 * beside it.
 */
function renderPlanCount({ planCount }: CoachDaySummary, isCompletionLoaded: boolean): Markup {
  return planCount === 0
    ? html`<span>План нет плана</span>`
    : html`<span class="${planCount === 1 && isCompletionLoaded && 'visually-hidden'}">План <strong>${planCount}</strong> ${formatAssignedDayCountLabel(planCount)}</span>`
}
