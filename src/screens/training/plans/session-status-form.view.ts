/*
 * Builds the form that switches one session between scheduled and cancelled. The hidden fields
 * carry the plan, the session, the wanted status and the revision the coach saw. The capture and
 * restore functions for session panels find this markup by its data attributes and field names, so
 * the two must change together.
 */
import { readinessLocale } from '../../../lib/copy-language'
import { formatDate } from '../../../lib/dates'
import { html, type Markup } from '../../../lib/markup'
import { sessionCancellationCopy } from '../../../lib/training/plans/session-cancellation.copy'
import { MAX_CANCELLATION_REASON_LENGTH } from '../../../lib/training/value-limits'
import type { AssignedPlan, AssignedSession } from '../../../types/training'
import { disableWhileBusy } from '../../common/busy-controls'
import { renderTrainingTextWithAbbreviationHints } from '../abbreviation-hints'

/** Renders the panel in which a coach cancels or restores one session. */
export function renderAssignedSessionStatusAction(plan: AssignedPlan, session: AssignedSession): Markup {
  const copy = sessionCancellationCopy[readinessLocale()]
  // A session with any other status, or none, gets the cancel variant.
  const isCancelled = session.status === 'cancelled'
  const label = isCancelled ? copy.restore : copy.cancel
  // A session without a revision counts as 0, which still passes the digits check that the panel
  // capture makes.
  const revision = session.statusRevision ?? 0
  // The reason field exists only when cancelling. The first button has no type and so submits the
  // form, while the back button needs `type="button"` to close the panel without submitting.
  return html`<details
    data-session-status-action="${session.id}"
    data-session-status-revision="${revision}"
  >
    <summary>${label}</summary>
    <form class="stack" data-assigned-session-status>
      <input type="hidden" name="assignedPlanId" value="${plan.id}">
      <input type="hidden" name="assignedSessionId" value="${session.id}">
      <input type="hidden" name="sessionStatus" value="${isCancelled ? 'scheduled' : 'cancelled'}">
      <input type="hidden" name="expectedRevision" value="${revision}">
      <p><strong>${isCancelled ? copy.confirmRestore : copy.confirmCancel}</strong><br>${formatDate(plan.day.dayDate)} · ${renderTrainingTextWithAbbreviationHints(session.name)}</p>
      <p class="muted">${copy.scope}</p>
      ${!isCancelled && html`<label>${copy.reason}<textarea name="reason" rows="2" maxlength="${MAX_CANCELLATION_REASON_LENGTH}"></textarea></label>`}
      <div class="actions">
        <button class="${isCancelled ? 'secondary-action' : 'danger-action'}" ${disableWhileBusy()}>${label}</button>
        <button class="secondary-action" type="button" data-session-status-back>${copy.back}</button>
      </div>
    </form>
  </details>`
}
