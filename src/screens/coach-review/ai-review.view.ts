/*
 * Renders the card with the review of an athlete's day, and the history of earlier reviews. The
 * day data is turned into a payload, and the review is checked against it before anything from the
 * review is shown. A review that lacks a reported pain is replaced by the reason and the history.
 * Otherwise the review and the payload become one UI object, which supplies the decision, the
 * confidence, the blocks and the steps for tomorrow. The functions keep no state, and the button
 * only carries the athlete and the date in its attributes.
 */
import { buildCoachDayAiPayload } from '../../lib/coach-review/day-payload'
import { listReportedPains } from '../../lib/coach-review/reported-pain'
import {
  buildCoachAiReviewStaleReason,
  isCoachAiReviewStale,
  isReviewMissingPain,
} from '../../lib/coach-review/review-staleness'
import { buildCoachAiReviewUi, type CoachAiReviewUi } from '../../lib/coach-review/review-ui'
import { formatCoachDayAiReviewSourceWithFramework } from '../../lib/coach-review/reviews'
import { formatDateTime } from '../../lib/dates'
import { html, type Markup } from '../../lib/markup'
import type { CoachAiReview } from '../../types/coach-review'
import type { CoachDayData } from '../../types/training-day'
import { renderBullets } from '../common/bullets.view'
import { disableWhileBusy, renderSaveLabel } from '../common/busy-controls'

const MAX_HISTORY_ENTRIES = 5

/** The color classes of the labels for a decision and for the confidence in it. */
const TONES = {
  normal: 'is-ready',
  high: 'is-ready',
  caution: 'is-watch',
  medium: 'is-watch',
  risk: 'is-risk',
  low: 'is-risk',
}

/**
 * Renders the review of an athlete's day, which helps the coach to decide on the next one. `dayData` must be
 * in Russian, because it is compared with the reviewed day, which is always in Russian.
 */
export function renderCoachAiReviewCard(
  dayData: CoachDayData,
  review: CoachAiReview | null,
  reviewHistory: readonly CoachAiReview[],
  isBusy: boolean,
  /**
   * False if a part of the day is not loaded yet. The view can't tell then if the day has changed since the
   * review.
   */
  isDayFullyLoaded = true,
): Markup {
  const { athleteId, date } = dayData
  // The pains come from the day itself and not from the review, so they are shown even if there is
  // no review or its content is withheld.
  const pains = listReportedPains(dayData)
  // The key `day-review` of the button's label is also the `savingKey` that
  // `generateCoachAiReview` sets when its request begins. Change both together.
  return html`<section class="card day-review">
    <header>
      <p class="visually-hidden">Разбор дня</p>
      <details class="explanation" data-keep="review explanation">
        <summary><h3>Рекомендация тренеру</h3></summary>
        <div>
          <p>Сводка помогает быстро увидеть риски и следующий шаг. План и дневник не меняются.</p>
          ${!review && html`<p>Сформируйте разбор, когда готовы оценить день по плану, факту, готовности, данным часов и комментариям.</p>`}
        </div>
      </details>
    </header>
    ${pains.map(pain => html`<p class="note is-risk"><strong>Боль или ограничение: ${pain}</strong></p>`)}
    <button
      class="${review ? 'text-action' : 'primary-action'}"
      type="button"
      data-generate-coach-ai-review
      data-ai-athlete-id="${athleteId}"
      data-ai-date="${date}"
      ${disableWhileBusy(isBusy)}
    >${renderSaveLabel('day-review', review ? 'Обновить разбор' : 'Сформировать разбор', 'Формируется...')}</button>
    ${review && renderReview(dayData, review, reviewHistory, isDayFullyLoaded)}
  </section>`
}

export function renderCoachAiReviewHistory(reviews: readonly CoachAiReview[]): Markup | null {
  // Leaves out the reviews that the app created itself, both from the list and from the count. If
  // no others remain, there is no history section.
  const serverReviews = reviews.filter(({ source }) => source !== 'local-rules')
  // Takes the first review as the newest. Nothing here sorts, so the caller must pass the newest
  // first, or the limit below would cut off the wrong entries.
  const [newest] = serverReviews
  if (!newest) return null
  // The heading counts all the server reviews, but only the first five are listed: with eight
  // reviews it says 8 above five rows.
  return html`<details data-keep="reviews ${newest.athleteId} ${newest.entryDate}">
    <summary>История разборов (${serverReviews.length})</summary>
    <div class="rows">${serverReviews.slice(0, MAX_HISTORY_ENTRIES).map(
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
  isDayFullyLoaded: boolean,
): Markup {
  const payload = buildCoachDayAiPayload(dayData)
  // Comes before the UI object is built, so that the coach sees no decision or advice that ignores
  // a pain. Unlike the check for a stale review below, this one also applies while the day is only
  // partly loaded.
  if (isReviewMissingPain(review, payload)) {
    return html`
      <p class="note is-stale">${buildCoachAiReviewStaleReason(review, payload)}</p>
      ${renderCoachAiReviewHistory(history)}`
  }
  // While a part of the day is still loading, the comparison is skipped and the flag is false.
  // Otherwise data that has yet to arrive could look like a change of the day.
  const ui = buildCoachAiReviewUi(review, payload, isDayFullyLoaded && isCoachAiReviewStale(review, payload))
  const { confidence, decision } = ui
  // Contains the time of generation, so a repeated review of the same day gets new keys for its
  // sections.
  const name = `${review.athleteId} ${review.generatedAt}`
  // The title is both the heading and a part of the key, so two sections of one review need
  // different titles.
  const renderReason = (title: string, content: Markup) =>
    html`<details data-keep="${title} ${name}"><summary><h4>${title}</h4></summary>${content}</details>`
  // The confidence section is written out instead of using `renderReason`, because its summary
  // also holds a colored label. `TONES` serves both the tone of the decision and the level of
  // confidence, so a new value of either needs an entry there.
  return html`
    ${ui.staleReason && html`<p class="note is-stale">${ui.staleReason}</p>`}
    <section class="review-part">
      <h4 class="visually-hidden">Главное решение</h4>
      <p class="chip-line"><span class="chip ${TONES[decision.tone]}">${decision.label}</span> <small>${decision.detail}</small></p>
      <p><strong>${decision.text}</strong></p>
    </section>
    <div class="rows">
      <details data-keep="confidence ${name}">
        <summary><h4>Уверенность вывода</h4> <span class="chip ${TONES[confidence.level]}">${confidence.label}</span></summary>
        <p>${confidence.reason}</p>
        <dl class="rows">${ui.methodItems.map(
          ({ detail, label, value }) =>
            html`<div class="review-step"><dt>${label}</dt><dd><strong>${value}</strong><br><small>${detail}</small></dd></div>`,
        )}</dl>
      </details>
      ${renderReason('Что видно', html`<p>${review.observation}</p>`)}
      ${renderReason('Чего не хватает для точности', renderBullets(ui.missingItems))}
      ${ui.blockRows.length > 0 && renderReason('Анализ по блокам', renderBlocks(ui))}
    </div>
    <section class="review-part">
      <h4>Что сделать завтра</h4>
      <dl class="rows">${ui.tomorrowItems.map(
        ({ label, text }) => html`<div class="review-step"><dt>${label}</dt><dd>${text}</dd></div>`,
      )}</dl>
    </section>
    ${renderCoachAiReviewHistory(history)}
    <small>Сформировано: ${formatDateTime(review.generatedAt)} · ${ui.sourceLabel}</small>`
}

function renderBlocks({ blockRows }: CoachAiReviewUi): Markup {
  // The values have no captions, so only their order tells them apart. An empty list needs no text
  // here, because `renderReview` leaves out the whole section then.
  return html`<div class="rows">${blockRows.map(
    ({ blockName, fact, local, risk, stimulus }) => html`<div class="review-step">
        <strong>${blockName}</strong>
        <span>${stimulus}</span>
        <span>${fact}</span>
        <span>${local}</span>
        <span>${risk}</span>
      </div>`,
  )}</div>`
}
