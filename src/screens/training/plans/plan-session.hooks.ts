import { onEach, onSubmit } from '../../../lib/hooks'
import { type Markup, setMarkup } from '../../../lib/markup'
import { getActiveAthleteId } from '../../../lib/selection'
import { getPlanSessionsWithHistory } from '../../../lib/training/plans/session-cancellation'
import { getAssignedPlanById } from '../../../lib/training/training-records'
import type { AssignedPlan } from '../../../types/training'
import type { MobileApp } from '../../app/mobile-app'
import { showBusyState } from '../../common/busy-controls'
import { bindTrainingAbbreviationHints } from '../abbreviation-hints'
import { updateAssignedExercisePendingControls } from '../assigned-exercise-edit'
import { keepInPlace } from '../keep-in-place'
import type { PlansUiState } from '../plans-ui-state'
import { bindDailyWorkflowFormDrafts } from '../workflow-drafts'
import { renderPlanSessionDetail } from './plan-card.view'
import { capturePlanSessionActions, restorePlanSessionActions } from './plans-view-memory'

export function bindAssignedPlanControls(app: MobileApp, scope: ParentNode): void {
  onEach(scope, 'data-remove-assigned-plan', 'click', button => {
    const planId = button.dataset['removeAssignedPlan']
    if (planId) app.plans.removeAssignedPlan(planId)
  })
  onSubmit(scope, 'data-assigned-exercise-edit', form => app.plans.updateAssignedExercise(form))
  onSubmit(scope, 'data-assigned-session-status', form => app.plans.updateAssignedSessionStatus(form))
  onEach(scope, 'data-session-status-back', 'click', button => {
    const panel = button.closest('details')
    if (panel) panel.open = false
  })
}

/**
 * Only an open session is on the page in full. The browser tells of a change late, and also after a render
 * that has drawn the session open.
 */
export function bindPlanSessionEvents(app: MobileApp, scope: ParentNode): void {
  const plansUi = app.getPlansUi()
  onEach<HTMLDetailsElement>(scope, 'data-mobile-plan-session', 'toggle', card => {
    const content = card.querySelector('[data-mobile-plan-session-content]')
    if (!content || !isOnPlansScreen(app, plansUi, card)) return
    if (card.open) openSession(app, plansUi, card, content)
    else closeSession(plansUi, card, content)
  })
}

/** False for an element that a render has replaced and for the plans of another athlete. */
export function isOnPlansScreen(app: MobileApp, plansUi: PlansUiState, element: HTMLElement): boolean {
  return element.isConnected && app.state.selectedScreen === 'plans' && app.getPlansUi() === plansUi
}

/** The plan of a card, unless it has gone since or belongs to somebody else. */
export function findActivePlan(app: MobileApp, planId: string): AssignedPlan | null {
  const plan = getAssignedPlanById(app.state, planId)
  return plan?.athleteId === getActiveAthleteId(app.state) ? plan : null
}

/** Draws what the user has just opened, as it was left, and makes it answer. */
export function fillContent(app: MobileApp, plansUi: PlansUiState, content: Element, markup: Markup): void {
  setMarkup(content, markup)
  restorePlanSessionActions(content, plansUi)
  bindAssignedPlanControls(app, content)
  bindPlanSessionEvents(app, content)
  bindTrainingAbbreviationHints(content)
  // Drafts come first: a control that is locked for a save would not get its own back.
  bindDailyWorkflowFormDrafts(content, app.state)
  updateAssignedExercisePendingControls(app, content)
  showBusyState(content, app.state)
}

export function emptyContent(plansUi: PlansUiState, content: Element): void {
  capturePlanSessionActions(content, plansUi)
  content.replaceChildren()
}

function openSession(
  app: MobileApp,
  plansUi: PlansUiState,
  card: HTMLDetailsElement,
  content: Element,
): void {
  const { planId, sessionId } = readCard(card)
  const plan = findActivePlan(app, planId)
  const session = plan && getPlanSessionsWithHistory(plan).find(({ id }) => id === sessionId)
  if (!session) return

  plansUi.openedSessionByPlan.set(planId, sessionId)
  // A long session closed above would carry the opened one out of sight.
  keepInPlace(card, () => {
    closeOtherSessions(plansUi, card)
    if (content.hasChildNodes()) return
    fillContent(app, plansUi, content, renderPlanSessionDetail(app.state, plan, session, plansUi))
  })
}

function closeSession(plansUi: PlansUiState, card: HTMLDetailsElement, content: Element): void {
  const { planId, sessionId } = readCard(card)
  // The next session of the plan may have been opened in the meantime.
  if (plansUi.openedSessionByPlan.get(planId) === sessionId) plansUi.openedSessionByPlan.set(planId, null)
  emptyContent(plansUi, content)
}

function closeOtherSessions(plansUi: PlansUiState, opened: HTMLDetailsElement): void {
  const list = opened.closest('[data-mobile-plan-sessions]')
  for (const card of list?.querySelectorAll<HTMLDetailsElement>('[data-mobile-plan-session]') ?? []) {
    const content = card.querySelector('[data-mobile-plan-session-content]')
    if (card === opened || !card.open || !content) continue
    emptyContent(plansUi, content)
    card.open = false
  }
}

function readCard({ dataset }: HTMLDetailsElement): { planId: string; sessionId: string } {
  return { planId: dataset['assignedPlanId'] ?? '', sessionId: dataset['mobilePlanSession'] ?? '' }
}
