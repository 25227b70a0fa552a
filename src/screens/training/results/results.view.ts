/*
 * Turns the app state into the markup for training results, with one path per role. The plans come
 * from a selector that depends on the role, lose the untouched sessions of archived plans and get
 * the current adaptation, in that order. An athlete's list then goes straight to the athlete
 * screen. For a coach the page is assembled here: athlete switch, head, contact stops, adaptation
 * card, review summary and the plans of the selected day. Nothing here changes the state; every
 * function returns new markup or a copied plan.
 */
import { formatDate } from '../../../lib/dates'
import { getActiveContactStopsOfAthlete } from '../../../lib/diary/contact-stops'
import { html, type Markup } from '../../../lib/markup'
import { getCoachContextAthlete, isCoachRole } from '../../../lib/selection'
import {
  getSessionExecution,
  hasActiveOrReportedBlocks,
  isActiveOrReportedPlan,
} from '../../../lib/training/day/block-executions'
import { isDayLoaded, isTeamLoaded } from '../../../lib/training/day-coverage'
import {
  applyMatchingAdaptedPlan,
  getCurrentMobileAdaptation,
  getMatchingAdaptedPlan,
} from '../../../lib/training/plans/plan-adaptation'
import { getExecutionDateOptions, type PlanDateOption } from '../../../lib/training/plans/plan-date-options'
import { countExercises, formatSessionCount } from '../../../lib/training/plans/plan-rows'
import {
  getAllAssignedPlansForAthlete,
  getAthleteExecutionPlans,
  getExecutionPlanGroups,
} from '../../../lib/training/plans/plan-selectors'
import type { AssignedPlan } from '../../../types/training'
import { renderCoachAthleteSwitchHeader } from '../../common/athlete-switch.view'
import { renderEmptyOrNotLoaded } from '../../common/not-loaded.view'
import { renderCoachContextScreenHead } from '../../common/screen-head.view'
import type { AppState } from '../../common/state'
import { renderContactStops } from '../contact-stops.view'
import { renderDayPicker } from '../day-select.view'
import type { PlansUiState } from '../plans-ui-state'
import { getSessionReportState } from '../report/session-report-state'
import { renderMobileAdaptationCard } from './adaptation-card.view'
import { renderAthleteExecutionScreen } from './athlete-execution.view'
import { renderCoachExecutionReviewSummary } from './execution-review-card.view'
import { renderExecutionPlanGroup } from './plan-day.view'

/** Renders the screen on which athletes report their training and coaches review it. */
export function renderResultsScreen(
  state: AppState,
  athleteId: string | null,
  plansUi: PlansUiState,
): Markup {
  const isCoach = isCoachRole(state.session.user?.role)
  const adaptedPlan = getCurrentMobileAdaptation(state)
  const assigned = isCoach
    ? getAllAssignedPlansForAthlete(state, athleteId)
    : getAthleteExecutionPlans(state, athleteId)
  // The order matters. Sessions are removed first, so that the filter can drop an archived plan
  // that has none left, unless the plan itself counts as active or reported. The adaptation comes
  // last, so both earlier steps judge the plan as it was assigned, not as today's readiness has
  // reduced it.
  const plans = assigned
    .map(plan => withoutUntouchedSessions(state, plan))
    .filter(plan => plan.day.sessions.length > 0 || isActiveOrReportedPlan(state, plan))
    .map(plan => applyMatchingAdaptedPlan(plan, adaptedPlan))
  if (!isCoach) return renderAthleteExecutionScreen(state, plans, plansUi)

  // A coach may have no athlete selected yet. The page stops here then, because the parts below
  // need an athlete. Whether the team is loaded decides between the empty text and the not-loaded
  // one.
  const athlete = getCoachContextAthlete(state, athleteId)
  if (!athlete) {
    return renderEmptyOrNotLoaded(
      state,
      isTeamLoaded(state),
      'Выберите спортсмена',
      'После выбора спортсмена здесь появится выполнение и дневник.',
    )
  }
  const { selectedDayDate } = state
  // Leaves out a contact stop if the selected day is before the report to which the coach responded.
  const stops = getActiveContactStopsOfAthlete(state, athlete.athleteId).filter(
    ({ entry }) => entry.entryDate <= selectedDayDate,
  )
  // Looks at the plans of all days, not just the selected one. On a day without a plan this stays
  // true as long as another day has a block, and the coach can still pick that other day.
  const hasDayPicker = plans.some(plan => plan.day.sessions.some(({ blocks }) => blocks.length > 0))
  return html`
    ${renderCoachAthleteSwitchHeader(state, athlete, { isScreenNamed: true })}
    ${renderCoachContextScreenHead(
      true,
      'Выполнение',
      athlete,
      html`${formatDate(selectedDayDate)} <span class="visually-hidden">· план/факт, отметки спортсмена и дневник</span>`,
      hasDayPicker,
    )}
    ${renderContactStops(stops, { isForCoach: true })}
    ${renderMobileAdaptationCard(getMatchingAdaptedPlan(adaptedPlan, athleteId, selectedDayDate), 'coach')}
    ${renderCoachExecutionReviewSummary(state, athleteId, selectedDayDate)}
    ${renderExecutionForm(state, plans, isDayLoaded(state, athleteId, selectedDayDate, 'plans'))}`
}

/**
 * Removes the sessions of an archived plan that were neither done nor reported, because nobody has to do them
 * any more. Returns other plans unchanged.
 */
function withoutUntouchedSessions(state: AppState, plan: AssignedPlan): AssignedPlan {
  if (plan.status !== 'archived') return plan
  // One sign is enough to keep a session: an active or reported block, or a report status other
  // than 'empty'. An archived plan with three sessions, of which one has a report, keeps that one.
  // If none has a sign, the list becomes empty and the caller's filter decides about the plan.
  const sessions = plan.day.sessions.filter(
    session =>
      hasActiveOrReportedBlocks(getSessionExecution(state, plan, session.id)) ||
      getSessionReportState(state, plan, session).status !== 'empty',
  )
  // Copies the plan and its day instead of assigning to them, because the plan passed in comes
  // from the app state.
  return { ...plan, day: { ...plan.day, sessions } }
}

/** Renders the plans of the selected day for the coach. */
export function renderExecutionForm(
  state: AppState,
  plans: readonly AssignedPlan[],
  isLoaded = true,
): Markup {
  const { selectedDayDate } = state
  const groups = getExecutionPlanGroups(plans)
  // Checks the groups of all days. Without any block there is no day to choose, so the placeholder
  // replaces the day picker too. A selected day that merely lacks a plan is handled further down,
  // below the picker.
  if (!groups.some(({ blockItems }) => blockItems.length > 0)) {
    return renderEmptyOrNotLoaded(
      state,
      isLoaded,
      'Нет блоков для результата',
      'Назначенный план появится после обновления данных.',
    )
  }
  // From here on `groups` feeds the choice of days and `shown` feeds the content. Building the
  // picker from `shown` would leave the coach no way to another day.
  const shown = groups.filter(({ plan }) => plan.day.dayDate === selectedDayDate)
  // The totals in the hidden header cover all plans of the selected day together: two plans with
  // one and two sessions give three sessions.
  const sessions = shown.flatMap(({ plan }) => plan.day.sessions)
  const blocks = sessions.flatMap(session => session.blocks)
  return html`
    <header class="visually-hidden">
      <h3>Дни по плану</h3>
      <p>Режим просмотра · ${formatDate(selectedDayDate)} · ${formatSessionCount(sessions.length)} · ${countExercises(blocks)} упражнений.</p>
    </header>
    ${renderExecutionDateFilter(getExecutionDateOptions(groups), selectedDayDate)}
    <div class="stack">${
      shown.length === 0
        ? renderEmptyOrNotLoaded(
            state,
            isLoaded,
            'На выбранную дату нет плана',
            'Выберите другой день из назначенного плана.',
          )
        : shown.map((group, index) => renderExecutionPlanGroup(state, group, index === 0, false))
    }</div>`
}

export function renderExecutionDateFilter(options: readonly PlanDateOption[], selectedDate: string): Markup {
  return renderDayPicker('Единый день', 'data-execution-date-filter', options, selectedDate)
}
