import { readinessLocale } from '../../../lib/copy-language'
import { formatDate, formatDayRelativeLabel } from '../../../lib/dates'
import {
  getDeviceWorkoutLinksForDate,
  getDeviceWorkoutsForDate,
} from '../../../lib/device-health/device-health-day'
import { parseCoachDiaryResponse } from '../../../lib/diary/coach-diary-response'
import { html, type Markup } from '../../../lib/markup'
import { isCoachRole } from '../../../lib/selection'
import { getExecutionDaySummary } from '../../../lib/training/execution-day-summary'
import { getExecutionDisplayCompletion } from '../../../lib/training/execution-status'
import { formatLoadValue } from '../../../lib/training/execution-texts'
import {
  countExercises,
  countPlanDisplayUnits,
  formatAthleteExerciseCount,
  formatPlanUnitCount,
} from '../../../lib/training/plan-rows'
import { sessionCancellationCopy } from '../../../lib/training/session-cancellation.copy'
import { getCoachDiaryEntriesForPlan } from '../../../lib/training/training-records'
import type { CoachDiaryEntry } from '../../../types/training'
import type { ExecutionDisplayCompletion, ExecutionPlanGroup } from '../../../types/training-day'
import { renderCancelledPlanSessions } from '../cancelled-session.view'
import { renderAssignedPlanDayNotes } from '../plan-table.view'
import { renderAthleteCoachDayNote } from './coach-answers.view'
import { renderCoachDiaryForm } from './coach-diary-form.view'
import { renderExecutionDayAnalyticsCard } from './day-analytics.view'
import { renderReportedSession } from './reported-session.view'
import {
  renderAthleteExecutionSession,
  type SessionCardOptions,
  type SessionCardState,
} from './session-card.view'

interface PlanDay extends ExecutionPlanGroup {
  /** The coach's entries about this day, newest first. */
  entries: readonly CoachDiaryEntry[]
  completion: ExecutionDisplayCompletion
  isCancelled: boolean
}

/** One day of a plan: the athlete reports it session by session, a coach reads what was done of it. */
export function renderExecutionPlanGroup(
  state: SessionCardState,
  group: ExecutionPlanGroup,
  isOpen: boolean,
  canSubmitExecution: boolean,
  options: Partial<SessionCardOptions> = {},
): Markup {
  const { blockItems, plan } = group
  const day: PlanDay = {
    ...group,
    entries: getCoachDiaryEntriesForPlan(state, plan.id),
    completion: getExecutionDisplayCompletion(state, plan, canSubmitExecution),
    isCancelled: blockItems.length === 0 && Boolean(plan.day.cancelledSessions?.length),
  }
  const { dayDate, notes } = plan.day
  const cardOptions: SessionCardOptions = {
    isHistorical: options.isHistorical ?? false,
    deviceWorkouts: options.deviceWorkouts ?? getDeviceWorkoutsForDate(state, plan.athleteId, dayDate),
    deviceWorkoutLinks:
      options.deviceWorkoutLinks ?? getDeviceWorkoutLinksForDate(state, plan.athleteId, dayDate),
  }
  const parts = canSubmitExecution
    ? renderAthleteDay(state, day, cardOptions)
    : renderCoachDay(state, day, cardOptions)
  return html`<details class="plan-day" ${isOpen && 'open'} data-execution-plan-group>
    <summary>${parts.head}</summary>
    <div class="stack">
      ${renderAssignedPlanDayNotes(notes)}
      ${parts.sessions}
      ${renderCancelledPlanSessions(state, plan)}
      ${isCoachRole(state.session.user?.role) && renderCoachDiaryForm(group, day.entries)}
    </div>
  </details>`
}

interface PlanDayParts {
  head: Markup
  sessions: Markup
}

function renderAthleteDay(state: SessionCardState, day: PlanDay, options: SessionCardOptions): PlanDayParts {
  const { entries, plan } = day
  const { dayDate, sessions } = plan.day
  const comment = entries.find(({ notes }) => !parseCoachDiaryResponse(notes)) ?? null
  const work = describeNoWork(day) ?? formatAthleteExerciseCount(countDayExercises(day))
  return {
    head: html`<span>${formatDayRelativeLabel(dayDate)} · ${formatDate(dayDate)} <small>${work} · ${describeCompletion(day)}</small></span>`,
    sessions: html`
      ${renderAthleteCoachDayNote(comment)}
      ${sessions.map(session => renderAthleteExecutionSession(state, plan, session, options))}`,
  }
}

function renderCoachDay(state: SessionCardState, day: PlanDay, options: SessionCardOptions): PlanDayParts {
  const { completion, entries, isCancelled, plan } = day
  const { dayDate, label, sessions } = plan.day
  const summary = getExecutionDaySummary(state, day, entries)
  const units = formatPlanUnitCount(countPlanDisplayUnits(plan))
  const parts = [plan.templateName, units, `${countDayExercises(day)} упр.`]
  const work = describeNoWork(day) ?? parts.filter(Boolean).join(' · ')
  return {
    head: html`
      <span>
        ${formatDate(dayDate)} · ${label}
        <small>${work}</small>
        <small><span class="chip is-${summary.status}">${summary.statusLabel}</span> ${describeCompletion(day)} · Факт нагрузки: ${formatLoadValue(summary.actualLoad)} · План: ${formatLoadValue(summary.plannedLoad)}</small>
      </span>
      ${!isCancelled && html`<span class="figure">${completion.completedCount}/${completion.totalCount}</span>`}`,
    sessions: html`
      ${renderExecutionDayAnalyticsCard(summary, completion)}
      ${sessions.map(session => renderReportedSession(state, plan, session, options.deviceWorkoutLinks))}`,
  }
}

function describeNoWork({ isCancelled }: PlanDay): string | null {
  return isCancelled ? sessionCancellationCopy[readinessLocale()].noActive : null
}

function describeCompletion({ completion, isCancelled }: PlanDay): string {
  return isCancelled
    ? sessionCancellationCopy[readinessLocale()].allCancelled
    : `${completion.completedCount}/${completion.totalCount} отмечено`
}

function countDayExercises({ blockItems }: PlanDay): number {
  return countExercises(blockItems.map(({ block }) => block))
}
