/*
 * Builds the markup of one assigned plan: the day card, its sessions and the content of the open
 * session. Data flows from the card to the session list and from there to the detail of the open
 * session; the list and the detail are also exported, and the plan history reuses the list.
 * Cancelled sessions stay in the list, with their own look and content. The functions read the
 * snapshot and return markup; the one shared value that they change is `openedSessionByPlan` in
 * `plansUi`.
 */
import { compareText } from '../../../lib/compare-text'
import { readinessLocale } from '../../../lib/copy-language'
import { formatDate } from '../../../lib/dates'
import { formatWorkoutCount } from '../../../lib/device-health/workouts/workout-history'
import { html, type Markup } from '../../../lib/markup'
import { formatWorkCount, isSessionLevelPlanUnit } from '../../../lib/training/plans/plan-rows'
import { getPlanSessionsWithHistory } from '../../../lib/training/plans/session-cancellation'
import { sessionCancellationCopy } from '../../../lib/training/plans/session-cancellation.copy'
import type { HasSnapshot } from '../../../types/snapshot'
import type { AssignedPlan, AssignedSession } from '../../../types/training'
import { disableWhileBusy } from '../../common/busy-controls'
import type { AppState } from '../../common/state'
import { hasExerciseDraft } from '../assigned-exercise-edit'
import { formatCancellation, renderCancelledPlanSessionContent } from '../cancelled-session.view'
import {
  renderAssignedPlanDayNotes,
  renderPlanTable,
  renderUnifiedSessionPlanTable,
} from '../plan-table.view'
import type { PlansUiState } from '../plans-ui-state'
import { renderCoachAssignedExerciseEditors } from './exercise-editor.view'
import { renderAssignedSessionStatusAction } from './session-status-form.view'

export type PlanCardState = HasSnapshot & Pick<AppState, 'session'>

/**
 * Renders the plan of one current day for the coach, with a button to remove it. `isNamedAbove` hides the
 * name of the day, because the day picker shows it.
 */
export function renderPlanCard(
  state: PlanCardState,
  plan: AssignedPlan,
  plansUi: PlansUiState,
  isNamedAbove = false,
): Markup {
  const { day, plannedPhase, templateName } = plan
  // Rendered before the card because the result also decides about the chip in the header: the
  // phase, or "план" if it is empty, appears only when the day has no notes to show.
  const notes = renderAssignedPlanDayNotes(day.notes)
  return html`<article class="card plan-card">
    <header class="card-head">
      <h4 class="${isNamedAbove && 'visually-hidden'}">${formatDate(day.dayDate)} · ${day.label}</h4>
      <p>${templateName} · ${formatPlanTrainingSummary(plan)}</p>
      ${!notes && html`<span class="chip">${plannedPhase || 'план'}</span>`}
    </header>
    ${notes}
    ${renderPlanSessions(state, plan, plansUi)}
    <footer class="visually-hidden">
      <p>Источник назначения</p>
      <strong>${templateName}</strong>
    </footer>
    <button class="text-action is-danger" type="button" data-remove-assigned-plan="${plan.id}" ${disableWhileBusy()}>Снять это назначение</button>
  </article>`
}

/** Returns for example "3 тренировки · отменено: 1" (3 sessions, one of them cancelled). */
export function formatPlanTrainingSummary(plan: AssignedPlan): string {
  // The first number includes cancelled sessions, so the second is a part of it and must not be
  // added to it.
  const sessions = getPlanSessionsWithHistory(plan)
  const cancelledCount = sessions.filter(isCancelled).length
  return `${formatWorkoutCount(sessions.length)}${cancelledCount > 0 ? ` · отменено: ${cancelledCount}` : ''}`
}

/**
 * Renders the sessions of a day. At most one is open, and only this one has its content rendered. Removes the
 * stored open session from `plansUi` if it is no longer in the plan.
 */
export function renderPlanSessions(state: PlanCardState, plan: AssignedPlan, plansUi: PlansUiState): Markup {
  // Equal `orderIndex` values fall back to the id, so the order doesn't depend on the input. The
  // visible number is the position after this sort: indexes 0, 2 and 2 are shown as 1, 2 and 3.
  const sessions = getPlanSessionsWithHistory(plan).sort(
    (left, right) => left.orderIndex - right.orderIndex || compareText(left.id, right.id),
  )
  const storedId = plansUi.openedSessionByPlan.get(plan.id)
  // An empty stored value is left alone, because it records that the coach closed the session.
  // Only `undefined` lets a draft choose the open session below.
  if (storedId && !sessions.some(({ id }) => id === storedId)) plansUi.openedSessionByPlan.delete(plan.id)
  // If the coach has neither opened nor closed a session yet, opens the one with unsaved changes.
  const openId = storedId === undefined ? findSessionWithDraft(state, plan)?.id : storedId
  // A missing status revision is written as 0. `updateAssignedSessionStatus` uses the same default
  // when it compares revisions, so both places must change together.
  return html`<div class="rows" data-mobile-plan-sessions="${plan.id}">${sessions.map(
    (session, index) => html`<details
      class="${isCancelled(session) && 'is-cancelled'}"
      data-mobile-plan-session="${session.id}"
      data-assigned-plan-id="${plan.id}"
      data-session-status-revision="${session.statusRevision ?? 0}"
      ${isCancelled(session) && html`data-cancelled-session="${session.id}"`}
      ${session.id === openId && 'open'}
    >
      <summary>
        <span class="session-number" aria-hidden="true">${index + 1}</span>
        <span><strong>${session.name}</strong> <small>${describeSession(session)}</small></span>
      </summary>
      <div class="stack" data-mobile-plan-session-content>${
        session.id === openId && renderPlanSessionDetail(state, plan, session, plansUi)
      }</div>
    </details>`,
  )}</div>`
}

/**
 * Renders what is inside an open session. Both branches end with the status action, so a session
 * can be changed in either state.
 */
export function renderPlanSessionDetail(
  state: PlanCardState,
  plan: AssignedPlan,
  session: AssignedSession,
  plansUi: PlansUiState,
): Markup {
  // Returns before the exercise editors are rendered, so the targets of a cancelled session can't
  // be edited here.
  if (isCancelled(session)) {
    const { cancelled } = sessionCancellationCopy[readinessLocale()]
    return html`
      <p class="muted">${cancelled} · ${formatCancellation(plan, session)}</p>
      ${renderCancelledPlanSessionContent(state, plan, session)}
      <div class="rows plan-edits">${renderAssignedSessionStatusAction(plan, session)}</div>`
  }
  // Both table functions are called with the same arguments, so the kind of session decides only
  // which one draws the table.
  const renderTable = isSessionLevelPlanUnit(session) ? renderUnifiedSessionPlanTable : renderPlanTable
  return html`
    ${renderTable(session, plan.day.notes)}
    <div class="rows plan-edits">
      ${renderCoachAssignedExerciseEditors(state, plan, session.blocks, plansUi)}
      ${renderAssignedSessionStatusAction(plan, session)}
    </div>`
}

/**
 * Returns the first match in the order of `day.sessions`, which can differ from the sorted order
 * on the screen. Blocks without exercises count as having no draft.
 */
function findSessionWithDraft(state: PlanCardState, plan: AssignedPlan): AssignedSession | undefined {
  return plan.day.sessions.find(({ blocks }) =>
    blocks.some(({ exercises }) => exercises?.some(exercise => hasExerciseDraft(state, plan, exercise))),
  )
}

/**
 * Puts "Отменена · " before the amount of work for a cancelled session, so the state can be read
 * while the session is collapsed.
 */
function describeSession(session: AssignedSession): string {
  return `${isCancelled(session) ? 'Отменена · ' : ''}${formatWorkCount(session.blocks)}`
}

/**
 * Any other status counts as not cancelled, including a missing one.
 */
function isCancelled(session: AssignedSession): boolean {
  return session.status === 'cancelled'
}
