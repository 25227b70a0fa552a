/*
 * Renders the past plans of the active athlete as months, days and the details of an open day,
 * with a footer for loading more. Plans are first filtered by what the server has confirmed, then
 * cut to the visible count and grouped by month. The month, card, detail and footer functions are
 * exported separately, because the list is also extended in place without rendering the whole
 * section. How many days are visible, which are open and whether loading failed comes from
 * `PlansUiState`, which is only read here. Results of days whose reports are not known are shown
 * as unknown, not as missed.
 */
import { compareText } from '../../../lib/compare-text'
import { formatDate } from '../../../lib/dates'
import { groupBy } from '../../../lib/lists'
import { html, type Markup } from '../../../lib/markup'
import { getActiveAthleteId } from '../../../lib/selection'
import { formatCount } from '../../../lib/text'
import { getExecutionDaySummary } from '../../../lib/training/day/execution-day-summary'
import { formatExecutionDisplayBreakdown, formatLoadValue } from '../../../lib/training/day/execution-texts'
import { isPastOutcomeKnown } from '../../../lib/training/day-coverage'
import { getAssignedPlanHistoryForAthlete } from '../../../lib/training/plans/plan-selectors'
import { getLoadedPlanIds } from '../../../storage/plan-history'
import type { HasSnapshot, HistoryCoverage } from '../../../types/snapshot'
import type { AssignedPlan } from '../../../types/training'
import type { ExecutionDaySummary } from '../../../types/training-day'
import { renderDateBadge } from '../../common/badges.view'
import type { AppState } from '../../common/state'
import { getActiveHistoryCoverage } from '../history-coverage'
import { renderAssignedPlanDayNotes } from '../plan-table.view'
import { MOBILE_PLAN_HISTORY_PAGE_SIZE, type PlansUiState } from '../plans-ui-state'
import { formatPlanTrainingSummary, type PlanCardState, renderPlanSessions } from './plan-card.view'

export type PlansScreenState = Pick<
  AppState,
  'connection' | 'data' | 'isOnline' | 'selectedAthleteId' | 'selectedDayDate' | 'session'
>

export interface PlanMonth {
  /** "2026-03" */
  month: string
  /**
   * Keeps the order in which the plans were passed in; only the months themselves are sorted.
   */
  plans: AssignedPlan[]
}

const MONTHS = [
  'Январь',
  'Февраль',
  'Март',
  'Апрель',
  'Май',
  'Июнь',
  'Июль',
  'Август',
  'Сентябрь',
  'Октябрь',
  'Ноябрь',
  'Декабрь',
]

/**
 * Returns the past plans of the active athlete, newest first. Online, leaves out plans that are in local
 * storage but not in the history of the server, because they may have been deleted. Open ones stay. Offline,
 * returns all.
 */
export function getVisibleAssignedPlanHistory(
  state: PlansScreenState,
  plansUi: PlansUiState,
): AssignedPlan[] {
  const plans = getAssignedPlanHistoryForAthlete(state, getActiveAthleteId(state))
  const coverage = getActiveHistoryCoverage(state)
  // Without coverage there is no server list to compare with, so online too all local plans are
  // returned.
  if (!state.isOnline || !coverage) return plans
  const confirmed = getLoadedPlanIds(coverage)
  // An open day is kept even if it is not confirmed, so that it doesn't disappear while the coach
  // is reading it.
  return plans.filter(plan => confirmed.has(plan.id) || plansUi.openedHistoryIds.has(plan.id))
}

export function renderAssignedPlanHistorySection(
  state: PlansScreenState,
  plans: readonly AssignedPlan[],
  plansUi: PlansUiState,
): Markup {
  const coverage = getActiveHistoryCoverage(state)
  // Cuts before grouping, so the limit counts days and not months. With a limit of 10, 8 days in
  // March and 5 in February, the list shows all of March and 2 days of February.
  const months = groupAssignedPlanHistoryByMonth(plans.slice(0, plansUi.visibleHistoryCount))
  // The total prefers the server's count, which can be higher than the number of plans on the
  // phone.
  return html`<section class="stack" data-mobile-assigned-plan-history>
    <header class="visually-hidden">
      <h3>История назначенных планов</h3>
      <p>Откройте день, чтобы посмотреть выполнение или исправить задание. Факт спортсмена и исходный шаблон сохранятся.</p>
      <span>${coverage?.totalCount ?? plans.length}</span>
    </header>
    <div class="stack" data-mobile-assigned-plan-history-list>${months.map(month =>
      renderAssignedPlanHistoryMonth(state, month, plansUi),
    )}</div>
    ${plans.length === 0 && html`<p class="muted">${describeEmptyHistory(plansUi, coverage)}</p>`}
    <footer class="stack" data-mobile-plan-history-footer>${renderAssignedPlanHistoryFooter(state, plans, plansUi)}</footer>
  </section>`
}

export function renderAssignedPlanHistoryMonth(
  state: PlanCardState,
  { month, plans }: PlanMonth,
  plansUi: PlansUiState,
): Markup {
  // The chip counts the days rendered in this month, so it has to be updated when days are
  // appended. The name of a plan is compared with the previous day of the same month, so the first
  // day of each month shows its name.
  return html`<section class="card" data-mobile-assigned-plan-history-month="${month}">
    <header class="card-head">
      <h4>${formatAssignedPlanHistoryMonth(month)}</h4>
      <span class="chip" data-mobile-plan-month-count>${plans.length}</span>
    </header>
    <div class="rows mobile-plan-history-month-days">${plans.map((plan, index) =>
      renderHistoricalPlanCard(
        state,
        plan,
        plansUi.openedHistoryIds.has(plan.id),
        plansUi,
        plan.templateName === plans[index - 1]?.templateName,
      ),
    )}</div>
  </section>`
}

/**
 * Renders one past day. `isNamedAbove` hides the name of the plan while the day is collapsed, because the
 * previous day in the list shows the same name.
 */
export function renderHistoricalPlanCard(
  state: PlanCardState,
  plan: AssignedPlan,
  isOpen: boolean,
  plansUi: PlansUiState,
  isNamedAbove = false,
): Markup {
  const { day, templateName } = plan
  const status = describeHistoricalPlan(state, plan)
  // The content element is empty while the day is closed, and `openDay` fills it only if it has no
  // child nodes. Keep the placeholder directly between the tags: even a line break there would be
  // a text node and the day would stay blank.
  return html`<details data-keep="history-day ${plan.id}" data-mobile-assigned-plan-history-day="${plan.id}" ${isOpen && 'open'}>
    <summary>${renderDateBadge(day.dayDate)}<span class="plan-history-day">
      <time class="visually-hidden" datetime="${day.dayDate}">${formatDate(day.dayDate)}</time>
      <strong>${day.label}</strong>
      <small class="${status.className}">${status.text}</small>
      <small><span class="figure-part ${isNamedAbove && 'is-more'}">${templateName} ·</span> <span class="figure-part">${formatPlanTrainingSummary(plan)}</span></small>
    </span></summary>
    <div class="stack" data-mobile-plan-history-content>${
      isOpen && renderHistoricalPlanDetail(state, plan, plansUi)
    }</div>
  </details>`
}

export function renderHistoricalPlanDetail(
  state: PlanCardState,
  plan: AssignedPlan,
  plansUi: PlansUiState,
): Markup {
  const summary = getExecutionDaySummary(state, { plan }, [])
  // Guards both figures below. As long as the outcome is unknown, they show a text instead of
  // numbers that could be read as missed work.
  const isKnown = isPastOutcomeKnown(state, plan, summary)
  // "нет данных" means that the day is known but had nothing to do, which differs from a day that
  // is not loaded yet. A cancelled day still shows its load.
  const load = hasWork(summary)
    ? `${formatLoadValue(summary.actualLoad)} / ${formatLoadValue(summary.plannedLoad)}`
    : 'нет данных'
  return html`
    <dl class="rows plan-history-figures">
      <div class="row"><dt>Выполнение</dt><dd>${isKnown ? formatExecutionDisplayBreakdown(summary.completion) : UNKNOWN}</dd></div>
      <div class="row"><dt>Нагрузка факт / план</dt><dd>${isKnown ? load : UNKNOWN}</dd></div>
    </dl>
    ${renderAssignedPlanDayNotes(plan.day.notes)}
    ${renderPlanSessions(state, plan, plansUi)}
    <p class="muted">Тренер может исправить задание за этот день. День останется в истории, исходный шаблон и фактический отчёт спортсмена не изменятся.</p>`
}

export function renderAssignedPlanHistoryFooter(
  state: PlansScreenState,
  plans: readonly AssignedPlan[],
  { historyError, historyLoading, visibleHistoryCount }: PlansUiState,
): Markup {
  const coverage = getActiveHistoryCoverage(state)
  // Offline the total is what the phone has, because the remaining days can't be loaded.
  const total = (state.isOnline ? coverage?.totalCount : null) ?? plans.length
  const shown = Math.min(plans.length, visibleHistoryCount)
  // Online without coverage counts as having more, so that the button is there for the first load.
  const hasMore = shown < total || (state.isOnline && (coverage?.hasMore ?? true))
  // Offers a full page or the smaller rest: with 45 days in total and 40 shown, at most 5. If more
  // is expected but the total doesn't exceed the shown days, the rest is unknown; `Infinity` then
  // makes the page size win.
  const next = Math.min(MOBILE_PLAN_HISTORY_PAGE_SIZE, total > shown ? total - shown : Infinity)
  const label = historyError ? 'Повторить загрузку' : `Показать ещё ${next}`
  // The button also appears after an error when no more days are expected, because it is the way
  // to retry. It is disabled during loading to prevent a second request.
  return html`
    <p class="muted" role="status" data-mobile-plan-history-count>Показано ${shown} из ${total}</p>
    ${describeCoverage(state.isOnline, coverage)}
    ${historyError && html`<p class="status-error" role="alert">${historyError} Сохранённые дни доступны; повторите загрузку.</p>`}
    ${
      (hasMore || historyError) &&
      html`<button class="secondary-action" type="button" data-mobile-plan-history-more ${historyLoading && 'disabled'}>${
        historyLoading ? 'Загрузка…' : label
      }</button>`
    }`
}

/** Groups plans by month, newest month first. The plans of a month keep their order. */
export function groupAssignedPlanHistoryByMonth(plans: readonly AssignedPlan[]): PlanMonth[] {
  // The first seven characters of "2026-03-14" give the key "2026-03". The year comes first and
  // the month has two digits, so comparing the keys as text gives the order in time; the swapped
  // arguments put the newest first.
  return [...groupBy(plans, plan => plan.day.dayDate.slice(0, 7))]
    .map(([month, plansOfMonth]) => ({ month, plans: plansOfMonth }))
    .sort((left, right) => compareText(right.month, left.month))
}

/** Returns "Март 2026" for "2026-03". */
export function formatAssignedPlanHistoryMonth(month: string): string {
  // "03" becomes 3 and then index 2, which is "Март". Text without a numeric year is returned
  // unchanged, and a month number outside the list leaves the raw text in place of the name.
  const [year, number] = month.split('-').map(Number)
  if (!Number.isInteger(year)) return month
  return `${MONTHS[(number ?? 0) - 1] ?? month} ${year}`
}

/**
 * Passes the three Russian plural forms, as used with 1, 2 and 5.
 */
export function formatHistoricalDayCountLabel(count: number): string {
  return `${formatCount(count, 'день', 'дня', 'дней')} в истории`
}

/**
 * Returns the status of a past day, calculated from its reports, and the classes of this text. The status of
 * the plan itself says only that the day is over. Only a day on which something was not done has a color.
 */
export function describeHistoricalPlan(
  state: HasSnapshot,
  plan: AssignedPlan,
): { className: string; text: string } {
  const summary = getExecutionDaySummary(state, { plan }, [])
  // A day without work or with an unknown outcome gets a neutral text, so that missing reports
  // don't look like a missed day.
  if (!hasWork(summary) || !isPastOutcomeKnown(state, plan, summary)) {
    return { className: 'plan-history-status', text: 'Прошедшее назначение' }
  }
  const { status, statusLabel } = summary
  const isIncomplete = status === 'missed' || status === 'partial'
  // A partly done day gets "plan-history-status finding is-partial"; a completed one gets only the
  // base class.
  return { className: `plan-history-status ${isIncomplete ? `finding is-${status}` : ''}`, text: statusLabel }
}

const UNKNOWN = 'ещё не загружено'

/** True if the day has tasks or was cancelled. Work that was done before the cancellation still counts. */
function hasWork({ completion, status }: ExecutionDaySummary): boolean {
  // Cancelled days are included although their task count can be 0, so that their status is shown
  // instead of the neutral text.
  return completion.totalCount > 0 || status === 'cancelled'
}

function describeEmptyHistory(
  { historyLoading }: PlansUiState,
  coverage: HistoryCoverage | undefined,
): string {
  // Loading is checked first, because coverage says nothing final while a request is running. Only
  // complete coverage proves that the history is really empty.
  if (historyLoading) return 'Загружаем историю…'
  return coverage?.complete
    ? 'Для выбранного спортсмена выполненных или архивных дней пока нет.'
    : 'История ещё не загружена на этот телефон.'
}

function describeCoverage(isOnline: boolean, coverage: HistoryCoverage | undefined): Markup | null {
  // Checked before the coverage, so offline the hint about the connection replaces the progress
  // text.
  if (!isOnline) {
    return html`<p class="muted">Доступны сохранённые на телефоне дни. Для загрузки остальной истории нужен интернет.</p>`
  }
  // Shows no text if there is nothing to compare yet or if everything is loaded.
  if (!coverage || coverage.complete) return null
  // Counts the days confirmed by the server, not the days shown, so it can be higher than the
  // number in the line "Показано".
  const loadedCount = getLoadedPlanIds(coverage).size
  return html`<p class="muted">Загружено ${loadedCount} из ${coverage.totalCount} дней.</p>`
}
