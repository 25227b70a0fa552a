/*
 * Builds the athlete's home screen: contact stops to acknowledge, the card for today and the next
 * competition. The card first works out from the loaded data and the queue what is certain about
 * the day, then passes these findings as flags to the readiness overview. Whether there is an
 * overview in turn decides what the card's heading shows, so that status and completion don't
 * appear twice. The functions only read the state and return markup, and the buttons name their
 * target screen in data attributes.
 */
import { readinessLocale } from '../../../lib/copy-language'
import { formatDate, formatDayRelativeLabel, todayValue } from '../../../lib/dates'
import { getCoachDiaryDisplayText } from '../../../lib/diary/coach-diary-response'
import {
  getActiveContactStops,
  getLatestCoachEntry,
  getUnacknowledgedContactStops,
} from '../../../lib/diary/contact-stops'
import { COACH_DIARY_RESPONSE_DECISION_LABELS } from '../../../lib/diary/diary-labels'
import { html, type Markup } from '../../../lib/markup'
import { readinessCopy } from '../../../lib/readiness/readiness.copy'
import {
  formatAthleteTodayRecommendation,
  formatReadinessFlags,
  formatReadinessStatus,
  getReadinessPriorityRows,
  getRecentReadinessEntriesForAthlete,
  hasScore,
} from '../../../lib/readiness/readiness-day'
import { restrictsTraining } from '../../../lib/readiness/readiness-policy-texts'
import { mobileReadinessReasonLabels } from '../../../lib/readiness/readiness-state'
import { formatAthleteInitials } from '../../../lib/text'
import {
  daysUntil,
  getCompetitionPlansForAthlete,
  getNextCompetitionPlan,
} from '../../../lib/training/competitions/competitions'
import { getExecutionDayStatusLabel, getStatusOfCounts } from '../../../lib/training/day/execution-status'
import { describeOpenBlockCount, formatCompletion } from '../../../lib/training/day/execution-texts'
import { isDayLoaded, isOutcomeKnown } from '../../../lib/training/day-coverage'
import { sessionCancellationCopy } from '../../../lib/training/plans/session-cancellation.copy'
import { findPendingReadiness } from '../../../sync/pending-readiness'
import type { ReadinessEntry, ReadinessFactorRow } from '../../../types/readiness'
import type { AssignedPlan, CompetitionPlan } from '../../../types/training'
import type { CoachDayData, PartialCoachDaySummary } from '../../../types/training-day'
import { renderDateBadge, renderScoreRing } from '../../common/badges.view'
import { canLoad, describeDayStatus, type LoadingState } from '../../common/not-loaded.view'
import type { AppState } from '../../common/state'
import { renderReadinessFactorRow } from '../../readiness/readiness-factor-row.view'
import {
  NEWER_ANSWERS_PENDING_MESSAGE,
  READINESS_PENDING_MESSAGE,
  renderReadinessTrendDots,
  renderReadinessTrendSvg,
} from '../../readiness/readiness-trend.view'
import { renderContactStops } from '../contact-stops.view'
import { getDayWithQueuedReports } from './day-with-queued-reports'

const MAX_SHOWN_FACTORS = 3

/**
 * Serves two cases: its texts go into the notice about missing answers, and it replaces the factor
 * rows if an entry exists but has no rows to show.
 */
const MISSING_ENTRY: ReadinessFactorRow = {
  label: 'Готовность',
  value: 'нет записи',
  detail: 'данные появятся после сохранения чек-ина',
  severity: 'watch',
}

type HomeState = Pick<AppState, 'data' | 'queue' | 'session'> & LoadingState

/**
 * Renders the first screen of an athlete. It always shows today, even if another day is selected on the other
 * screens.
 */
export function renderAthleteHomeScreen(state: HomeState, athleteId: string | null): Markup {
  // Read once, so that the heading and the card agree on the day even if midnight passes while
  // rendering.
  const today = todayValue()
  const nextStart = getNextCompetitionPlan(getCompetitionPlansForAthlete(state, athleteId))
  // The contact stops come before the card because they can forbid part of the training that the
  // card leads to. Without an athlete id, the card is left out.
  return html`
    <header class="screen-head">
      <h2>Главная</h2>
      <p>${formatDate(today)}${nextStart && html`<span class="visually-hidden"> · старт через ${daysUntil(nextStart.competitionStartDate)} дн.</span>`}</p>
    </header>
    ${renderContactStops(getUnacknowledgedContactStops(state))}
    ${athleteId && renderAthleteHomeCard(state, athleteId, today)}
    ${nextStart && renderAthleteNextStartCard(nextStart)}`
}

export function renderAthleteHomeCard(state: HomeState, athleteId: string, date: string): Markup {
  const isReadinessPending = findPendingReadiness(state, date) !== null
  const dayData = getDayWithQueuedReports(state, athleteId, date)
  const { plans, summary } = dayData
  // Can be null although `dayData` has an entry. The card then looks like one without answers,
  // with '-' as the score, because the old score may no longer hold.
  const readinessEntry = getValidReadiness(dayData, isReadinessPending)
  const status = describeDayStatus(state, dayData)
  // If this is false, no count is shown in the heading or in the overview. Otherwise reports that
  // are not loaded yet would look like training that wasn't done.
  const isKnown = isOutcomeKnown(state, dayData)
  // Plans that are present count as loaded, even if the coverage doesn't list the day.
  const arePlansLoaded = plans.length > 0 || isDayLoaded(state, athleteId, date, 'plans')
  // Shows the readiness overview also if the data can't be loaded, for example without a network, because the
  // athlete can still answer today's questions.
  const canShowReadiness = !canLoad(state) || isDayLoaded(state, athleteId, date, 'readiness')
  const cancelledNames = renderCancelledSessions(plans)
  // Needs both conditions, because a day without any sessions also has a count of 0 but was not
  // cancelled. With one open and one cancelled session this is false, and the heading lists the
  // cancelled name instead.
  const isWholeDayCancelled = cancelledNames !== null && summary.sessionCount === 0
  // Asks for answers only if it is certain that there are none: not while the readiness can still
  // be loaded, and not while answers wait in the queue.
  const isMissing = canShowReadiness && !readinessEntry && !isReadinessPending
  // Waits until both the readiness and the plans are settled. If nothing can be loaded, both
  // conditions hold at once, so the athlete gets the overview instead of waiting for data that
  // won't come.
  const overview =
    (canShowReadiness || readinessEntry || isReadinessPending) &&
    (arePlansLoaded || !canLoad(state)) &&
    renderAthleteTodayReadinessOverview(dayData, getRecentReadinessEntriesForAthlete(state, athleteId), {
      isReadinessPending,
      isOutcomeKnown: isKnown,
      isContactStopped: getActiveContactStops(state, date).length > 0,
    })
  // Shows the status only if the completion doesn't say the same. A day that isn't over is never "not done" in
  // the heading.
  const isStatusShown = !isKnown || isWholeDayCancelled
  // Status and completion are never visible together in the heading. The completion moves there
  // only if no overview shows it, for example while the readiness is still loading.
  const isCompletionShown = !isStatusShown && !overview
  // On an ordinary day with an overview and no cancellation, all three are false. The heading is
  // then only visually hidden, so its text stays in the markup.
  const isHeadShown = isStatusShown || isCompletionShown || cancelledNames !== null
  return html`<article class="card readiness-card home-card ${
    readinessEntry ? `readiness-${readinessEntry.status}` : 'is-missing-readiness'
  }">
    <header class="card-head ${!isHeadShown && 'visually-hidden'}">
      <div>
        <p class="visually-hidden">${formatDayRelativeLabel(date)}</p>
        <h3 class="${!isStatusShown && 'visually-hidden'}">${status}</h3>
        <p class="${!isCompletionShown && 'visually-hidden'}">${formatDate(date)}${isKnown && ` · выполнение ${formatCompletion(summary.completion)}`}</p>
        ${!isWholeDayCancelled && cancelledNames}
      </div>
      <strong class="card-figure visually-hidden">${readinessEntry?.score ?? '-'}</strong>
    </header>
    ${overview}
    ${renderLatestCoachEntry(state, athleteId, date)}
    <div class="actions">${renderActions(isMissing)}</div>
  </article>`
}

/**
 * Renders the next step first: the readiness questions if today's answers are missing, otherwise the training.
 */
function renderActions(isReadinessMissing: boolean): Markup {
  // Both branches lead to the same two screens and differ in which button is the primary one. Only
  // the request for missing answers also names the part of the readiness screen to go to.
  return isReadinessMissing
    ? html`
      <button class="primary-action" type="button" data-screen="readiness" data-screen-part="[data-readiness-form] summary">Заполнить готовность</button>
      <button class="secondary-action" type="button" data-screen="results">Открыть выполнение</button>`
    : html`
      <button class="primary-action" type="button" data-screen="results">Открыть выполнение</button>
      <button class="secondary-action" type="button" data-screen="readiness">Заполнить готовность</button>`
}

/** Renders the athlete's readiness, how much of today's training is done, and an advice for the day. */
export function renderAthleteTodayReadinessOverview(
  dayData: Pick<CoachDayData, 'readinessEntry'> & { summary: PartialCoachDaySummary },
  readinessEntries: readonly ReadinessEntry[],
  { isReadinessPending = false, isOutcomeKnown = true, isContactStopped = false } = {},
): Markup {
  const { summary } = dayData
  const { blockCount, exerciseCount } = summary
  // This line and the next must choose the same unit, or the count would mix exercises with
  // blocks. Exercises win as soon as there is one: a finished block with one exercise plus an open
  // block without any gives 1/1, not 1/2.
  const completedCount = exerciseCount > 0 ? summary.completedExerciseCount : summary.completedBlockCount
  const totalCount = exerciseCount || blockCount
  const detail = blockCount > 0 ? describeDayCompletion(summary) : 'нет тренировки'
  // The status that follows from the shown count alone. If `detail` says the same, it is visually
  // hidden: 0/1 needs no 'не выполнено' beside it. For 1/1 with an open block the two differ, so
  // the detail stays visible.
  const statusOfCounts = getExecutionDayStatusLabel(getStatusOfCounts({ completedCount, totalCount }))
  // Repeats the check of the home card, because `dayData` still contains the unfiltered entry.
  // That entry is needed below to choose between the two messages about waiting answers.
  const readinessEntry = getValidReadiness(dayData, isReadinessPending)
  // Doesn't ask the athlete again for answers that are still in the queue.
  const isMissing = !readinessEntry && !isReadinessPending
  const factors = readinessEntry ? getReadinessPriorityRows(readinessEntry).slice(0, MAX_SHOWN_FACTORS) : []
  // False if no entry has a score. The block for missing answers is then visually hidden as a
  // whole, because it would have nothing but its label to show.
  const trend =
    readinessEntries.some(hasScore) &&
    html`<div>
      <div class="visually-hidden">${renderReadinessTrendSvg(readinessEntries, 'readiness-trend-svg is-mini')}</div>
      ${renderReadinessTrendDots(readinessEntries)}
    </div>`
  // Hides the advice to train as planned if the coach has stopped contact training.
  const isOverruled = isContactStopped && readinessEntry && !restrictsTraining(readinessEntry.status)
  // Without an advice, the list of reasons above the factors stays visible, because the advice
  // that would name them is gone.
  const advice =
    !isOverruled && html`<p class="readiness-advice">${formatAthleteTodayRecommendation(readinessEntry)}</p>`
  // There are three cases: a valid entry, no answers at all, and answers that are still in the
  // queue. In the last case, the message depends on whether an older entry was withheld. A
  // restricting entry stays visible together with a note that newer answers are waiting.
  return html`
    <div class="stack readiness-overview">
      <div class="tile is-text">
        <span class="${(readinessEntry || isMissing) && 'visually-hidden'}">${readinessCopy[readinessLocale()].today}</span>
        ${
          readinessEntry
            ? html`
              <strong>${renderScoreRing(readinessEntry.score)} <span class="visually-hidden">·</span> <span>${formatReadinessStatus(readinessEntry.status)}</span></strong>
              <small class="${advice && areReasonsShown(readinessEntry, factors) && 'visually-hidden'}">${formatReadinessFlags(readinessEntry)}</small>
              ${isReadinessPending && html`<small>${NEWER_ANSWERS_PENDING_MESSAGE}</small>`}`
            : isMissing
              ? html`
              <strong><span>готовность не заполнена</span></strong>
              <small class="visually-hidden">заполни готовность до тренировки</small>`
              : html`<strong>${dayData.readinessEntry ? NEWER_ANSWERS_PENDING_MESSAGE : READINESS_PENDING_MESSAGE}</strong>`
        }
      </div>
      ${
        isOutcomeKnown &&
        html`<div class="progress-line">
          <span class="muted">Выполнение</span>
          ${totalCount > 0 && html`<span class="meter" style="--value: ${(completedCount / totalCount) * 100}"></span>`}
          <strong class="${totalCount === 0 && 'visually-hidden'}">${formatCompletion({ completedCount, totalCount })}</strong>
          <small class="${detail === statusOfCounts.toLowerCase() && 'visually-hidden'}">${detail}</small>
        </div>`
      }
    </div>
    ${
      isMissing
        ? html`<div class="${trend ? 'lines' : 'visually-hidden'}">
            <p class="kicker">${MISSING_ENTRY.label} <span class="visually-hidden">${MISSING_ENTRY.value} ${MISSING_ENTRY.detail}</span></p>
            ${trend}
            <p class="visually-hidden">${formatAthleteTodayRecommendation(null)}</p>
          </div>`
        : html`
          ${trend}
          ${readinessEntry && html`<div>${(factors.length > 0 ? factors : [MISSING_ENTRY]).map(renderReadinessFactorRow)}</div> ${advice}`}`
    }`
}

/** True if the advice, which names only two reasons, and the answers below it contain all reasons. */
function areReasonsShown(entry: ReadinessEntry, factors: readonly ReadinessFactorRow[]): boolean {
  // `factors` must be the shortened list that is really rendered. With the full list, a reason
  // could count as shown although its row was cut off.
  const texts = [formatAthleteTodayRecommendation(entry), ...factors.map(({ detail }) => detail)]
  // A reason counts as shown only if a text contains its label literally, including upper and
  // lower case. If the wording of the labels and the advice drifts apart, the list of reasons
  // becomes visible again, so nothing gets lost.
  return (
    entry.explanation.length === 0 ||
    mobileReadinessReasonLabels(entry, readinessLocale()).every(reason =>
      texts.some(text => text.includes(reason)),
    )
  )
}

/**
 * Returns the readiness entry of the day. While newer answers are in the queue, returns it only if it
 * restricts the training, otherwise null: the newer answers may report a fever.
 */
function getValidReadiness(
  { readinessEntry }: Pick<CoachDayData, 'readinessEntry'>,
  isReadinessPending: boolean,
): ReadinessEntry | null {
  // With newer answers in the queue, a green entry becomes null, while a yellow one stays because
  // its restriction is the more cautious choice. Without queued answers, the entry is returned
  // unchanged, also if it is null.
  return isReadinessPending && readinessEntry && !restrictsTraining(readinessEntry.status)
    ? null
    : readinessEntry
}

/** Renders the names of the cancelled sessions, or null if there are none. */
function renderCancelledSessions(plans: readonly AssignedPlan[]): Markup | null {
  // Collects the names across all plans of the day. Plans without a list of cancelled sessions add
  // nothing.
  const names = plans.flatMap(({ day }) => day.cancelledSessions ?? []).map(({ name }) => name)
  if (names.length === 0) return null
  return html`<strong>${sessionCancellationCopy[readinessLocale()].cancelled}: ${names.join(', ')}</strong>`
}

/**
 * Renders the latest entry of the coach. Returns null if it is a contact stop that the screen already shows
 * at the top.
 */
function renderLatestCoachEntry(state: HomeState, athleteId: string, date: string): Markup | null {
  const latest = getLatestCoachEntry(state, athleteId, date)
  // Compares by identity, so both functions have to return the same entry object from the state.
  // With copies, the contact stop would appear at the top and again in the card. Once it is
  // acknowledged, it may appear here.
  if (!latest || getUnacknowledgedContactStops(state, date).some(({ entry }) => entry === latest.entry))
    return null
  const { entry, isOfYesterday, response } = latest
  const day = isOfYesterday && 'Вчера: '
  // Only entries that contain a response have a decision. Together with the day this gives, for
  // example, 'Вчера: Обсудить лично. Утром к врачу', and a plain note of today is shown without
  // any prefix.
  const decision = response && `${COACH_DIARY_RESPONSE_DECISION_LABELS[response.decision]}. `
  return html`<div class="coach-message">
    <span class="initials" aria-hidden="true">${formatAthleteInitials(entry.coachName)}</span> <strong>${entry.coachName}</strong>
    <p class="quote">${decision ? html`<small>${day}${decision}</small>` : day}${getCoachDiaryDisplayText(entry.notes)}</p>
  </div>`
}

/**
 * Adds the number of open blocks to the status, for example 'частично · ещё 1 блок не выполнен'.
 * The filter drops an absent or empty part, so that no separator is left over.
 */
function describeDayCompletion({ completion, statusLabel }: PartialCoachDaySummary): string {
  return [statusLabel.toLowerCase(), completion && describeOpenBlockCount(completion)]
    .filter(Boolean)
    .join(' · ')
}

export function renderAthleteNextStartCard({
  competitionStartDate,
  competitionTitle,
}: Pick<CompetitionPlan, 'competitionStartDate' | 'competitionTitle'>): Markup {
  // On the day of the competition itself this shows 'через 0 дн.'. The full date is visually
  // hidden because the badge already shows the date.
  return html`<article class="card has-badge is-next">
    ${renderDateBadge(competitionStartDate)}
    <header class="card-head">
      <p class="kicker">Следующий старт</p>
      <h3>${competitionTitle}</h3>
      <p><span class="visually-hidden">${formatDate(competitionStartDate)} ·</span> <strong>через ${daysUntil(competitionStartDate)} дн.</strong></p>
    </header>
  </article>`
}
