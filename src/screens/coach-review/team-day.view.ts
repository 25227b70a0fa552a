import {
  COACH_DAILY_PRIORITY_FILTERS,
  type CoachDailyPriority,
  getCoachDailyPriorities,
} from '../../lib/coach-review/daily-priorities'
import { buildCoachDayDataQuality } from '../../lib/coach-review/data-quality'
import { listReportedPains } from '../../lib/coach-review/reported-pain'
import { formatDate, todayValue } from '../../lib/dates'
import { html, type Markup } from '../../lib/markup'
import { formatReadinessStatus, getReadinessEntryForDate } from '../../lib/readiness/readiness-day'
import { isCoachRole } from '../../lib/selection'
import { getCoachDayCleanSummary, hasReportedPain } from '../../lib/training/day/coach-day-data'
import { getStatusOfCounts } from '../../lib/training/day/execution-status'
import { formatAssignedDayCountLabel, formatCompletion } from '../../lib/training/day/execution-texts'
import { getPlansOfDay } from '../../lib/training/day/execution-totals'
import {
  DAY_DATA_KINDS,
  type DayDataKind,
  isDayLoaded,
  isTeamDayLoaded,
} from '../../lib/training/day-coverage'
import type { CoachDayDataQuality, CoachDayDataQualityStatus } from '../../types/coach-review'
import type { ReadinessStatus } from '../../types/readiness'
import type { CoachDayData, CoachDayStatus, CoachDaySummary } from '../../types/training-day'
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
  // A future day has no readiness yet.
  const isFuture = selectedDayDate > todayValue()
  return html`
    <header class="screen-head">
      <h2>Команда</h2>
      <p>${formatDate(selectedDayDate)} · ${
        isTeamDayLoaded(state, selectedDayDate, 'plans', 'readiness')
          ? html`<span class="${isFuture && 'visually-hidden'}">готовность ${readyCount}/${athletes.length} · </span>планы ${plannedCount}/${athletes.length}`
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
    <p class="muted is-last" role="status" aria-live="polite" aria-atomic="true">Показано: ${rows.length} из ${counts.all}. Сначала отчёты, ожидающие ответа. Счётчики — число спортсменов.</p>
    <div class="stack priority-list" id="${LIST_ID}">${
      rows.length > 0
        ? renderPriorities(rows.map(priority => getAthleteDay(state, priority)))
        : renderEmptyOrNotLoaded(
            state,
            isTeamDayLoaded(state, selectedDayDate, 'plans', 'execution'),
            'По этому фильтру никого нет',
            'Выберите другой фильтр или дату.',
          )
    }</div>
  </section>`
}

/** What the team list shows about one athlete. */
interface AthleteDay {
  priority: CoachDailyPriority
  day: CoachDayData
  /** The status of the day, or that it isn't loaded yet. */
  status: string
  isPlanLoaded: boolean
  isCompletionLoaded: boolean
  isReadinessLoaded: boolean
  /** True if the day is over. Until then, missing work and reports can still follow. */
  isOver: boolean
  /** Null for a future day and until everything is loaded, because missing data can still follow. */
  dataQuality: CoachDayDataQuality | null
}

function getAthleteDay(state: AppState, priority: CoachDailyPriority): AthleteDay {
  const { athleteId, date } = priority
  const day = getCoachDayCleanSummary(state, athleteId, date)
  const isLoaded = (...parts: DayDataKind[]) => isDayLoaded(state, athleteId, date, ...parts)
  const isPlanLoaded = day.plans.length > 0 || isLoaded('plans')
  const isWorkDone = day.summary.status === 'completed' || day.summary.status === 'partial'
  const today = todayValue()
  return {
    priority,
    day,
    status: describeDayStatus(state, day),
    isPlanLoaded,
    isCompletionLoaded: isWorkDone || (isPlanLoaded && isLoaded('execution', 'devices')),
    isReadinessLoaded: day.readinessEntry !== null || isLoaded('readiness'),
    isOver: date < today,
    dataQuality: date <= today && isLoaded(...DAY_DATA_KINDS) ? buildCoachDayDataQuality(day) : null,
  }
}

/**
 * Renders a card for each athlete with pain, an unanswered report or a red readiness. All other athletes
 * follow in one list.
 */
function renderPriorities(athletes: readonly AthleteDay[]): Markup {
  const urgent = athletes.filter(needsAttention)
  const others = athletes.filter(athlete => !needsAttention(athlete))
  const sorted = [...urgent, ...others]
  const first: FirstAthletes = {
    withScore: sorted.find(isScoreShown),
    withCompletion: sorted.find(isCompletionShown),
    withMissingReport: sorted.find(isMissingReportShown),
  }
  return html`${urgent.map(athlete => renderPriority(athlete, first, 'card'))}${
    others.length > 0 &&
    html`<div class="card rows">${others.map(athlete => renderPriority(athlete, first))}</div>`
  }`
}

/** The first athletes in the list with each of these values. Only they get its visible label or note. */
interface FirstAthletes {
  withScore: AthleteDay | undefined
  withCompletion: AthleteDay | undefined
  withMissingReport: AthleteDay | undefined
}

function needsAttention({ day, priority }: AthleteDay): boolean {
  return (
    priority.needsResponseCount > 0 ||
    priority.isReadinessRed ||
    priority.hasPainInReadiness ||
    hasReportedPain(day)
  )
}

/** False for a future day, which has no readiness yet. */
function isScoreShown({ isReadinessLoaded, priority }: AthleteDay): boolean {
  return isReadinessLoaded && priority.date <= todayValue()
}

function isCompletionShown({ day, isCompletionLoaded }: AthleteDay): boolean {
  return isCompletionLoaded && day.summary.completion.totalCount > 0
}

/** False if the day isn't over and the completion shows that there is still work to do. */
function isMissingReportShown(athlete: AthleteDay): boolean {
  const { completedCount, totalCount } = athlete.day.summary.completion
  const isWorkOpen = isCompletionShown(athlete) && completedCount < totalCount
  return athlete.priority.missingReportCount > 0 && (athlete.isOver || !isWorkOpen)
}

function renderPriority(athlete: AthleteDay, first: FirstAthletes, className = ''): Markup {
  const { dataQuality, day, isReadinessLoaded, priority } = athlete
  const { athleteId, athleteName, date, reasons, responseSignalId } = priority
  const { readinessEntry, summary } = day
  const colors = getPriorityColors(priority, {
    dataStatus: dataQuality?.status ?? null,
    dayStatus: summary.status,
    readinessStatus: readinessEntry?.status ?? null,
    hasReportedPain: hasReportedPain(day),
  })
  // Skips the advice to write a coach comment, because it says nothing about the athlete.
  const firstGap = dataQuality?.signals.find(({ key, present }) => !present && key !== 'coachComment')
  const action = responseSignalId ? 'Открыть отчёт' : 'Открыть день'
  return html`<article class="priority-row ${className} ${colors.card}" data-coach-priority-athlete="${athleteId}">
    ${
      isReadinessLoaded &&
      html`<p class="priority-score ${colors.score} ${!isScoreShown(athlete) && 'visually-hidden'}"><span class="${athlete !== first.withScore && 'visually-hidden'}">Гот.</span> ${renderScoreRing(readinessEntry?.score)}</p>`
    }
    <div class="card-head">
      <h3>${athleteName}</h3>
      ${renderFigures(athlete, first)}
      ${readinessEntry && renderReadinessStatus(readinessEntry.status, colors.score)}
      ${renderReasons(athlete, first)}
      ${reasons.length === 0 && firstGap && html`<p>${firstGap.action}</p>`}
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
 * colors the card red. The score is gray if there is an unanswered report or reported pain. Only a red score
 * stays red beside pain from the same readiness entry, because it already takes this pain into account.
 */
export function getPriorityColors(
  {
    hasPainInReadiness,
    needsResponseCount,
    reasons,
  }: Pick<CoachDailyPriority, 'hasPainInReadiness' | 'needsResponseCount' | 'reasons'>,
  { dataStatus, dayStatus, hasReportedPain, readinessStatus }: DayColorFacts,
): { card: string; score: string } {
  if (needsResponseCount > 0) return { card: 'is-risk', score: '' }
  const isOverruled = hasReportedPain || (hasPainInReadiness && readinessStatus !== 'red')
  const isAllWell =
    dataStatus === 'complete' &&
    dayStatus === 'completed' &&
    readinessStatus === 'green' &&
    reasons.length === 0 &&
    !isOverruled
  return {
    card: isAllWell ? 'is-complete' : dataStatus === 'insufficient' ? 'is-insufficient' : '',
    score: readinessStatus && !isOverruled ? `readiness-${readinessStatus}` : '',
  }
}

/**
 * Renders the readiness status in its own color. A green status is only for screen readers if reported pain or
 * an unanswered report has made the score gray.
 */
function renderReadinessStatus(status: string, scoreClass: string): Markup {
  const isHidden = !scoreClass && status === 'green'
  return html`<p class="finding ${isHidden ? 'visually-hidden' : `readiness-${status}`}">${formatReadinessStatus(status)}</p>`
}

/**
 * Renders the reasons why the athlete is in the list, pain first. Missing reports are red if the day is over,
 * and only for screen readers as long as the completion shows the same.
 */
function renderReasons(athlete: AthleteDay, first: FirstAthletes): Markup {
  const { day, isOver, priority } = athlete
  const { changes, missingReports, readiness, unanswered } = priority.reasonParts
  const isCountRedundant = priority.needsResponseCount === 1 && unanswered?.isAboutPain
  const answeredPains = unanswered?.isAboutPain ? [] : listReportedPains(day)
  const isMissingShown = isMissingReportShown(athlete)
  return html`
    ${unanswered && html`<p class="finding is-risk"><span class="${isCountRedundant && 'visually-hidden'}">${unanswered.count}</span> ${unanswered.problem}</p>`}
    ${answeredPains.map(pain => html`<p><strong>${pain}</strong></p>`)}
    ${readiness && html`<p>${readiness}</p>`}
    ${missingReports && html`<p class="${!isMissingShown && 'visually-hidden'}"><span class="${isOver && 'finding is-missed'}">${missingReports.text}</span> <span class="${athlete !== first.withMissingReport && 'visually-hidden'}">${missingReports.note}</span></p>`}
    ${changes && html`<p>${changes}</p>`}`
}

/** Renders how much of the day was done. Texts that repeat the completion are only for screen readers. */
function renderFigures(athlete: AthleteDay, first: FirstAthletes): Markup {
  const { day, isCompletionLoaded, isOver, isPlanLoaded, priority, status } = athlete
  const { summary } = day
  const isCompletion = isCompletionShown(athlete)
  const isAllReported = isOver
    ? priority.missingReportCount === 0
    : summary.answeredBlockCount === summary.blockCount
  const isMissed = summary.status === 'missed' && isAllReported
  const doneText = formatCompletion(summary.completion)
  const isStatusRedundant =
    isCompletion && !isMissed && summary.status === getStatusOfCounts(summary.completion)
  return html`<p class="priority-figures">
    <span class="${isStatusRedundant ? 'visually-hidden' : isMissed && isOver && isCompletion && 'finding is-missed'}">${status}</span>
    ${isPlanLoaded && renderPlanCount(summary, isCompletionLoaded)}
    ${isCompletionLoaded && html`<span class="${!isCompletion && 'visually-hidden'}"><span class="${athlete !== first.withCompletion && 'visually-hidden'}">Вып.</span> ${summary.completion.completedCount > 0 ? html`<strong>${doneText}</strong>` : doneText}</span>`}
  </p>`
}

/** Renders the number of planned days. Hides the number if the status or the completion also shows it. */
function renderPlanCount({ planCount, status }: CoachDaySummary, isCompletionLoaded: boolean): Markup {
  const isRedundant = planCount === 0 ? status === 'no-plan' : planCount === 1 && isCompletionLoaded
  return html`<span class="${isRedundant && 'visually-hidden'}">План ${
    planCount === 0
      ? 'нет плана'
      : html`<strong>${planCount}</strong> ${formatAssignedDayCountLabel(planCount)}`
  }</span>`
}
