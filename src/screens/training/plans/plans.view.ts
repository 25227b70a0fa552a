import { compareText } from '../../../lib/compare-text'
import { addDays, formatDate, isFirstHourOfDay, todayValue } from '../../../lib/dates'
import { groupBy } from '../../../lib/lists'
import { html, type Markup } from '../../../lib/markup'
import { getCoachContextAthlete } from '../../../lib/selection'
import { formatAssignedDayCountLabel } from '../../../lib/training/day/execution-texts'
import { isDayLoaded, isTeamLoaded } from '../../../lib/training/day-coverage'
import { getPlanDateOptions, type PlanDateOption } from '../../../lib/training/plans/plan-date-options'
import {
  getAssignedPlanHistoryForAthlete,
  getPlansForAthlete,
  sortPlansForExecution,
} from '../../../lib/training/plans/plan-selectors'
import type { AssignedPlan } from '../../../types/training'
import { renderCoachAthleteSwitchHeader } from '../../common/athlete-switch.view'
import { renderEmpty } from '../../common/empty.view'
import { describeNotLoaded, renderEmptyOrNotLoaded } from '../../common/not-loaded.view'
import { renderCoachContextScreenHead } from '../../common/screen-head.view'
import { renderDayPicker } from '../day-select.view'
import { getActiveHistoryCoverage } from '../history-coverage'
import { MOBILE_PLAN_HISTORY_PAGE_SIZE, type PlansSection, type PlansUiState } from '../plans-ui-state'
import { renderPlanCard } from './plan-card.view'
import {
  formatHistoricalDayCountLabel,
  getVisibleAssignedPlanHistory,
  type PlansScreenState,
  renderAssignedPlanHistorySection,
} from './plan-history.view'

const DAYS_OF_WEEK = 7

/** Renders the plans of one athlete for the coach: either the current days or the history. */
export function renderPlansScreen(
  state: PlansScreenState,
  athleteId: string | null,
  plansUi: PlansUiState,
): Markup {
  const athlete = getCoachContextAthlete(state, athleteId)
  if (!athlete) {
    return renderEmptyOrNotLoaded(
      state,
      isTeamLoaded(state),
      'Выберите спортсмена',
      'После выбора спортсмена здесь появятся его назначенные планы.',
    )
  }
  const plans = sortPlansForExecution([
    ...getPlansForAthlete(state, athleteId),
    ...listYesterdaysPlansAfterMidnight(state, athleteId),
  ])
  const history = getVisibleAssignedPlanHistory(state, plansUi)
  const coverage = getActiveHistoryCoverage(state)
  const historyLabel = coverage
    ? formatHistoricalDayCountLabel(coverage.totalCount)
    : 'история загружается отдельно'
  const historyCount = coverage?.totalCount ?? (history.length || '…')
  // Shows the number of locally stored days only offline, and only if the title doesn't contain a number.
  const isHistoryCountHidden = state.isOnline || coverage !== undefined
  const isHistory = plansUi.section === 'history'
  if (isHistory) extendToOpenedDays(history, plansUi)
  return html`
    ${renderCoachAthleteSwitchHeader(state, athlete, { isScreenNamed: true })}
    ${renderCoachContextScreenHead(
      true,
      'Планы',
      athlete,
      html`${plans.length} ${formatAssignedDayCountLabel(plans.length)} <span class="${!coverage && 'visually-hidden'}">· ${historyLabel}</span>`,
    )}
    <div class="segmented" role="group" aria-label="Раздел планов">
      ${renderSectionButton('current', html`Текущие <span class="visually-hidden">${plans.length}</span>`, plansUi)}
      ${renderSectionButton('history', html`История <span class="${isHistoryCountHidden && 'visually-hidden'}">${historyCount}</span>`, plansUi)}
    </div>
    ${
      isHistory
        ? renderAssignedPlanHistorySection(state, history, plansUi)
        : renderCurrentPlans(state, plans, plansUi)
    }`
}

/**
 * Returns yesterday's plans during the first hour after midnight, if yesterday is selected. Otherwise a plan
 * would disappear while the coach changes it.
 */
function listYesterdaysPlansAfterMidnight(state: PlansScreenState, athleteId: string | null): AssignedPlan[] {
  const { selectedDayDate } = state
  const isYesterdayStillOpen = isFirstHourOfDay() && selectedDayDate === addDays(todayValue(), -1)
  if (!isYesterdayStillOpen) return []
  return getAssignedPlanHistoryForAthlete(state, athleteId).filter(
    ({ day }) => day.dayDate === selectedDayDate,
  )
}

/** Renders a select with the days that have a plan, and the selected day even if it has none. */
export function renderPlanDateFilter(options: readonly PlanDateOption[], selectedDate: string): Markup {
  return renderDayPicker('Дата', 'data-plan-date-filter', options, selectedDate)
}

/**
 * Renders a warning if a day has several plans. This is nearly always a mistake, but only the coach can
 * decide which plan to remove.
 */
export function renderAssignedPlanConflictNotice(plans: readonly AssignedPlan[]): Markup | null {
  const conflicts = [...groupBy(plans, plan => plan.day.dayDate)]
    .filter(([, plansOfDay]) => plansOfDay.length > 1)
    .sort(([left], [right]) => compareText(left, right))
  if (conflicts.length === 0) return null
  return html`<div class="note is-warning" data-mobile-assigned-plan-conflict>
    <strong>Найдено пересечение назначений</strong>
    <p>На одной дате назначено несколько планов. Проверьте источник каждого задания и снимите только лишнее назначение.</p>
    ${conflicts.map(([date, plansOfDay]) => {
      const names = plansOfDay.map(plan => plan.templateName).join(' / ')
      return html`<p>${formatDate(date)} · ${plansOfDay.length} назначения: ${names}</p>`
    })}
  </div>`
}

/**
 * Increases the number of shown days until all open days are included. Newer days in the history can have
 * moved them down.
 */
function extendToOpenedDays(history: readonly AssignedPlan[], plansUi: PlansUiState): void {
  const openCount = history.reduce(
    (count, plan, index) => (plansUi.openedHistoryIds.has(plan.id) ? index + 1 : count),
    0,
  )
  const pageCount = Math.ceil(openCount / MOBILE_PLAN_HISTORY_PAGE_SIZE)
  plansUi.visibleHistoryCount = Math.max(
    plansUi.visibleHistoryCount,
    pageCount * MOBILE_PLAN_HISTORY_PAGE_SIZE,
  )
}

function renderSectionButton(section: PlansSection, label: Markup, plansUi: PlansUiState): Markup {
  const isShown = plansUi.section === section
  return html`<button type="button" aria-pressed="${String(isShown)}" data-mobile-plans-section="${section}">${label}</button>`
}

function renderCurrentPlans(
  state: PlansScreenState,
  plans: readonly AssignedPlan[],
  plansUi: PlansUiState,
): Markup {
  const { selectedAthleteId, selectedDayDate } = state
  // Checks whether the plan of the day in a week is loaded. If the storage is full, local data contains only
  // the plans of the next days.
  const areAllDaysLoaded = isDayLoaded(state, selectedAthleteId, addDays(todayValue(), DAYS_OF_WEEK), 'plans')
  const shown = plans.filter(plan => plan.day.dayDate === selectedDayDate)
  return html`<section class="stack" data-mobile-active-assigned-plans>
    <header class="visually-hidden">
      <h3>Текущие назначения</h3>
      <p>Активные тренировочные дни остаются отдельно от завершённой истории.</p>
      <span>${plans.length}</span>
    </header>
    ${
      plans.length === 0
        ? renderEmptyOrNotLoaded(
            state,
            isDayLoaded(state, selectedAthleteId, todayValue(), 'plans'),
            'Текущих назначений нет',
            'Выполненные и архивные дни доступны в разделе «История».',
          )
        : html`
          ${renderPlanDateFilter(getPlanDateOptions(plans), selectedDayDate)}
          ${renderAssignedPlanConflictNotice(shown)}
          ${shown.map(plan => renderPlanCard(state, plan, plansUi, shown.length === 1))}
          ${
            shown.length === 0 &&
            renderEmpty('На выбранную дату нет активного плана', 'Выберите другой день текущего назначения.')
          }
          ${!areAllDaysLoaded && html`<p class="muted">Следующие дни: ${describeNotLoaded(state)}</p>`}`
    }
  </section>`
}
