import { buildCoachDayDataQuality } from '../../lib/coach-review/data-quality'
import { todayValue } from '../../lib/dates'
import { html, type Markup } from '../../lib/markup'
import type { CoachDayData } from '../../types/training-day'
import { renderBullets } from '../common/bullets.view'

/**
 * Renders how much data the day has, in one line. When it is opened, it also shows what is missing and what
 * the coach can ask the athlete for. The class `is-more` marks a line that needs no attention: the data is
 * sufficient, or can still arrive.
 */
export function renderCoachDayDataQualityCard(dayData: CoachDayData): Markup {
  const { available, missing, signals, status, statusLabel } = buildCoachDayDataQuality(dayData)
  // A future day can have a plan, but no other data yet.
  const today = todayValue()
  const isUnfinished = dayData.date >= today
  const isDue = (key: string) => key === 'plan' || dayData.date <= today
  const actions = signals.filter(({ key, present }) => !present && isDue(key)).map(({ action }) => action)
  return html`<details class="day-support muted is-${status} ${isUnfinished && 'is-unfinished'} ${(isUnfinished || status === 'complete') && 'is-more'}" data-keep="data quality ${dayData.athleteId} ${dayData.date}">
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
