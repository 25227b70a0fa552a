/*
 * Carries what the user has opened or typed in the plan sessions across a replacement of their
 * markup. The capture functions read the DOM into `plansUi`, so they must run before the old
 * content is removed, and the restore function must run on the new content. Cancel and restore
 * panels are matched by plan and session, and their state is reused only while the revision in the
 * form is unchanged.
 */
import { readAssignedIdentity } from '../assigned-exercise-edit'
import type { PlansUiState } from '../plans-ui-state'

/** Stores in `plansUi` which session of each plan in `scope` is open. */
export function capturePlanSessionExpansion(scope: ParentNode, plansUi: PlansUiState): void {
  for (const list of scope.querySelectorAll<HTMLElement>('[data-mobile-plan-sessions]')) {
    const planId = list.getAttribute('data-mobile-plan-sessions') ?? ''
    const sessionId = list
      .querySelector('[data-mobile-plan-session][open]')
      ?.getAttribute('data-mobile-plan-session')
    // Null records that the list was seen with no open session, the same value that `closeSession`
    // stores.
    plansUi.openedSessionByPlan.set(planId, sessionId ?? null)
  }
}

/**
 * Stores in `plansUi` which exercise editors are closed, and the state of the panels for cancelling and
 * restoring a session.
 */
export function capturePlanSessionActions(scope: ParentNode, plansUi: PlansUiState): void {
  // Both branches are needed: an editor that was reopened since the last capture must lose its old
  // entry.
  for (const editor of scope.querySelectorAll<HTMLDetailsElement>('[data-exercise-editor]')) {
    const exerciseId = editor.dataset['exerciseEditor'] ?? ''
    if (editor.open) plansUi.closedExerciseIds.delete(exerciseId)
    else plansUi.closedExerciseIds.add(exerciseId)
  }
  for (const panel of findActionPanels(scope)) {
    const context = getPlanSessionActionContext(panel)
    if (!context) continue
    const reason = findReason(panel)?.value ?? ''
    // A closed panel is still stored if it has a typed reason, so going back does not lose the
    // text.
    if (panel.open || reason) {
      plansUi.sessionActions.set(context.key, { revision: context.revision, open: panel.open, reason })
    } else {
      plansUi.sessionActions.delete(context.key)
    }
  }
}

/**
 * Restores the panels for cancelling and restoring a session. Discards the stored state if the session's
 * status has changed since.
 */
export function restorePlanSessionActions(scope: ParentNode, plansUi: PlansUiState): void {
  for (const panel of findActionPanels(scope)) {
    const context = getPlanSessionActionContext(panel)
    const stored = context && plansUi.sessionActions.get(context.key)
    if (!stored) continue
    // A reason typed at revision 3 is dropped once the form is rendered with revision 4, because
    // it belonged to the earlier status.
    if (stored.revision !== context.revision) {
      plansUi.sessionActions.delete(context.key)
      continue
    }
    panel.open = stored.open
    const reason = findReason(panel)
    if (reason) reason.value = stored.reason
  }
}

/**
 * Returns null if the panel has no form, an id is empty or the revision is not all digits. Both
 * callers then skip the panel.
 */
export function getPlanSessionActionContext(panel: HTMLElement): { key: string; revision: string } | null {
  const form = panel.querySelector<HTMLFormElement>('form[data-assigned-session-status]')
  if (!form) return null
  const planId = readAssignedIdentity(form, 'assignedPlanId')
  const sessionId = readAssignedIdentity(form, 'assignedSessionId')
  const revision = readAssignedIdentity(form, 'expectedRevision')
  if (!planId || !sessionId || !/^\d+$/.test(revision)) return null
  // A JSON array keeps the two ids apart whatever characters they contain, where a plain join
  // could give two pairs the same key.
  return { key: JSON.stringify([planId, sessionId]), revision }
}

function findActionPanels(scope: ParentNode): NodeListOf<HTMLDetailsElement> {
  return scope.querySelectorAll<HTMLDetailsElement>('details[data-session-status-action]')
}

function findReason(panel: HTMLElement): HTMLTextAreaElement | null {
  return panel.querySelector<HTMLTextAreaElement>('textarea[name="reason"]')
}
