import { buildCoachDayDataQuality } from '../../lib/coach-review/data-quality'
import { todayValue } from '../../lib/dates'
import { html, type Markup } from '../../lib/markup'
import type { CoachDayData } from '../../types/training-day'
import { renderBullets } from '../common/bullets.view'

/**
 * Renders a line about how much data the day has. An open line also shows what is missing and what the coach
 * can ask the athlete for. Until the coach opens the values of the day, the class `is-more` hides a closed
 * line that needs no attention.
 */
export function renderCoachDayDataQualityCard(dayData: CoachDayData): Markup {
  const { available, missing, signals, status, statusLabel } = buildCoachDayDataQuality(dayData)
  // A future day can have a plan, but no other data yet.
  const today = todayValue()
  const isUnfinished = dayData.date >= today
  const needsAttention = !isUnfinished && status !== 'complete'
  const isDue = (key: string) => key === 'plan' || dayData.date <= today
  const actions = signals.filter(({ key, present }) => !present && isDue(key)).map(({ action }) => action)
  return html`<details class="day-support muted is-${status} ${isUnfinished && 'is-unfinished'} ${!needsAttention && 'is-more'}" data-keep="data quality ${dayData.athleteId} ${dayData.date}">
    <summary>
      <span class="visually-hidden">Качество данных</span>
      <h3>${statusLabel}</h3>
      <strong>${available.length}/${signals.length}</strong>
    </summary>
    <div class="stack">
      <p><strong>Что есть</strong> ${available.join(', ') || 'пока ничего'}</p>
      <p><strong>Чего не хватает</strong> ${missing.join(', ') || 'данных достаточно'}</p>
      ${actions.length > 0 && renderBullets(actions)}
      ${missing.length === 0 && html`<p>Можно формировать разбор дня.</p>`}
    </div>
  </details>`
}
