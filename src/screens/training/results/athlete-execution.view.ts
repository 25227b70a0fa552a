/*
 * Composes the athlete's screen for one day. The plans of the selected date are grouped first;
 * from these groups, the clock and the send queue, the code derives whether the day is an archive,
 * whether a plan still has unfinished work and which plans must be open. These answers then steer
 * the notices, the adaptation card, the watch section and the plan groups. Everything is computed
 * anew from the state at each call, and nothing is stored here. The smaller functions render the
 * date choice, the watch section, the summary of work and the empty day.
 */
import { readinessLocale } from '../../../lib/copy-language'
import { addDays, formatDate, formatDayRelativeLabel, isFirstHourOfDay, todayValue } from '../../../lib/dates'
import {
  getDeviceWorkoutLinksForDate,
  getDeviceWorkoutsForDate,
} from '../../../lib/device-health/day/device-health-day'
import { getActiveContactStops } from '../../../lib/diary/contact-stops'
import { html, type Markup } from '../../../lib/markup'
import { getReadinessEntryForDate } from '../../../lib/readiness/readiness-day'
import { hasCorrectableReport } from '../../../lib/training/day/block-executions'
import { isDayLoaded } from '../../../lib/training/day-coverage'
import {
  getCurrentMobileAdaptation,
  getMatchingAdaptedPlan,
} from '../../../lib/training/plans/plan-adaptation'
import { getPlanDateOptions, type PlanDateOption } from '../../../lib/training/plans/plan-date-options'
import { formatWorkCount } from '../../../lib/training/plans/plan-rows'
import { getExecutionPlanGroups, sortPlansForExecution } from '../../../lib/training/plans/plan-selectors'
import { sessionCancellationCopy } from '../../../lib/training/plans/session-cancellation.copy'
import { athleteExecutionSessionKey } from '../../../lib/training/report/execution-session-key'
import { getQueuedReportsOfPlan, getQueueStatus } from '../../../lib/training/report/queued-reports'
import { findPendingReadiness } from '../../../sync/pending-readiness'
import type { DeviceWorkout } from '../../../types/device-health'
import type { AssignedPlan } from '../../../types/training'
import type { ExecutionPlanGroup } from '../../../types/training-day'
import { renderEmpty } from '../../common/empty.view'
import { describeNotLoaded, renderEmptyOrNotLoaded } from '../../common/not-loaded.view'
import type { AppState } from '../../common/state'
import { renderDeviceHealthSyncActionButton } from '../../device-health/sync-button.view'
import { NEWER_ANSWERS_PENDING_MESSAGE } from '../../readiness/readiness-trend.view'
import { hasOpenCancelledSession } from '../cancelled-session.view'
import { renderContactStops } from '../contact-stops.view'
import { renderDayPicker } from '../day-select.view'
import { renderAthleteUnlinkedDeviceWorkouts } from '../device-workout-links.view'
import type { PlansUiState } from '../plans-ui-state'
import { hasReportDraft } from '../report/session-report-state'
import { renderMobileAdaptationCard } from './adaptation-card.view'
import { renderAthleteHistoryFooter } from './athlete-history.view'
import { renderExecutionPlanGroup } from './plan-day.view'

/** Renders the selected day of an athlete: the planned sessions and their reports. */
export function renderAthleteExecutionScreen(
  state: AppState,
  plans: readonly AssignedPlan[],
  plansUi: PlansUiState,
): Markup {
  const { data, session } = state
  const athleteId = session.user?.athleteId
  // A date chosen on this screen takes precedence over the day selected in the rest of the state.
  const selectedDate = state.executionDateFilter ?? state.selectedDayDate
  const groups = getExecutionPlanGroups(plans.filter(plan => plan.day.dayDate === selectedDate))
  const deviceWorkouts = getDeviceWorkoutsForDate(state, athleteId, selectedDate)
  const deviceWorkoutLinks = getDeviceWorkoutLinksForDate(state, athleteId, selectedDate)

  // `plans` can also contain plans from the history. Only those whose id is in this set count as
  // current.
  const currentIds = new Set(data.assignedPlans.map(plan => plan.id))
  const today = todayValue()
  // The notice makes sense only if an older saved entry for today exists. With a queued answer
  // alone there is nothing outdated to warn about.
  const areNewerAnswersPending =
    selectedDate === today &&
    getReadinessEntryForDate(state, athleteId, today) !== null &&
    findPendingReadiness(state, today) !== null
  // In the first hour after midnight, yesterday can still be reported: at 00:20 on 12 March this
  // is true for 11 March, but not for 10 March.
  const isYesterdayStillOpen = isFirstHourOfDay() && selectedDate === addDays(today, -1)
  const isCurrent = ({ plan }: ExecutionPlanGroup): boolean =>
    plan.status !== 'archived' && (isYesterdayStillOpen || currentIds.has(plan.id))
  // The dates are compared as text, which works because YYYY-MM-DD sorts by time. A day from today
  // on is an archive only if it has plans and none of them is current, so an empty today is not
  // one.
  const isArchive =
    (selectedDate < today && !isYesterdayStillOpen) || (groups.length > 0 && !groups.some(isCurrent))
  // True if the plan contains a refused report or a draft. The athlete can then still change a past day.
  const isUnfinished = ({ plan }: ExecutionPlanGroup): boolean =>
    getQueueStatus(getQueuedReportsOfPlan(state, plan)) === 'refused' ||
    plan.day.sessions.some(session => hasReportDraft(state, plan, session))
  // A plan on the screen proves that the day is known. Without one, the coverage must tell a day
  // without training from a day that has not been loaded, otherwise the header would report no
  // work too early.
  const isKnown = groups.length > 0 || isDayLoaded(state, athleteId, selectedDate, 'plans')
  // True if the plan contains a refused report, a draft or an open session card, which must stay visible.
  const mustBeOpen = (group: ExecutionPlanGroup): boolean =>
    isUnfinished(group) ||
    hasOpenCancelledSession(state, group.plan) ||
    group.plan.day.sessions.some(
      planned => athleteExecutionSessionKey(state, group.plan, planned) === state.executionOpenSessionKey,
    )

  // The first group is open in any case, the others only if `mustBeOpen` demands it.
  // `isHistorical` is decided for each group: if a day has one current and one archived plan,
  // `isArchive` is false and only the archived plan is historical. The read-only notice is left
  // out while a group is unfinished, because it would contradict the refused report or draft that
  // the athlete can still change.
  return html`
    <header class="screen-head">
      <h2>Выполнение заданий</h2>
      <p class="${groups.length > 0 && 'visually-hidden'}">${formatDayRelativeLabel(selectedDate)} · ${formatDate(selectedDate)} · ${isKnown ? describeWork(groups) : describeNotLoaded(state).toLowerCase()}</p>
    </header>
    ${selectedDate === today && renderContactStops(getActiveContactStops(state))}
    <section class="day-choice" aria-label="Выбор дня">
      ${renderAthleteExecutionDateFilter(getPlanDateOptions(sortPlansForExecution(plans)), selectedDate)}
    </section>
    <div class="lines" data-athlete-history-footer>${renderAthleteHistoryFooter(state, plansUi)}</div>
    ${isArchive && !groups.some(isUnfinished) && html`<p class="muted after-work">Архивный день доступен только для просмотра.${groups.some(({ plan }) => hasCorrectableReport(state, plan)) && ' Исправить факт может тренер.'}</p>`}
    ${areNewerAnswersPending && html`<p class="note is-stale">Готовность: ${NEWER_ANSWERS_PENDING_MESSAGE.toLowerCase()}</p>`}
    ${renderMobileAdaptationCard(
      getMatchingAdaptedPlan(getCurrentMobileAdaptation(state), athleteId, selectedDate),
      'athlete',
      areNewerAnswersPending,
    )}
    ${renderAthleteExecutionWorkoutSync(state, selectedDate, deviceWorkouts)}
    <div class="stack">${
      groups.length === 0
        ? renderEmptyDay(state, isKnown)
        : groups.map((group, index) =>
            renderExecutionPlanGroup(state, group, index === 0 || mustBeOpen(group), true, {
              deviceWorkouts,
              deviceWorkoutLinks,
              isHistorical: isArchive || !isCurrent(group),
            }),
          )
    }</div>
    ${renderAthleteUnlinkedDeviceWorkouts(deviceWorkouts, deviceWorkoutLinks)}`
}

/**
 * The picker offers only the days in `options`. The native date input next to it reaches any other
 * date, including days that are not loaded yet.
 */
export function renderAthleteExecutionDateFilter(
  options: readonly PlanDateOption[],
  selectedDate: string,
): Markup {
  return html`
    ${renderDayPicker('День тренировки', 'data-execution-date-filter', options, selectedDate)}
    <label class="date-button"><span class="visually-hidden">Открыть другую дату</span>
      <input type="date" value="${selectedDate}" data-athlete-execution-date>
    </label>
    ${selectedDate !== todayValue() && html`<button class="text-action" type="button" data-athlete-execution-today>Сегодня</button>`}`
}

export function renderAthleteExecutionWorkoutSync(
  state: Pick<AppState, 'isBusy' | 'isReadingDevice'>,
  selectedDate: string,
  workouts: readonly DeviceWorkout[],
): Markup {
  const isEmpty = workouts.length === 0
  const label = isEmpty ? 'Синхронизировать тренировку' : 'Обновить тренировку'
  // Sighted users get the short count. It is hidden from screen readers, which read the full
  // sentences in the visually hidden part instead, so that the number is not announced twice.
  return html`<section class="lines after-work" data-athlete-execution-workout-sync>
    <div class="muted">
      <h3>Тренировка с часов</h3>
      ${!isEmpty && html`<p aria-hidden="true">Загружено: ${workouts.length}</p>`}
      <div class="visually-hidden">
        <p>${describeWorkouts(workouts.length)}</p>
        <p>План и отметки выполнения не меняются автоматически.</p>
      </div>
    </div>
    ${renderDeviceHealthSyncActionButton(state, selectedDate, label, 'text-action')}
  </section>`
}

/**
 * A plan counts as cancelled only if no session remains and at least one was cancelled. A plan
 * with one cancelled and one remaining session is therefore summarised by its work.
 */
function describeWork(groups: readonly ExecutionPlanGroup[]): string {
  const isCancelled = ({ plan: { day } }: ExecutionPlanGroup): boolean =>
    day.sessions.length === 0 && (day.cancelledSessions ?? []).length > 0
  // `every` is true for an empty list, so without the length check a day without plans would be
  // described as cancelled.
  if (groups.length > 0 && groups.every(isCancelled)) {
    return sessionCancellationCopy[readinessLocale()].noActive
  }
  return formatWorkCount(groups.flatMap(group => group.blockItems.map(item => item.block)))
}

/**
 * Zero is worded as "not loaded yet", because an empty list doesn't prove that there was no
 * workout.
 */
function describeWorkouts(count: number): string {
  if (count === 0) return 'За выбранный день тренировки с часов ещё не загружены.'
  return count === 1
    ? 'За выбранный день загружена 1 тренировка. Её можно привязать к нужной сессии ниже.'
    : `За выбранный день загружено ${count} тренировок. Их можно привязать к нужным сессиям ниже.`
}

/**
 * Being offline is checked first: then the day can't be fetched, so the text points to the saved
 * days whatever `isLoaded` says. Online, `isLoaded` is passed on to choose between an empty day
 * and one that is not loaded.
 */
function renderEmptyDay(state: AppState, isLoaded: boolean): Markup {
  return state.isOnline
    ? renderEmptyOrNotLoaded(
        state,
        isLoaded,
        'На выбранную дату нет загруженной тренировки',
        'Выберите дату, чтобы загрузить этот день, или откройте историю. Если данные ещё загружаются, подождите немного.',
      )
    : renderEmpty(
        'На телефоне нет тренировки за эту дату',
        'Без интернета доступны только сохранённые дни. После подключения обновите выбранную дату.',
      )
}
