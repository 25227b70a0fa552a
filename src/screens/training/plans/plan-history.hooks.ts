import { onEach } from '../../../lib/hooks'
import { html, setMarkup, toFragment } from '../../../lib/markup'
import type { AssignedPlan } from '../../../types/training'
import type { MobileApp } from '../../app/mobile-app'
import { getActiveHistoryCoverage } from '../history-coverage'
import { MOBILE_PLAN_HISTORY_PAGE_SIZE, type PlansUiState } from '../plans-ui-state'
import { fetchListedReports } from './history-reports'
import {
  getVisibleAssignedPlanHistory,
  groupAssignedPlanHistoryByMonth,
  type PlanMonth,
  renderAssignedPlanHistoryFooter,
  renderAssignedPlanHistoryMonth,
  renderHistoricalPlanCard,
  renderHistoricalPlanDetail,
} from './plan-history.view'
import {
  captureAndRemoveContent,
  findPlanOfActiveAthlete,
  isOnPlansScreen,
  renderAndBindContent,
} from './plan-session.hooks'
import { capturePlanSessionExpansion } from './plans-ui-capture'

/**
 * Binds the controls of the plan history in `scope`: the whole screen, or a part that was added to the list
 * later.
 */
export function bindPlanHistoryEvents(app: MobileApp, scope: ParentNode): void {
  const plansUi = app.getPlansUi()
  onEach<HTMLDetailsElement>(scope, 'data-mobile-assigned-plan-history-day', 'toggle', day => {
    const content = day.querySelector('[data-mobile-plan-history-content]')
    if (!content || !isOnPlansScreen(app, plansUi, day)) return
    const planId = day.dataset['mobileAssignedPlanHistoryDay'] ?? ''
    if (day.open) openDay(app, plansUi, planId, content)
    else closeDay(plansUi, planId, content)
  })
  onEach<HTMLButtonElement>(scope, 'data-mobile-plan-history-more', 'click', button => {
    if (isOnPlansScreen(app, plansUi, button)) showMoreDays(app, plansUi, button)
  })
}

function openDay(app: MobileApp, plansUi: PlansUiState, planId: string, content: Element): void {
  const plan = findPlanOfActiveAthlete(app, planId)
  if (!plan) return
  // Loads the day only if the coach has just opened it. The browser also sends `toggle` for a day that was
  // rendered open.
  if (!plansUi.openedHistoryIds.has(planId)) {
    plansUi.openedHistoryIds.add(planId)
    const { athleteId, day } = plan
    app.reads.refreshTrainingData({ athleteId, entryDate: day.dayDate, planMode: 'day' })
    plansUi.requestedReportIds.delete(planId)
    fetchListedReports(app)
  }
  if (!content.hasChildNodes()) {
    renderAndBindContent(app, plansUi, content, renderHistoricalPlanDetail(app.state, plan, plansUi))
  }
}

function closeDay(plansUi: PlansUiState, planId: string, content: Element): void {
  plansUi.openedHistoryIds.delete(planId)
  capturePlanSessionExpansion(content, plansUi)
  captureAndRemoveContent(plansUi, content)
}

/**
 * Shows more past days, and loads them if necessary. Adds them to the existing list, so that the scroll
 * position and open days stay.
 */
async function showMoreDays(app: MobileApp, plansUi: PlansUiState, button: HTMLButtonElement): Promise<void> {
  if (mustLoadNextPage(app, plansUi)) {
    button.disabled = true
    button.textContent = 'Загрузка…'
    await app.reads.loadPlanHistory(getActiveHistoryCoverage(app.state) !== undefined, false)
    if (plansUi.historyError !== null) {
      updateFooter(app, plansUi)
      return
    }
  }
  const list = findHistoryPart(app, plansUi, 'data-mobile-assigned-plan-history-list')
  if (!list) return
  const plans = getVisibleAssignedPlanHistory(app.state, plansUi)
  const shownCount = plansUi.visibleHistoryCount
  plansUi.visibleHistoryCount += MOBILE_PLAN_HISTORY_PAGE_SIZE
  if (!areRendered(list, plans.slice(0, shownCount))) {
    app.render()
    return
  }
  for (const month of groupAssignedPlanHistoryByMonth(plans.slice(shownCount, plansUi.visibleHistoryCount))) {
    appendMonth(app, plansUi, list, month)
  }
  updateFooter(app, plansUi)
  fetchListedReports(app)
}

/**
 * True if the next days must be loaded before they can be shown. Days that are already loaded are shown
 * first.
 */
function mustLoadNextPage({ state }: MobileApp, plansUi: PlansUiState): boolean {
  if (!navigator.onLine) return false
  const coverage = getActiveHistoryCoverage(state)
  if (plansUi.historyError !== null || !coverage) return true
  return (
    coverage.hasMore && plansUi.visibleHistoryCount >= getVisibleAssignedPlanHistory(state, plansUi).length
  )
}

/**
 * True if the list shows exactly these plans. Newer data can have changed their order while the screen could
 * not be rendered.
 */
function areRendered(list: HTMLElement, plans: readonly AssignedPlan[]): boolean {
  const days = [...list.querySelectorAll<HTMLElement>('[data-mobile-assigned-plan-history-day]')]
  const ids = days.map(day => day.dataset['mobileAssignedPlanHistoryDay'])
  return ids.length === plans.length && plans.every((plan, index) => plan.id === ids[index])
}

/** Adds a month to the list. If the list already contains this month, adds only its new days. */
function appendMonth(app: MobileApp, plansUi: PlansUiState, list: HTMLElement, month: PlanMonth): void {
  const shownMonth = [
    ...list.querySelectorAll<HTMLElement>('[data-mobile-assigned-plan-history-month]'),
  ].find(({ dataset }) => dataset['mobileAssignedPlanHistoryMonth'] === month.month)
  const shownDays = shownMonth?.querySelector('.mobile-plan-history-month-days')
  const added = toFragment(
    shownDays
      ? html`${month.plans.map(plan => renderHistoricalPlanCard(app.state, plan, false, plansUi))}`
      : renderAssignedPlanHistoryMonth(app.state, month, plansUi),
  )
  bindPlanHistoryEvents(app, added)
  const target = shownDays ?? list
  target.append(added)
  const count = shownMonth?.querySelector('[data-mobile-plan-month-count]')
  if (count) count.textContent = String(target.childElementCount)
}

function updateFooter(app: MobileApp, plansUi: PlansUiState): void {
  const footer = findHistoryPart(app, plansUi, 'data-mobile-plan-history-footer')
  if (!footer) return
  const plans = getVisibleAssignedPlanHistory(app.state, plansUi)
  setMarkup(footer, renderAssignedPlanHistoryFooter(app.state, plans, plansUi))
  bindPlanHistoryEvents(app, footer)
}

/**
 * Finds an element of the plan history on the screen. Call this again after each request, because a render
 * may have replaced the element. Returns null if the user has left the screen.
 */
function findHistoryPart(app: MobileApp, plansUi: PlansUiState, attribute: string): HTMLElement | null {
  const part = app.root.querySelector<HTMLElement>(`[${attribute}]`)
  return part && isOnPlansScreen(app, plansUi, part) ? part : null
}
