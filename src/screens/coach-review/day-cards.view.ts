/*
 * Renders two parts of a coach's day from one `CoachDayData`: the written comments, and a card
 * that rates how complete the data is. The texts and figures of the card come from
 * `buildCoachDayDataQuality`.
 */
import { buildCoachDayDataQuality } from '../../lib/coach-review-rules'
import { html, type Markup } from '../../lib/markup'
import type { CoachDayData } from '../../types/training-day'
import { renderBullets } from '../app/bullets.view'

/** What the athlete and the coach wrote about the day; nothing when neither did. */
export function renderCoachDayCommentBlocks({
  athleteExecutionNote,
  coachNote,
  latestDiaryEntry,
}: CoachDayData): Markup {
  // The coach's note depends on the diary entry, not on its own text, so a note without an entry
  // isn't shown.
  return html`${athleteExecutionNote && renderComment('Комментарий спортсмена', athleteExecutionNote)}${
    latestDiaryEntry && renderComment('Комментарий тренера', coachNote)
  }`
}

/** What is known of the day and what to ask the athlete for. */
export function renderCoachDayDataQualityCard(dayData: CoachDayData): Markup {
  const { actions, available, missing, signals, status, statusLabel } = buildCoachDayDataQuality(dayData)
  // With 3 of 4 signals available, the figure reads 3/4 and `--value` is 100 * 3 / 4 = 75. The
  // closing sentence about the review appears only when there is no action left to ask for.
  return html`<section class="card is-${status}">
    <header class="card-head">
      <p class="kicker">Качество данных</p>
      <h3>${statusLabel}</h3>
      <strong class="card-figure">${available.length}/${signals.length}</strong>
    </header>
    <span class="meter" style="--value: ${(100 * available.length) / signals.length}"></span>
    <p><strong>Что есть</strong> ${available.join(', ') || 'пока ничего'}</p>
    <p><strong>Чего не хватает</strong> ${missing.join(', ') || 'данных достаточно'}</p>
    ${actions.length > 0 ? renderBullets(actions) : html`<p>Можно формировать разбор дня.</p>`}
  </section>`
}

function renderComment(title: string, text: string): Markup {
  return html`<div>
    <strong>${title}</strong>
    <p class="quote">${text}</p>
  </div>`
}
