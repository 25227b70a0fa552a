import { buildCoachDayAiPayload } from '../../lib/coach-review/day-payload'
import { listReportedPains } from '../../lib/coach-review/reported-pain'
import {
  buildCoachAiReviewStaleReason,
  isCoachAiReviewStale,
  isPainUnknownTo,
} from '../../lib/coach-review/review-staleness'
import { buildCoachAiReviewUi, type CoachAiReviewUi } from '../../lib/coach-review/review-ui'
import { formatCoachDayAiReviewSourceWithFramework } from '../../lib/coach-review/reviews'
import { formatDateTime } from '../../lib/dates'
import { html, type Markup } from '../../lib/markup'
import type { CoachAiReview } from '../../types/coach-review'
import type { CoachDayData } from '../../types/training-day'
import { renderBullets } from '../common/bullets.view'
import { lockWhileBusy, renderSaveLabel } from '../common/busy-controls'

const SHOWN_HISTORY = 5

/** The looks of the pills: calm, a warning, an alarm. */
const TONES = {
  normal: 'is-ready',
  high: 'is-ready',
  caution: 'is-watch',
  medium: 'is-watch',
  risk: 'is-risk',
  low: 'is-risk',
}

/**
 * Helps a coach to decide on the next day. The day comes in Russian on every phone, like the payload that is
 * compared with the reviewed one.
 */
export function renderCoachAiReviewCard(
  dayData: CoachDayData,
  review: CoachAiReview | null,
  reviewHistory: readonly CoachAiReview[],
  isBusy: boolean,
  /** Whether the phone holds the whole day: until then nobody can say that it has changed since the review. */
  isDayWhole = true,
): Markup {
  const { athleteId, date } = dayData
  const pains = listReportedPains(dayData)
  return html`<section class="card">
    <header class="card-head">
      <p class="kicker">Разбор дня</p>
      <h3>Рекомендация тренеру</h3>
      <p>Сводка помогает быстро увидеть риски и следующий шаг. План и дневник не меняются.</p>
    </header>
    ${pains.map(pain => html`<p class="note is-risk"><strong>Боль или ограничение: ${pain}</strong></p>`)}
    <button
      class="secondary-action"
      type="button"
      data-generate-coach-ai-review
      data-ai-athlete-id="${athleteId}"
      data-ai-date="${date}"
      ${lockWhileBusy(isBusy)}
    >${renderSaveLabel('day-review', review ? 'Обновить разбор' : 'Сформировать разбор', 'Формируется...')}</button>
    ${
      review
        ? renderReview(dayData, review, reviewHistory, isDayWhole)
        : html`<p>Сформируйте разбор, когда готовы оценить день по плану, факту, готовности, данным часов и комментариям.</p>`
    }
  </section>`
}

export function renderCoachAiReviewHistory(reviews: readonly CoachAiReview[]): Markup | null {
  const ofServer = reviews.filter(({ source }) => source !== 'local-rules')
  const [newest] = ofServer
  if (!newest) return null
  return html`<details data-keep="reviews ${newest.athleteId} ${newest.entryDate}">
    <summary>История разборов (${ofServer.length})</summary>
    <div class="rows">${ofServer.slice(0, SHOWN_HISTORY).map(
      review => html`<div class="row">
        <small>${formatDateTime(review.generatedAt)} · ${formatCoachDayAiReviewSourceWithFramework(review)}</small>
        <p>${review.observation}</p>
      </div>`,
    )}</div>
  </details>`
}

function renderReview(
  dayData: CoachDayData,
  review: CoachAiReview,
  history: readonly CoachAiReview[],
  isDayWhole: boolean,
): Markup {
  const payload = buildCoachDayAiPayload(dayData)
  if (isPainUnknownTo(review, payload)) {
    return html`
      <p class="note is-stale">${buildCoachAiReviewStaleReason(review, payload)}</p>
      ${renderCoachAiReviewHistory(history)}`
  }
  const ui = buildCoachAiReviewUi(review, payload, isDayWhole && isCoachAiReviewStale(review, payload))
  return html`
    ${ui.staleReason && html`<p class="note is-stale">${ui.staleReason}</p>`}
    ${renderDecision(ui)}
    <dl class="rows">${ui.methodItems.map(
      ({ detail, label, value }) =>
        html`<div class="review-step"><dt>${label}</dt><dd><strong>${value}</strong><br><small>${detail}</small></dd></div>`,
    )}</dl>
    <section class="review-part">
      <h4>Что видно</h4>
      <p>${review.observation}</p>
    </section>
    <section class="review-part">
      <h4>Чего не хватает для точности</h4>
      ${renderBullets(ui.missingItems)}
    </section>
    ${ui.blockRows.length > 0 && renderBlocks(ui)}
    <section>
      <h4>Что сделать завтра</h4>
      <dl class="rows">${ui.tomorrowItems.map(
        ({ label, text }) => html`<div class="review-step"><dt>${label}</dt><dd>${text}</dd></div>`,
      )}</dl>
    </section>
    ${renderCoachAiReviewHistory(history)}
    <small>Сформировано: ${formatDateTime(review.generatedAt)} · ${ui.sourceLabel}</small>`
}

function renderDecision({ confidence, decision }: CoachAiReviewUi): Markup {
  return html`
    <section class="review-part">
      <h4>Главное решение</h4>
      <p class="chip-line"><span class="chip ${TONES[decision.tone]}">${decision.label}</span> <small>${decision.detail}</small></p>
      <p><strong>${decision.text}</strong></p>
    </section>
    <section class="review-part">
      <h4>Уверенность вывода</h4>
      <p class="chip-line"><span class="chip ${TONES[confidence.level]}">${confidence.label}</span></p>
      <p>${confidence.reason}</p>
    </section>`
}

function renderBlocks({ blockRows }: CoachAiReviewUi): Markup {
  return html`<section>
    <h4>Анализ по блокам</h4>
    <div class="rows">${blockRows.map(
      ({ blockName, fact, local, risk, stimulus }) => html`<div class="review-step">
        <strong>${blockName}</strong>
        <span>${stimulus}</span>
        <span>${fact}</span>
        <span>${local}</span>
        <span>${risk}</span>
      </div>`,
    )}</div>
  </section>`
}
