/*
 * Renders one plan of a day as a collapsible element with a headline and its sessions.
 * `renderExecutionPlanGroup` first calculates the facts about the day once, as a `PlanDay`, and
 * hands them to the athlete or the coach renderer. Both return a head and the sessions, which go
 * into the same frame together with the notes, the cancelled sessions and, for coach roles, the
 * diary form. The small helpers at the end word the facts for both heads. Nothing here changes the
 * state, but the result depends on the current date.
 */
import { readinessLocale } from '../../../lib/copy-language'
import { formatDate, formatDayRelativeLabel, todayValue } from '../../../lib/dates'
import { parseCoachDiaryResponse } from '../../../lib/diary/coach-diary-response'
import { html, type Markup } from '../../../lib/markup'
import { isCoachRole } from '../../../lib/selection'
import { getBlockExecutions, listIdsDoneByDevice } from '../../../lib/training/day/block-executions'
import { getExecutionDaySummary } from '../../../lib/training/day/execution-day-summary'
import { getDayStatusClass } from '../../../lib/training/day/execution-status'
import { formatCompletion, formatLoadValue } from '../../../lib/training/day/execution-texts'
import { isOutcomeKnown } from '../../../lib/training/day-coverage'
import { formatSessionCount, formatWorkCount } from '../../../lib/training/plans/plan-rows'
import { getAssignedPlansForDate } from '../../../lib/training/plans/plan-selectors'
import { sessionCancellationCopy } from '../../../lib/training/plans/session-cancellation.copy'
import { withQueuedReportsOfPlan } from '../../../lib/training/report/queued-reports'
import { getAssignedPlanById, getCoachDiaryEntriesForPlan } from '../../../lib/training/training-records'
import type { CoachDiaryEntry } from '../../../types/training'
import type { ExecutionDaySummary, ExecutionPlanGroup } from '../../../types/training-day'
import { describeDayStatus } from '../../common/not-loaded.view'
import { renderCancelledPlanSessions } from '../cancelled-session.view'
import { renderAssignedPlanDayNotes } from '../plan-table.view'
import {
  renderAthleteExecutionSession,
  type SessionCardOptions,
  type SessionCardState,
} from '../report/session-card.view'
import { renderCoachDiaryForm } from './coach-diary-form.view'
import { renderAthleteCoachDayNote } from './coach-responses.view'
import { renderExecutionDayAnalyticsCard } from './day-analytics.view'
import { renderReportedSession } from './reported-session.view'

interface PlanDay extends ExecutionPlanGroup {
  /** The coach's entries about this day, newest first. */
  entries: readonly CoachDiaryEntry[]
  /**
   * Calculated from the assigned plan, whereas `plan` and `blockItems` come from the group and can
   * be an adaptation, so their numbers can differ.
   */
  summary: ExecutionDaySummary
  /** The status from the summary, or a text that the data is not loaded yet. */
  status: string
  /**
   * While this is false, the heads show `status` in place of the completion, because an unfinished
   * count could be taken for training that was not done.
   */
  isKnown: boolean
  /**
   * True only if no block is left and at least one session was cancelled. A day that still has
   * blocks is not cancelled, and neither is an empty day without cancelled sessions.
   */
  isCancelled: boolean
  /** True if a device workout counts for exercises that the athlete has not reported. */
  isDoneByDevice: boolean
  /**
   * True for exactly one assigned plan on the date. Zero also gives false, and then nothing is
   * hidden as repeated.
   */
  isOnlyPlan: boolean
}

/**
 * Renders one day of a plan. Athletes get the forms to report its sessions, coaches see what was reported.
 */
export function renderExecutionPlanGroup(
  state: SessionCardState,
  group: ExecutionPlanGroup,
  isOpen: boolean,
  canSubmitExecution: boolean,
  options: SessionCardOptions = {},
): Markup {
  const { blockItems, plan } = group
  // Calculates the summary from the assigned plan, like all other screens, even if `plan` is today's
  // adaptation.
  const assigned = getAssignedPlanById(state, plan.id) ?? plan
  // Always counts today's queued reports, like the home screen, even if the coach has removed the plan.
  const isPast = options.isHistorical && plan.day.dayDate < todayValue()
  // Both conditions of `isPast` must hold to leave queued reports out: a historical view of today
  // still merges them, and so does a past day without `isHistorical`. The dates compare correctly
  // as text because they are written year first, such as 2026-03-10.
  const reported = isPast ? state : withQueuedReportsOfPlan(state, assigned)
  const entries = getCoachDiaryEntriesForPlan(state, plan.id)
  const summary = getExecutionDaySummary(reported, { plan: assigned }, entries)
  const { athleteId } = plan
  // The status text and `isKnown` are derived from this same object, so they judge the same plan
  // and summary.
  const outcome = { athleteId, date: plan.day.dayDate, plans: [plan], summary }
  const day: PlanDay = {
    ...group,
    entries,
    summary,
    status: describeDayStatus(state, outcome),
    isKnown: isOutcomeKnown(state, outcome),
    isCancelled: blockItems.length === 0 && Boolean(plan.day.cancelledSessions?.length),
    isDoneByDevice: getBlockExecutions(reported, assigned).some(
      execution => execution.isActive && listIdsDoneByDevice(execution).length > 0,
    ),
    isOnlyPlan: getAssignedPlansForDate(state, athleteId, plan.day.dayDate).length === 1,
  }
  // This flag selects the layout, while the diary form further down depends on the role of the
  // user. The two checks are independent.
  const parts = canSubmitExecution ? renderAthleteDay(state, day, options) : renderCoachDay(state, day)
  // Lets a plan that the user has opened stay open when the screen is rendered again.
  const keepAttribute = !isOpen && html`data-keep="plan-day ${plan.id}"`
  return html`<details class="plan-day ${!canSubmitExecution && 'is-reported'}" ${isOpen ? 'open' : keepAttribute} data-execution-plan-group>
    <summary>${parts.head}</summary>
    <div class="stack">
      ${renderAssignedPlanDayNotes(plan.day.notes)}
      ${parts.sessions}
      ${renderCancelledPlanSessions(state, plan)}
      ${isCoachRole(state.session.user?.role) && renderCoachDiaryForm(group, day.entries)}
    </div>
  </details>`
}

/**
 * The parts that differ between athletes and coaches. The frame around them is shared.
 */
interface PlanDayParts {
  /**
   * Goes into the `summary` element, so it stays visible while the plan is collapsed.
   */
  head: Markup
  /**
   * False if the coach cannot be shown a result yet. The notes and the cancelled sessions still
   * appear then.
   */
  sessions: Markup | false
}

/**
 * Renders the session cards even if the outcome is not known yet, unlike the coach's version. Only
 * the headline waits for the data.
 */
function renderAthleteDay(state: SessionCardState, day: PlanDay, options: SessionCardOptions): PlanDayParts {
  const { entries, isDoneByDevice, isKnown, isOnlyPlan, plan, summary } = day
  const { dayDate, sessions } = plan.day
  const { completedCount, totalCount } = summary.completion
  // Picks the newest plain comment: the entries are sorted newest first, and an entry that parses
  // as a response to a report is skipped. If only responses exist, this is null.
  const comment = entries.find(({ notes }) => !parseCoachDiaryResponse(notes)) ?? null
  const work = describeNoWork(day) ?? formatDayWork(day)
  // The check for a positive total also protects the division for the meter below. With 1 of 4
  // completed, the meter gets 25; with a total of 0, it is not rendered.
  const isCompletionShown = isKnown && totalCount > 0
  return {
    head: html`<span class="progress-line">
      <span>${formatDayRelativeLabel(dayDate)} <span class="visually-hidden">· ${formatDate(dayDate)}</span></span>
      ${isCompletionShown && html`<span class="meter" style="--value: ${(completedCount / totalCount) * 100}"></span>`}
      <small><span class="${isCompletionShown && isOnlyPlan && 'visually-hidden'}">${work} ·</span> ${
        isCompletionShown && isDoneByDevice
          ? html`${formatCompletion(summary.completion)} <span class="visually-hidden">отмечено</span> с учётом часов`
          : describeCompletion(day)
      }</small>
    </span>`,
    sessions: html`
      ${renderAthleteCoachDayNote(comment)}
      ${sessions.map(session => renderAthleteExecutionSession(state, plan, session, options))}`,
  }
}

/**
 * Renders the planned work, the status and the load in the head, and the analytics and reported
 * sessions below. Until the outcome is known, the chip has no status class, the actual load is
 * left out, and only the planned load remains.
 */
function renderCoachDay(state: SessionCardState, day: PlanDay): PlanDayParts {
  const { isCancelled, isKnown, isOnlyPlan, plan, status, summary } = day
  const { dayDate, label, sessions } = plan.day
  // Hides what the day picker and the summary of the day already show.
  const repeated = isKnown && isOnlyPlan && 'visually-hidden'
  // Today counts as before the training until there is a mark. A past day without marks does not,
  // so that its sessions show what was not done.
  const isBeforeTraining = !summary.hasExecutionMarks && dayDate >= todayValue()
  // Filtering drops an empty template name, so the text does not start with a separator.
  const parts = [plan.templateName, formatSessionCount(sessions.length)].filter(Boolean).join(' · ')
  // Holds a class name or false. The amount of work is hidden only if the completion is counted in
  // exercises; with another unit, the two numbers say different things and both stay visible.
  const isWorkRepeated = repeated && summary.completion.unit === 'exercise' && 'visually-hidden'
  const work =
    describeNoWork(day) ?? html`${parts} <span class="${isWorkRepeated}">· ${formatDayWork(day)}</span>`
  return {
    head: html`
      <span>
        <span class="${repeated}">${formatDate(dayDate)} · ${label}</span>
        <small>${work}</small>
        <small class="${repeated}"><span class="chip ${isKnown && getDayStatusClass(summary.status, dayDate)}">${status}</span> ${isKnown && `${describeCompletion(day)} · Факт нагрузки: ${formatLoadValue(summary.actualLoad)} · `}План: ${formatLoadValue(summary.plannedLoad)}</small>
      </span>
      ${isKnown && !isCancelled && html`<span class="figure ${repeated}">${formatCompletion(summary.completion)}</span>`}`,
    sessions:
      isKnown &&
      html`
      ${renderExecutionDayAnalyticsCard(state, plan, summary, !isOnlyPlan)}
      ${sessions.map(session => renderReportedSession(state, plan, session, isBeforeTraining))}`,
  }
}

/**
 * Returns null for a day that still stands, so that callers can fall back to the amount of work
 * with `??`.
 */
function describeNoWork({ isCancelled }: PlanDay): string | null {
  return isCancelled ? sessionCancellationCopy[readinessLocale()].noActive : null
}

/**
 * Checks the cancellation first, so a cancelled day gets its own text even before the data is
 * loaded. The coach's head calls this only for a known outcome, so the branch with the status
 * serves the athlete's head, where the text continues a line and is therefore in lower case.
 */
function describeCompletion({ isCancelled, isKnown, status, summary }: PlanDay): string {
  if (isCancelled) return sessionCancellationCopy[readinessLocale()].allCancelled
  return isKnown ? `${formatCompletion(summary.completion)} отмечено` : status.toLowerCase()
}

function formatDayWork({ blockItems }: PlanDay): string {
  return formatWorkCount(blockItems.map(({ block }) => block))
}
