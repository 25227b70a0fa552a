import { onEach } from '../../../lib/hooks'
import { html, setMarkup, toFragment } from '../../../lib/markup'
import type { AssignedPlan } from '../../../types/training'
import type { MobileApp } from '../../app/mobile-app'
import { getActiveHistoryCoverage } from '../history-coverage'
import { MOBILE_PLAN_HISTORY_PAGE_SIZE, type PlansUiState } from '../plans-ui-state'
import { readListedReports } from './history-reports'
import {
  getVisibleAssignedPlanHistory,
  groupAssignedPlanHistoryByMonth,
  type PlanMonth,
  renderAssignedPlanHistoryFooter,
  renderAssignedPlanHistoryMonth,
  renderHistoricalPlanCard,
  renderHistoricalPlanDetail,
} from './plan-history.view'
import { emptyContent, fillContent, findActivePlan, isOnPlansScreen } from './plan-session.hooks'
import { capturePlanSessionExpansion } from './plans-view-memory'

/** For a fresh page, and for the parts of the history that join it later. */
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
  const plan = findActivePlan(app, planId)
  if (!plan) return
  // The browser also tells of a day that a render has drawn open; that one has been read before.
  if (!plansUi.openedHistoryIds.has(planId)) {
    plansUi.openedHistoryIds.add(planId)
    const { athleteId, day } = plan
    app.reads.refreshTrainingData({ athleteId, entryDate: day.dayDate, planMode: 'day' })
    plansUi.askedReportIds.delete(planId)
    readListedReports(app)
  }
  if (!content.hasChildNodes()) {
    fillContent(app, plansUi, content, renderHistoricalPlanDetail(app.state, plan, plansUi))
  }
}

function closeDay(plansUi: PlansUiState, planId: string, content: Element): void {
  plansUi.openedHistoryIds.delete(planId)
  capturePlanSessionExpansion(content, plansUi)
  emptyContent(plansUi, content)
}

/** Adds to the list on the page, so that scroll position and open days stay. */
async function showMoreDays(app: MobileApp, plansUi: PlansUiState, button: HTMLButtonElement): Promise<void> {
  if (needsNextPage(app, plansUi)) {
    button.disabled = true
    button.textContent = 'Загрузка…'
    await app.reads.loadPlanHistory(getActiveHistoryCoverage(app.state) !== undefined, false)
    if (plansUi.historyError !== null) {
      showFooter(app, plansUi)
      return
    }
  }
  const list = findHistoryPart(app, plansUi, 'data-mobile-assigned-plan-history-list')
  if (!list) return
  const plans = getVisibleAssignedPlanHistory(app.state, plansUi)
  const shownCount = plansUi.visibleHistoryCount
  plansUi.visibleHistoryCount += MOBILE_PLAN_HISTORY_PAGE_SIZE
  if (!isListed(list, plans.slice(0, shownCount))) {
    app.render()
    return
  }
  for (const month of groupAssignedPlanHistoryByMonth(plans.slice(shownCount, plansUi.visibleHistoryCount))) {
    appendMonth(app, plansUi, list, month)
  }
  showFooter(app, plansUi)
  readListedReports(app)
}

/** Days that the phone has already are shown before more are asked for. */
function needsNextPage({ state }: MobileApp, plansUi: PlansUiState): boolean {
  if (!navigator.onLine) return false
  const coverage = getActiveHistoryCoverage(state)
  if (plansUi.historyError !== null || !coverage) return true
  return (
    coverage.hasMore && plansUi.visibleHistoryCount >= getVisibleAssignedPlanHistory(state, plansUi).length
  )
}

/** False when a read has changed the order while a control in use kept the former list on the page. */
function isListed(list: HTMLElement, plans: readonly AssignedPlan[]): boolean {
  const days = [...list.querySelectorAll<HTMLElement>('[data-mobile-assigned-plan-history-day]')]
  const ids = days.map(day => day.dataset['mobileAssignedPlanHistoryDay'])
  return ids.length === plans.length && plans.every((plan, index) => plan.id === ids[index])
}

/** Further days of a month that is shown already join it. */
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

function showFooter(app: MobileApp, plansUi: PlansUiState): void {
  const footer = findHistoryPart(app, plansUi, 'data-mobile-plan-history-footer')
  if (!footer) return
  const plans = getVisibleAssignedPlanHistory(app.state, plansUi)
  setMarkup(footer, renderAssignedPlanHistoryFooter(app.state, plans, plansUi))
  bindPlanHistoryEvents(app, footer)
}

/** Looked up on the page each time: a render may have replaced it while a read was on its way. */
function findHistoryPart(app: MobileApp, plansUi: PlansUiState, hook: string): HTMLElement | null {
  const part = app.root.querySelector<HTMLElement>(`[${hook}]`)
  return part && isOnPlansScreen(app, plansUi, part) ? part : null
}
