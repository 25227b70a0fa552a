import { buildCoachDayDataQuality } from '../../lib/coach-review/data-quality'
import { todayValue } from '../../lib/dates'
import { html, type Markup } from '../../lib/markup'
import type { CoachDayData } from '../../types/training-day'
import { renderBullets } from '../common/bullets.view'

/** What is known of the day and what to ask the athlete for: out of the way where there is enough. */
export function renderCoachDayDataQualityCard(dayData: CoachDayData): Markup {
  const { available, missing, signals, status, statusLabel } = buildCoachDayDataQuality(dayData)
  // Of a day to come nothing but its plan can be there.
  const isDue = (key: string) => key === 'plan' || dayData.date <= todayValue()
  const actions = signals.filter(({ key, present }) => !present && isDue(key)).map(({ action }) => action)
  const day = `${dayData.athleteId} ${dayData.date}`
  const head = html`<header class="card-head">
    <div>
      <p class="kicker">Качество данных</p>
      <h3>${statusLabel}</h3>
    </div>
    <strong class="card-figure">${available.length}/${signals.length}</strong>
  </header>`
  const content = html`<span class="meter" style="--value: ${(100 * available.length) / signals.length}"></span>
    <p><strong>Что есть</strong> ${available.join(', ') || 'пока ничего'}</p>
    ${
      actions.length > 0
        ? html`<details data-keep="advice ${day}">
            <summary><span>${renderMissing(missing.join(', '))}</span></summary>
            ${renderBullets(actions)}
          </details>`
        : html`
          <p>${renderMissing(missing.join(', ') || 'данных достаточно')}</p>
          ${missing.length === 0 && html`<p>Можно формировать разбор дня.</p>`}`
    }`
  return status === 'complete'
    ? html`<details class="card day-support is-complete" data-keep="data quality ${day}">
        <summary>${head}</summary>
        <div class="stack">${content}</div>
      </details>`
    : html`<section class="card day-support is-${status}">${head}${content}</section>`
}

function renderMissing(text: string): Markup {
  return html`<strong>Чего не хватает</strong> ${text}`
}
