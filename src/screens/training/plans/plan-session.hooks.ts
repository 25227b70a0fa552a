import { onEach, onSubmit } from '../../../lib/hooks'
import { type Markup, setMarkup } from '../../../lib/markup'
import { getActiveAthleteId } from '../../../lib/selection'
import { getPlanSessionsWithHistory } from '../../../lib/training/plans/session-cancellation'
import { getAssignedPlanById } from '../../../lib/training/training-records'
import type { AssignedPlan } from '../../../types/training'
import type { MobileApp } from '../../app/mobile-app'
import { updateBusyControls } from '../../common/busy-controls'
import { bindTrainingAbbreviationHints } from '../abbreviation-hints'
import { updateAssignedExercisePendingControls } from '../assigned-exercise-edit'
import { keepInPlace } from '../keep-in-place'
import type { PlansUiState } from '../plans-ui-state'
import { bindDailyWorkflowFormDrafts } from '../workflow-drafts'
import { renderPlanSessionDetail } from './plan-card.view'
import { capturePlanSessionActions, restorePlanSessionActions } from './plans-ui-capture'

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

/** Renders the content of a session when it is opened, and removes it when it is closed. */
export function bindPlanSessionEvents(app: MobileApp, scope: ParentNode): void {
  const plansUi = app.getPlansUi()
  onEach<HTMLDetailsElement>(scope, 'data-mobile-plan-session', 'toggle', card => {
    const content = card.querySelector('[data-mobile-plan-session-content]')
    if (!content || !isOnPlansScreen(app, plansUi, card)) return
    if (card.open) openSession(app, plansUi, card, content)
    else closeSession(plansUi, card, content)
  })
}

/** True if the element is still in the document, and the plans screen still shows the same athlete. */
export function isOnPlansScreen(app: MobileApp, plansUi: PlansUiState, element: HTMLElement): boolean {
  return element.isConnected && app.state.selectedScreen === 'plans' && app.getPlansUi() === plansUi
}

/**
 * Returns a plan of the active athlete. Returns null if it no longer exists or belongs to another athlete.
 */
export function findPlanOfActiveAthlete(app: MobileApp, planId: string): AssignedPlan | null {
  const plan = getAssignedPlanById(app.state, planId)
  return plan?.athleteId === getActiveAthleteId(app.state) ? plan : null
}

/**
 * Renders the content of a day or session that the user has opened, restores its unsaved input and binds its
 * controls.
 */
export function renderAndBindContent(
  app: MobileApp,
  plansUi: PlansUiState,
  content: Element,
  markup: Markup,
): void {
  setMarkup(content, markup)
  restorePlanSessionActions(content, plansUi)
  bindAssignedPlanControls(app, content)
  bindPlanSessionEvents(app, content)
  bindTrainingAbbreviationHints(content)
  // Restores drafts before controls are disabled, because the values of disabled controls are not restored.
  bindDailyWorkflowFormDrafts(content, app.state)
  updateAssignedExercisePendingControls(app, content)
  updateBusyControls(content, app.state)
}

/** Stores the state of the editors and panels in `plansUi`, then removes the content. */
export function captureAndRemoveContent(plansUi: PlansUiState, content: Element): void {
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
  const plan = findPlanOfActiveAthlete(app, planId)
  const session = plan && getPlanSessionsWithHistory(plan).find(({ id }) => id === sessionId)
  if (!session) return

  plansUi.openedSessionByPlan.set(planId, sessionId)
  // Keeps the opened session at its position while a session above it is closed.
  keepInPlace(card, () => {
    closeOtherSessions(plansUi, card)
    if (content.hasChildNodes()) return
    renderAndBindContent(app, plansUi, content, renderPlanSessionDetail(app.state, plan, session, plansUi))
  })
}

function closeSession(plansUi: PlansUiState, card: HTMLDetailsElement, content: Element): void {
  const { planId, sessionId } = readCard(card)
  // Keeps the stored id if the user has already opened another session.
  if (plansUi.openedSessionByPlan.get(planId) === sessionId) plansUi.openedSessionByPlan.set(planId, null)
  captureAndRemoveContent(plansUi, content)
}

function closeOtherSessions(plansUi: PlansUiState, opened: HTMLDetailsElement): void {
  const list = opened.closest('[data-mobile-plan-sessions]')
  for (const card of list?.querySelectorAll<HTMLDetailsElement>('[data-mobile-plan-session]') ?? []) {
    const content = card.querySelector('[data-mobile-plan-session-content]')
    if (card === opened || !card.open || !content) continue
    captureAndRemoveContent(plansUi, content)
    card.open = false
  }
}

function readCard({ dataset }: HTMLDetailsElement): { planId: string; sessionId: string } {
  return { planId: dataset['assignedPlanId'] ?? '', sessionId: dataset['mobilePlanSession'] ?? '' }
}
