/*
 * Builds the page of a single report, from the way back to the inbox down to the response area.
 * The diary in the signal supplies the facts of the session, and the readiness entry is looked up
 * in the state for the same athlete and date. The response area receives the busy flag and the
 * draft from the state. Throughout, an unanswered question must look different from an answer of
 * zero or "no", so the code compares with null instead of testing for truth.
 */
import type { CoachDiaryInboxSignal } from '../../lib/coach-review/inbox'
import { readinessLocale } from '../../lib/copy-language'
import { formatDate, formatDateTime, formatTime } from '../../lib/dates'
import {
  formatAthleteDiaryBlockers,
  formatAthleteDiaryRestriction,
  formatAthleteDiarySuccesses,
  formatDiaryCompletion,
} from '../../lib/diary/diary-texts'
import { html, type Markup } from '../../lib/markup'
import { readinessCopy } from '../../lib/readiness/readiness.copy'
import { formatReadinessNumber, getReadinessEntryForDate, hasScore } from '../../lib/readiness/readiness-day'
import { formatReadinessTiming } from '../../lib/readiness/readiness-timing'
import type { AthleteSessionDiary } from '../../types/diary'
import type { ReadinessEntry } from '../../types/readiness'
import { renderScoreRing } from '../common/badges.view'
import type { AppState } from '../common/state'
import { renderCoachInboxDecisionArea } from './inbox-decision.view'
import { renderCoachDiaryInboxStatus } from './inbox-status.view'

/**
 * Renders one report with everything that the coach needs for a response: how the training session went, and
 * the athlete's readiness on that day.
 */
export function renderCoachDiaryInboxDetail(state: AppState, signal: CoachDiaryInboxSignal): Markup {
  const { athleteId, athleteName, diary, isCorrected, sessionName, status, trainingDate, updatedAt } = signal
  // Uses the training date of the report, not the selected day, so the readiness always belongs to
  // the session shown. Without an entry, the section is left out.
  const readinessEntry = getReadinessEntryForDate(state, athleteId, trainingDate)
  return html`
    <button class="text-action" type="button" data-keep="all reports" data-coach-inbox-back>← Все входящие</button>
    <header class="card-head section-head">
      <p class="kicker">Отчёт спортсмена · ${formatTime(updatedAt)}</p>
      <h2>${athleteName}</h2>
      ${renderCoachDiaryInboxStatus(status)}
      <p>${formatDate(trainingDate)} · ${sessionName}</p>
    </header>
    ${renderReport(diary, isCorrected)}
    ${readinessEntry && renderCoachInboxReadiness(readinessEntry)}
    ${renderCoachInboxDecisionArea(signal, state.isBusy, state.coachDiaryResponseDraft)}`
}

export function renderCoachInboxReadiness(entry: ReadinessEntry): Markup {
  const locale = readinessLocale()
  // The unit is kept apart from the value so that it can be styled separately and dropped when the
  // value is missing.
  const tiles: [label: string, value: number | null, unit: string][] = [
    ['Сон', entry.sleepHours, ' ч'],
    ['Самочувствие', entry.generalFeeling, '/5'],
    ['Боль', entry.painLevel, '/10'],
  ]
  // `Number.isFinite` is false for null and for a missing field, which both give a dash. Zero is
  // finite, so a pain level of 0 reads "0/10" and not "-". It doesn't narrow the type, hence the
  // `Number(value)` after it. The ring receives null when the entry has no score, and the hidden
  // "/100" is then omitted too.
  return html`<section class="card">
    <p class="kicker">Оценка состояния <span class="visually-hidden">· ${formatDate(entry.entryDate)}</span></p>
    <div class="report-readiness">
      <p><span class="visually-hidden">Индекс готовности</span> ${renderScoreRing(hasScore(entry) ? entry.score : null)}${hasScore(entry) && html`<span class="visually-hidden">/100</span>`}</p>
      ${tiles.map(
        ([label, value, unit]) =>
          html`<p class="tile">${label} <strong>${
            Number.isFinite(value)
              ? html`<span>${formatReadinessNumber(Number(value))}<span class="unit">${unit}</span></span>`
              : '-'
          }</strong></p>`,
      )}
    </div>
    <details class="explanation muted" data-keep="timing of ${entry.athleteId} ${entry.entryDate}">
      <summary><span>${formatReadinessTiming(entry, locale)}</span></summary>
      <div>${readinessCopy[locale].timingLimit}</div>
    </details>
  </section>`
}

function renderReport(diary: AthleteSessionDiary, isCorrected: boolean): Markup {
  // These are the labels in the language of the readiness texts. `scheduleChanged` is such a label
  // here, while the athlete's answer of the same name is read from the diary as `isMoved`.
  const { actualMinutes, actualStart, no, scheduleChanged, unknownContext, yes } =
    readinessCopy[readinessLocale()]
  const { actualDurationMinutes: minutes, actualRpe, actualStartedAt, comment, restriction } = diary
  const isMoved = diary.scheduleChanged
  const unknown = renderQuiet(unknownContext)
  const successes = formatAthleteDiarySuccesses(diary)
  // Null means that the athlete didn't answer: 0 minutes is shown as "0 мин", but null as unknown.
  // The answer about the schedule has three states, so false gives "no" and null gives unknown.
  // Successes are toned down if the athlete named none, because the text then only says so.
  const facts: [label: string, value: Markup | string][] = [
    [actualMinutes, minutes === null ? unknown : `${minutes} мин`],
    [actualStart, actualStartedAt === null ? unknown : formatDateTime(actualStartedAt)],
    [scheduleChanged, isMoved === null ? unknown : isMoved ? yes : no],
    ['Получилось', diary.successfulAspects.length > 0 ? successes : renderQuiet(successes)],
    ['Помешало', formatAthleteDiaryBlockers(diary)],
    ['Источник', renderQuiet('спортсмен, вручную')],
  ]
  // A row with an empty text stays in the list but is hidden visually. This can concern the
  // blockers, whose text is passed on as it is. An RPE of 0 is shown as a rating, since only null
  // counts as not given.
  return html`<section class="card report">
    <header class="card-head">
      <p class="kicker visually-hidden">Выполнение</p>
      <h3>${formatDiaryCompletion(diary, isCorrected)}</h3>
      <span class="chip">${actualRpe === null ? 'RPE не указан' : `RPE ${actualRpe}/10`}</span>
    </header>
    ${
      restriction &&
      html`<p class="note is-risk" data-reported-restriction><strong>Ограничение требует внимания</strong> ${formatAthleteDiaryRestriction(restriction)}</p>`
    }
    <dl class="rows">${facts.map(
      ([label, value]) =>
        html`<div class="row ${!value && 'visually-hidden'}"><dt>${label}</dt><dd>${value}</dd></div>`,
    )}</dl>
    <div class="review-part">
      <p class="kicker">Комментарий спортсмена</p>
      ${comment ? html`<p class="quote">${comment}</p>` : html`<p class="muted">Комментарий не добавлен.</p>`}
    </div>
  </section>`
}

/** Renders a missing answer, or another value that the coach rarely needs. */
function renderQuiet(text: string): Markup {
  return html`<small>${text}</small>`
}
