/*
 * Turns an athlete's competition plans into the calendar screen: a head with counts, the past and
 * coming competitions and, for a coach, a form for results. The screen derives the competitions
 * from the plans and passes both down, because a row takes its priority and countdown from the
 * plan. Two dates are therefore in play: the competition's first day, which is shown on the row
 * and opened by a coach, and the athlete's own start, which decides between past and coming. The
 * markup depends only on the arguments, the imported helpers and today's date.
 */
import { formatDate, todayValue } from '../../../lib/dates'
import { html, type Markup } from '../../../lib/markup'
import { numberInput } from '../../../lib/number-fields'
import { getCoachContextAthlete, isCoachRole } from '../../../lib/selection'
import {
  COMPETITION_RESULT_LIMITS,
  findCompetitionToReport,
  formatCompetitionDistance,
  getCompetitionPlansForAthlete,
  getNextCompetitionPlan,
  getPlannedCompetitions,
  MAX_RESULT_NOTE_LENGTH,
} from '../../../lib/training/competitions/competitions'
import { areCompetitionsLoaded, isTeamLoaded } from '../../../lib/training/day-coverage'
import type { Competition, CompetitionPlan } from '../../../types/training'
import { renderCoachAthleteSwitchHeader } from '../../common/athlete-switch.view'
import { renderDateBadge } from '../../common/badges.view'
import { disableWhileBusy, renderSaveLabel } from '../../common/busy-controls'
import { describeNotLoaded, type LoadingState, renderEmptyOrNotLoaded } from '../../common/not-loaded.view'
import { renderCoachContextScreenHead } from '../../common/screen-head.view'
import type { AppState } from '../../common/state'

const MAX_SHOWN_COMPETITIONS = 30

/**
 * Renders the competitions for which an athlete has a plan. A coach can open the day of a competition and
 * enter its results.
 */
export function renderCalendarScreen(
  state: Pick<AppState, 'data' | 'isBusy' | 'selectedAthleteId' | 'session'> & LoadingState,
  athleteId: string | null,
): Markup {
  const isCoach = isCoachRole(state.session.user?.role)
  // Stays null for an athlete, who sees their own calendar and needs no selection. Only a coach
  // without a selected athlete gets the prompt below.
  const athlete = isCoach ? getCoachContextAthlete(state, athleteId) : null
  if (isCoach && !athlete) {
    return renderEmptyOrNotLoaded(
      state,
      isTeamLoaded(state),
      'Выберите спортсмена',
      'После выбора спортсмена здесь появятся его старты и календарные планы.',
    )
  }
  const plans = getCompetitionPlansForAthlete(state, athleteId)
  const competitions = getPlannedCompetitions(state, plans)
  const isLoaded = areCompetitionsLoaded(state, athleteId)
  // Numbers are shown once loading is complete or at least one competition is present. With none
  // present and loading incomplete, the head describes that state, because a zero would look like
  // a real result. The counts are taken before the list is cut to `MAX_SHOWN_COMPETITIONS`.
  const counts =
    isLoaded || competitions.length > 0
      ? `${competitions.length} соревнований · ${plans.length} планов старта`
      : describeNotLoaded(state)
  return html`
    ${athlete && renderCoachAthleteSwitchHeader(state, athlete, { isScreenNamed: true })}
    ${renderCoachContextScreenHead(isCoach, 'Календарь', athlete, counts)}
    ${
      competitions.length === 0
        ? renderEmptyOrNotLoaded(state, isLoaded, 'Календарь пуст', 'Обновите данные с сервера.')
        : renderCompetitions(competitions.slice(0, MAX_SHOWN_COMPETITIONS), plans, isCoach)
    }
    ${isCoach && renderCompetitionResultForm(plans, state.isBusy)}`
}

/**
 * Offers the plan that `findCompetitionToReport` picks, or renders nothing if it picks none. The
 * select still lists all given plans, so the coach can report another start. The field names must
 * match those that `readCompetitionResult` reads. The `data-keep` name contains the id of the
 * offered plan, so it changes when another start is offered.
 */
export function renderCompetitionResultForm(
  plans: readonly CompetitionPlan[],
  isBusy = false,
): Markup | null {
  const offered = findCompetitionToReport(plans)
  if (!offered) return null
  const { athleteId, id: offeredId } = offered
  return html`<form class="card" data-competition-result-form="${athleteId}">
    <h3>Результаты соревнований</h3>
    <div class="fields">
      <label class="is-wide">Старт<select name="competitionPlanId" data-keep="start of ${athleteId}, ${offeredId} offered">
        ${plans.map(({ id, competitionTitle }) => html`<option value="${id}" ${id === offeredId && 'selected'}>${competitionTitle}</option>`)}
      </select></label>
      <label>Место<input name="finalPlace" ${numberInput(COMPETITION_RESULT_LIMITS.finalPlace)}></label>
      <label>Схваток<input name="matchesCount" ${numberInput(COMPETITION_RESULT_LIMITS.matchesCount)}></label>
      <label>Вес на взвешивании<input name="weightAtWeighIn" ${numberInput(COMPETITION_RESULT_LIMITS.weightAtWeighIn)}></label>
      <label>Вес после<input name="weightAfter" ${numberInput(COMPETITION_RESULT_LIMITS.weightAfter)}></label>
      <label class="is-wide">Выступление<textarea name="performanceNotes" rows="3" maxlength="${MAX_RESULT_NOTE_LENGTH}"></textarea></label>
      <label class="is-wide">Заметки тренера<textarea name="coachNotes" rows="3" maxlength="${MAX_RESULT_NOTE_LENGTH}"></textarea></label>
    </div>
    <button class="primary-action" ${disableWhileBusy(isBusy)}>${renderSaveLabel('competition-result', 'Сохранить результат')}</button>
  </form>`
}

/**
 * Renders the past competitions, then the coming ones, so that the markup is sorted by date. CSS moves the
 * past competitions to the end.
 */
function renderCompetitions(
  competitions: readonly Competition[],
  plans: readonly CompetitionPlan[],
  isCoach: boolean,
): Markup {
  const nextId = getNextCompetitionPlan(plans)?.competitionId
  // Dates are compared as text, which works because year, month and day stand in this order. With
  // today at 2026-03-11, a competition from 2026-03-10 is coming if the athlete's plan starts on
  // 2026-03-12, and past if the plan starts on 2026-03-10. Without a plan, the first day counts.
  // The next start is excluded, whatever its date.
  const isPast = ({ id, startDate }: Competition) =>
    (findPlan(plans, id)?.competitionStartDate ?? startDate) < todayValue() && id !== nextId
  const past = competitions.filter(isPast)
  // Uses the negated test, so that a competition lands in exactly one section and both sections
  // keep the given order.
  const coming = competitions.filter(competition => !isPast(competition))
  const renderRows = (shown: readonly Competition[]) =>
    html`<div class="card rows">${shown.map(competition =>
      renderCompetition(competition, plans, isCoach, competition.id === nextId),
    )}</div>`
  return html`<div class="stack starts">
    ${past.length > 0 && html`<section class="stack is-past"><h3 class="section-head">Прошедшие</h3>${renderRows(past)}</section>`}
    ${coming.length > 0 && renderRows(coming)}
  </div>`
}

/**
 * Renders one competition. The countdown uses the start date of the athlete's own plan, which can differ from
 * the first day of the competition.
 */
function renderCompetition(
  { id, ageGroup, location, startDate, title }: Competition,
  plans: readonly CompetitionPlan[],
  isCoach: boolean,
  isNext: boolean,
): Markup {
  const plan = findPlan(plans, id)
  const state = `is-linked${isNext ? ' is-next' : ''}`
  const content = html`${renderDateBadge(startDate)}
    <span>
      <span class="visually-hidden">${formatDate(startDate)}</span>
      <strong>${title}</strong>
      <small>${[location, ageGroup].filter(Boolean).join(' · ')}</small>
      <small>План: ${plan?.priority} · <strong>${formatCompetitionDistance(plan?.competitionStartDate)}</strong></small>
    </span>`
  // Only a coach gets a button. Its two data attributes are what `bindCalendarHooks` reads on a
  // click, so they must be renamed together with the hook.
  return isCoach
    ? html`<button
        class="row has-badge ${state}"
        type="button"
        data-coach-open-day="${startDate}"
        data-coach-open-screen="athletes"
      >${content}</button>`
    : html`<div class="row has-badge ${state}">${content}</div>`
}

function findPlan(plans: readonly CompetitionPlan[], id: string): CompetitionPlan | undefined {
  // If several plans name the same competition, the first one in the list supplies the date and
  // the priority.
  return plans.find(({ competitionId }) => competitionId === id)
}
