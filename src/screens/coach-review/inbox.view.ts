/*
 * Shows the coach's inbox for the selected day. An opened report takes over the whole screen;
 * otherwise the reports of the day are summed up and listed as buttons. The ids on a button are
 * what `bindCoachReviewHooks` reads to open that report, which leads back here with a new state.
 * Since the day may be loaded only in part, the screen keeps "no reports" apart from "not known
 * yet".
 */
import type { CoachDiaryInboxSignal } from '../../lib/coach-review/inbox'
import { formatDate, formatTime } from '../../lib/dates'
import { formatAthleteDiaryRestriction } from '../../lib/diary/diary-texts'
import { html, type Markup } from '../../lib/markup'
import { formatAthleteInitials, truncateText } from '../../lib/text'
import { isTeamDayLoaded } from '../../lib/training/day-coverage'
import type { AthleteSessionDiary } from '../../types/diary'
import { renderCoachDayControl } from '../common/day-control.view'
import { describeNotLoaded, renderEmptyOrNotLoaded } from '../common/not-loaded.view'
import type { AppState } from '../common/state'
import { renderCoachDiaryInboxDetail } from './inbox-detail.view'
import { renderCoachDiaryInboxStatus } from './inbox-status.view'
import { findOpenReport, getReportsOfDay } from './open-report'

const MAX_COMMENT_LENGTH = 120

/**
 * Renders the list of the athletes' reports for the selected day, or the report that the coach has opened.
 */
export function renderCoachDiaryInboxScreen(state: AppState): Markup {
  const opened = findOpenReport(state)
  if (opened) return renderCoachDiaryInboxDetail(state, opened)
  const { selectedDayDate } = state
  const signals = getReportsOfDay(state)
  // Both plans and execution results must be loaded before an empty list can mean that there are
  // no reports.
  const isLoaded = isTeamDayLoaded(state, selectedDayDate, 'plans', 'execution')
  // With reports but incomplete data, the list is shown with a note that more may be missing. With
  // neither, the summary is left out, because its zeros would pass for a result.
  return html`
    <header class="screen-head">
      <h2>Входящие</h2>
      <p>${formatDate(selectedDayDate)} <span class="visually-hidden">· отчёты спортсменов и ответы тренера</span></p>
    </header>
    ${renderCoachDayControl(state, null)}
    ${(isLoaded || signals.length > 0) && renderSummary(signals)}
    ${
      signals.length > 0
        ? html`<section class="card rows" aria-label="Отчёты спортсменов">${signals.map(renderCoachDiaryInboxRow)}</section>
          ${!isLoaded && html`<p class="muted">${describeNotLoaded(state)}</p>`}`
        : renderEmptyOrNotLoaded(
            state,
            isLoaded,
            'Входящих отчётов нет',
            'За выбранный день спортсмены ещё не отправляли структурированные отчёты.',
          )
    }`
}

export function renderCoachDiaryInboxRow(signal: CoachDiaryInboxSignal): Markup {
  const { athleteId, athleteName, diary, id, priority, sessionName, status, updatedAt } = signal
  // An urgent report loses its highlight once it no longer waits for the coach, although its
  // priority is unchanged.
  const isUrgent = priority === 'urgent' && status === 'needs_response'
  // The hook needs both ids: the signal selects the report and the athlete becomes the selected
  // one. The initials are hidden from screen readers because the full name follows.
  return html`<button class="inbox-row ${isUrgent && 'is-urgent'}" type="button" data-keep="report ${id}" data-coach-inbox-signal="${id}" data-coach-inbox-athlete="${athleteId}">
    <span class="initials" aria-hidden="true">${formatAthleteInitials(athleteName)}</span>
    <span class="card-head">
      <strong>${athleteName}</strong> <time datetime="${updatedAt}">${formatTime(updatedAt)}</time>
      <span class="card-head"><span>${sessionName}</span> ${renderCoachDiaryInboxStatus(status)}</span>
      ${renderAthleteState(diary)}
    </span>
  </button>`
}

/**
 * Renders the reported restriction. Without one, renders the beginning of the comment, which may also mention
 * pain. Says that there are no restrictions only if both are missing.
 */
function renderAthleteState({ comment, restriction }: AthleteSessionDiary): Markup {
  // The restriction wins over the comment, so a long comment can't push it out of the row.
  if (restriction) return html`<strong>${formatAthleteDiaryRestriction(restriction)}</strong>`
  // An empty comment counts as none. A longer one is cut to the limit above, so a row stays short;
  // the full text is in the opened report.
  return comment
    ? html`<span>${truncateText(comment, MAX_COMMENT_LENGTH)}</span>`
    : html`<span class="muted">Новых ограничений не отмечено</span>`
}

/** Renders how many reports are open. Without any reports, the zeros are only for screen readers. */
function renderSummary(signals: readonly CoachDiaryInboxSignal[]): Markup {
  const count = (isCounted: (signal: CoachDiaryInboxSignal) => boolean) => signals.filter(isCounted).length
  const needsResponse = ({ status }: CoachDiaryInboxSignal) => status === 'needs_response'
  // The tiles overlap and needn't add up to the number of reports. Three reports that need a
  // response, one of them urgent, give 3 and 1. Acknowledged and informational reports appear in
  // no tile. A queued response counts as waiting for the athlete, since the coach has nothing left
  // to do.
  const tiles: [tone: string, label: string, count: number][] = [
    ['is-risk', 'нужен ответ', count(needsResponse)],
    ['is-watch', 'срочно', count(signal => needsResponse(signal) && signal.priority === 'urgent')],
    ['', 'ждём спортсмена', count(({ status }) => status === 'responded' || status === 'response_queued')],
  ]
  // A tile gets its tone only above zero, so that a count of 0 doesn't look like a warning.
  return html`<section class="card counts ${signals.length === 0 && 'visually-hidden'}" aria-label="Сводка входящих">${tiles.map(
    ([tone, label, value]) =>
      html`<div class="${value > 0 && tone}"><strong>${value}</strong> <span>${label}</span></div>`,
  )}</section>`
}
