import {
  formatWatchDetailPeriodTab,
  WATCH_PERIODS,
  type WatchPeriod,
} from '../../lib/device-health/day/watch-periods'
import { html, type Markup } from '../../lib/markup'

/**
 * Renders the title and the back button of a detail view. Also contains the main heading for screen readers,
 * because detail views hide the header of the app.
 */
export function renderDetailHeader(title: string, backAttribute: Markup): Markup {
  return html`<h1 class="visually-hidden">Данные часов</h1>
  <div class="watch-detail-title-row">
    <button class="watch-detail-back-button" type="button" aria-label="Назад" ${backAttribute}>‹</button>
    <h2>${title}</h2>
  </div>`
}

export function renderPeriodTabs(label: string, attribute: Markup, current: WatchPeriod): Markup {
  return html`<div class="watch-detail-period-tabs" role="tablist" aria-label="${label}">${WATCH_PERIODS.map(
    period =>
      html`<button class="${period === current && 'is-active'}" type="button" role="tab" aria-selected="${String(period === current)}" tabindex="${period === current ? 0 : -1}" ${attribute}="${period}">${formatWatchDetailPeriodTab(period)}</button>`,
  )}</div>`
}
