/*
 * Renders what an athlete reported for a session, without any form to report it.
 * `renderReportedSession` draws the card and chooses between a table with an entry for each block
 * and `renderExecutionUnifiedSession`, for a session that is reported as a whole. Both ways read
 * the same session execution and pass on or use `isBeforeTraining`.
 */
import { formatAthleteSessionDiaryForCoach } from '../../../lib/diary/diary-texts'
import { html, type Markup } from '../../../lib/markup'
import { getSessionExecution } from '../../../lib/training/day/block-executions'
import { getDayStatusClass, getExecutionDayStatusLabel } from '../../../lib/training/day/execution-status'
import { isSessionLevelPlanUnit } from '../../../lib/training/plans/plan-rows'
import { getExecutionSessionStoredNote } from '../../../lib/training/report/session-notes'
import type { HasSnapshot } from '../../../types/snapshot'
import type { AssignedPlan, AssignedSession } from '../../../types/training'
import { renderTrainingTextWithAbbreviationHints } from '../abbreviation-hints'
import { renderExecutionSessionNoteField } from '../diary-summary.view'
import { renderUnifiedSessionPlanTable } from '../plan-table.view'
import { renderExecutionBlockReadonly } from '../reported-blocks.view'

/**
 * Renders one session for the coach: what was planned and done, then the athlete's diary. `isBeforeTraining`
 * hides that nothing was done yet.
 */
export function renderReportedSession(
  state: HasSnapshot,
  plan: AssignedPlan,
  session: AssignedSession,
  isBeforeTraining = false,
): Markup {
  // The note field is rendered only if a note is stored, so a session without one gets no empty
  // field. The `data-execution-session` attribute marks the card, and the tests count sessions by
  // it.
  return html`<section class="card reported-session" data-execution-session>
    <h4>${renderTrainingTextWithAbbreviationHints(session.name)}</h4>
    ${
      isSessionLevelPlanUnit(session)
        ? renderExecutionUnifiedSession(state, plan, session, isBeforeTraining)
        : html`<table class="plan-table">
            <thead class="visually-hidden"><tr><th scope="col">Блок</th><th scope="col">Объём</th></tr></thead>
            ${getSessionExecution(state, plan, session.id).blocks.map(execution => renderExecutionBlockReadonly(execution, isBeforeTraining))}
          </table>`
    }
    ${getExecutionSessionStoredNote(state, plan.id, session) && renderExecutionSessionNoteField(state, plan, session)}
  </section>`
}

/** Renders a session that is trained and reported as a whole. */
export function renderExecutionUnifiedSession(
  state: HasSnapshot,
  plan: AssignedPlan,
  session: AssignedSession,
  isBeforeTraining = false,
): Markup {
  // The status here belongs to the whole session, while each entry in `blocks` has its own.
  const { blocks, status } = getSessionExecution(state, plan, session.id)
  // Takes the first note that is not blank. Blocks without a result give undefined and are
  // skipped: for no result, "  " and "Легко", the note is "Легко".
  const note = blocks.map(({ result }) => result?.notes.trim()).find(Boolean)
  // A null status marks a block that the report does not cover. If "strength" has a result and
  // "Спринты" has none, the coach reads that "Спринты" is not part of the report.
  const notReported = blocks.filter(execution => execution.status === null).map(({ item }) => item.block.name)
  // Before the training, the status stays in the page for screen readers and is only hidden
  // visually. The note is rendered for screen readers too.
  return html`<div class="stack is-${status}">
    <div class="card-head ${isBeforeTraining && 'visually-hidden'}">
      <p class="visually-hidden">${session.blocks.length} строк плана сохраняются как одна сессия</p>
      <span class="chip ${getDayStatusClass(status, plan.day.dayDate)}">${getExecutionDayStatusLabel(status, plan.day.dayDate)}</span>
    </div>
    ${renderUnifiedSessionPlanTable(session, plan.day.notes)}
    ${notReported.length > 0 && html`<p>Не входит в отчёт: ${notReported.join(', ')}</p>`}
    ${note && html`<p class="visually-hidden">${formatAthleteSessionDiaryForCoach(note)}</p>`}
  </div>`
}
