import { formatDayRelativeLabel, formatShortDate } from '../../../lib/dates'
import { html, type Markup } from '../../../lib/markup'
import { getSelectedAthlete } from '../../../lib/selection'
import { getCoachDayCleanSummary } from '../../../lib/training/day/coach-day-data'
import { isTodayStillOpen } from '../../../lib/training/day/execution-status'
import {
  formatCoachTodayLoadDelta,
  formatCoachTodayPlanCount,
  formatCoachTodayPlanNames,
  formatCompletion,
  formatExecutionDisplayBreakdown,
  formatLoadValue,
} from '../../../lib/training/day/execution-texts'
import { isOutcomeKnown, isTeamLoaded } from '../../../lib/training/day-coverage'
import { renderCoachAthleteSwitchHeader } from '../../common/athlete-switch.view'
import { describeDayStatus, type LoadingState, renderEmptyOrNotLoaded } from '../../common/not-loaded.view'
import { renderPrescriptionChanges } from '../../common/prescription-changes.view'
import type { AppState } from '../../common/state'
import { renderCoachAthleteReadinessOverview } from './readiness-overview.view'

/**
 * Renders the data of a single athlete for a coach: the selected athlete, or else the first one of the team.
 * Shows the readiness, the selected day and the exercises that a coach has changed.
 */
export function renderAthletesScreen(state: AppState): Markup {
  const athlete = getSelectedAthlete(state) ?? state.data.athletes[0]
  if (!athlete) {
    return renderEmptyOrNotLoaded(
      state,
      isTeamLoaded(state),
      'Спортсменов пока нет',
      'Обновите данные или назначьте спортсменов на сайте.',
    )
  }
  const { athleteId } = athlete
  return html`
    ${renderCoachAthleteSwitchHeader(state, athlete)}
    ${renderCoachAthleteReadinessOverview(state, athleteId)}
    ${renderCoachAthleteDayBrief(state, athleteId)}
    ${renderPrescriptionChanges(state, athleteId)}`
}

/** Renders the plan, completion and load of the selected day. */
export function renderCoachAthleteDayBrief(
  state: Pick<AppState, 'data' | 'selectedDayDate'> & LoadingState,
  athleteId: string,
): Markup {
  const { selectedDayDate } = state
  const dayData = getCoachDayCleanSummary(state, athleteId, selectedDayDate)
  const { coachNote, latestDiaryEntry, summary } = dayData
  const status = describeDayStatus(state, dayData)
  const isOutcomeLoaded = isOutcomeKnown(state, dayData)
  // Hides the status and the completion in the heading while today has no results.
  const isStillOpen = isOutcomeLoaded && isTodayStillOpen(summary, selectedDayDate)
  const completion = formatCompletion(summary.completion)
  const load = `${formatLoadValue(summary.actualLoad)} / ${formatLoadValue(summary.plannedLoad)}`
  return html`<section class="card">
    <header class="card-head">
      <div>
        <p class="kicker visually-hidden">День спортсмена</p>
        <h3>${formatDayRelativeLabel(selectedDayDate)} · ${formatShortDate(selectedDayDate)}</h3>
        <p class="${isStillOpen && 'visually-hidden'}">${status.toLowerCase()}</p>
      </div>
      ${isOutcomeLoaded && html`<strong class="card-figure ${isStillOpen && 'visually-hidden'}">${completion}</strong>`}
    </header>
    ${
      isOutcomeLoaded &&
      html`<dl class="rows">
        ${renderCoachAthleteBriefMetric('План на день', formatCoachTodayPlanCount(summary), formatCoachTodayPlanNames(summary), { isValueHidden: summary.planCount === 1 })}
        ${renderCoachAthleteBriefMetric('Выполнение', completion, formatExecutionDisplayBreakdown(summary.completion), { isValueHidden: !isStillOpen, isDetailHidden: isStillOpen })}
        ${renderCoachAthleteBriefMetric('Нагрузка', load, formatCoachTodayLoadDelta(summary), { isDetailHidden: isStillOpen })}
      </dl>`
    }
    <p class="muted"><span class="${!latestDiaryEntry && 'visually-hidden'}">Комментарий:</span> ${coachNote}</p>
  </section>`
}

/** Renders a row of the day. Hide its value or its detail if the card also shows the same fact elsewhere. */
function renderCoachAthleteBriefMetric(
  label: string,
  value: string,
  detail: string,
  { isDetailHidden = false, isValueHidden = false } = {},
): Markup {
  return html`<div class="row"><dt>${label}</dt> <dd><span class="${isValueHidden && 'visually-hidden'}">${value}</span> <small class="${isDetailHidden && 'visually-hidden'}">${detail}</small></dd></div>`
}
