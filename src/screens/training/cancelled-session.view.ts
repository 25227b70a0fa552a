/*
 * Renders cancelled training sessions as collapsible cards that show the reason and the results
 * that were already reported. The card list delegates the body of each card to a content renderer,
 * which takes the results from the session execution and renders the blocks that have one. A card
 * starts open for an athlete if there is a reason or an unsent report, and the separate check for
 * open cards has to use the same two conditions. An unsent report can be in the queue or still be
 * a draft, so both are searched.
 */
import { readinessLocale } from '../../lib/copy-language'
import { formatDate, formatDateTime } from '../../lib/dates'
import { html, type Markup } from '../../lib/markup'
import { type BlockExecution, getSessionExecution } from '../../lib/training/day/block-executions'
import { formatExerciseActualDetails } from '../../lib/training/day/execution-texts'
import { sessionCancellationCopy } from '../../lib/training/plans/session-cancellation.copy'
import { getQueuedReports } from '../../lib/training/report/queued-reports'
import { getExecutionSessionStoredNote } from '../../lib/training/report/session-notes'
import { getExerciseResult } from '../../lib/training/training-records'
import type { HasSnapshot } from '../../types/snapshot'
import type { AssignedPlan, AssignedSession, ExecutionResult } from '../../types/training'
import type { AppState } from '../common/state'
import { renderTrainingTextWithAbbreviationHints as renderTrainingText } from './abbreviation-hints'
import { renderExecutionSessionNoteField } from './diary-summary.view'
import { hasReportDraft } from './report/session-report-state'
import { renderExecutionExerciseReadonly } from './reported-blocks.view'

/**
 * Renders the cancelled sessions of a day without a button to restore them. Tells athletes if their report of
 * a cancelled session was not sent. For athletes, a card with this text or with the coach's reason is open.
 */
export function renderCancelledPlanSessions(state: HasSnapshot & HasQueue, plan: AssignedPlan): Markup {
  const { cancelled } = sessionCancellationCopy[readinessLocale()]
  const sessions = plan.day.cancelledSessions ?? []
  const isAthlete = state.session.user?.role === 'athlete'
  // A missing status revision counts as 0. The revision is part of `data-keep`, so the same
  // session gets a different value there once its revision changes. For users who aren't athletes,
  // no card is rendered open, whatever the reason or the queue contains.
  return html`${sessions.map(session => {
    const isUnsent = hasUnsentReport(state, plan, session)
    return html`<details
      class="card is-cancelled"
      ${isAthlete && (isUnsent || session.cancellationReason) && 'open'}
      data-keep="cancelled ${plan.id} ${session.id} ${session.statusRevision ?? 0}"
      data-assigned-plan-id="${plan.id}"
      data-cancelled-session="${session.id}"
      data-session-status-revision="${session.statusRevision ?? 0}"
    >
      <summary><span><strong>${cancelled} · ${session.name}</strong><br><small>${formatCancellation(plan, session)}</small></span></summary>
      <div class="stack">
        ${isUnsent && html`<p class="note is-warning" role="status">Ваш отчёт сохранён на телефоне, тренер его не видит. Его можно отправить, когда тренер восстановит тренировку.</p>`}
        ${renderCancelledPlanSessionContent(state, plan, session)}
      </div>
    </details>`
  })}`
}

/** True if the plan contains a cancelled session whose card is open for athletes. */
export function hasOpenCancelledSession(state: HasQueue, plan: AssignedPlan): boolean {
  // Must match the `open` condition in `renderCancelledPlanSessions`, or the answer won't fit the
  // cards on the screen. The role isn't checked here, so the result says nothing about what a
  // coach sees.
  return (plan.day.cancelledSessions ?? []).some(
    session => session.cancellationReason || hasUnsentReport(state, plan, session),
  )
}

type HasQueue = Pick<AppState, 'queue' | 'session'>

/**
 * One queued report for any block of the session is enough. The draft is looked up only if the
 * queue has none.
 */
function hasUnsentReport(state: HasQueue, plan: AssignedPlan, session: AssignedSession): boolean {
  const blockIds = session.blocks.map(({ id }) => id)
  return (
    getQueuedReports(state.queue, state.session.user?.id, plan.id, blockIds).length > 0 ||
    hasReportDraft(state, plan, session)
  )
}

/** Renders the reason for the cancellation, and what the athlete had reported of the session. */
export function renderCancelledPlanSessionContent(
  state: HasSnapshot,
  plan: AssignedPlan,
  session: AssignedSession,
): Markup {
  const copy = sessionCancellationCopy[readinessLocale()]
  // Blocks without a result are dropped, so an empty list means that nothing was reported and the
  // `noFacts` text appears instead.
  const blocks = getSessionExecution(state, plan, session.id).blocks.flatMap(execution =>
    execution.result ? renderBlockFacts(execution, execution.result) : [],
  )
  // The note belongs to the reported facts. If no block has a result, a stored note isn't shown,
  // even if it has text.
  const hasNote = blocks.length > 0 && getExecutionSessionStoredNote(state, plan.id, session) !== ''
  return html`
    ${session.cancellationReason && html`<p class="quote">${session.cancellationReason}</p>`}
    <p class="muted">${copy.noWork}</p>
    ${
      blocks.length > 0
        ? html`<div class="stack" data-cancelled-session-facts>
            <strong>${copy.facts}</strong>
            ${blocks}
            ${hasNote && renderExecutionSessionNoteField(state, plan, session)}
          </div>`
        : html`<p class="muted">${copy.noFacts}</p>`
    }`
}

/**
 * Returns the date of the session, who cancelled it and when: "18 мар. 2026 г. · Сергей Важенин · 17 мар.,
 * 20:15"
 */
export function formatCancellation(plan: AssignedPlan, session: AssignedSession): string {
  const { statusChangedAt, statusChangedBy } = session
  // An empty or missing name is replaced by the general word for the coach. A missing time is
  // filtered out below, so no separator is left at the end: "18 мар. 2026 г. · Сергей Важенин".
  const parts = [
    withoutLineBreaks(formatDate(plan.day.dayDate)),
    statusChangedBy || sessionCancellationCopy[readinessLocale()].coach,
    statusChangedAt && withoutLineBreaks(formatDateTime(statusChangedAt)),
  ]
  return parts.filter(Boolean).join(' · ')
}

/**
 * Keeps a date such as "18 мар. 2026 г." on one line by replacing its three spaces with no-break
 * spaces. The line can still wrap at the separators between the parts.
 */
const withoutLineBreaks = (date: string): string => date.replaceAll(' ', '\u00a0')

/**
 * Shows the values of the block first, then its exercises. An exercise without its own result is
 * left out, and a block without exercises shows only its own values.
 */
function renderBlockFacts(execution: BlockExecution, result: ExecutionResult): Markup {
  const { exercises, name } = execution.item.block
  return html`<div>
    <h4>${renderTrainingText(name)}</h4>
    <p>${formatExerciseActualDetails(result)}</p>
    ${exercises?.map(
      exercise =>
        getExerciseResult(result, exercise.id) && renderExecutionExerciseReadonly(exercise, execution),
    )}
  </div>`
}
