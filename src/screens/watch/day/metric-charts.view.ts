import type { WatchDetailMetric, WatchMetricTrendPoint } from '../../../lib/device-health/day/watch-metrics'
import type { WatchPeriod } from '../../../lib/device-health/day/watch-periods'
import { formatDurationHours } from '../../../lib/device-health/device-health-values'
import { isDefined } from '../../../lib/guards'
import { html, type Markup } from '../../../lib/markup'
import { isPositiveNumber } from '../../../lib/text'
import type { DeviceHealthDailySummary, DeviceHealthSample } from '../../../types/device-health'
import { formatWatchProviderLabel } from '../../common/watch-source-texts'
import { type MobileChartPayload, renderMobileLineChart } from '../charts/chart-payloads'
import { buildWatchHeartRateChartPayload, buildWatchSampleChartPayload } from '../charts/day-charts'
import { renderFigure } from '../figure-tile.view'

type Summary = DeviceHealthDailySummary | null
type Samples = readonly DeviceHealthSample[]

const STORES = new Set(['apple-health', 'health-connect'])

const LINE_HEIGHT = 274
const TALLEST_BAR = 124
const SHORTEST_BAR = 12
const EMPTY_BAR = 8

export function renderWatchDetailPulseChart(summary: Summary, samples: Samples): Markup {
  const payload = buildWatchHeartRateChartPayload(summary, samples)
  return renderLine(payload, 'is-pulse', describeMissingLine(summary, 'пульса'))
}

export function renderWatchDetailSampleChart(
  metric: 'oxygen' | 'stress',
  summary: Summary,
  samples: Samples,
): Markup {
  const entryDate = summary?.entryDate ?? samples[0]?.entryDate ?? null
  const payload = buildWatchSampleChartPayload(metric, entryDate, samples)
  const text = describeMissingLine(summary, metric === 'oxygen' ? 'SpO₂' : 'стресса')
  return renderLine(payload, `is-${metric}`, text)
}

/** A phone's health store hands over what a day comes to, and never its course. */
function describeMissingLine(summary: Summary, ofWhat: string): string {
  const isOfStore = summary && STORES.has(summary.provider)
  return isOfStore
    ? `${formatWatchProviderLabel(summary)} передаёт только итоги дня, без графика ${ofWhat}.`
    : `После синхронизации здесь появится график ${ofWhat} за день.`
}

function renderLine(payload: MobileChartPayload | null, className: string, emptyText: string): Markup {
  return payload ? renderMobileLineChart(payload, className, LINE_HEIGHT) : renderEmptyNote(emptyText)
}

/** How the night was divided. The time awake is no part of it. */
export function renderWatchDetailSleepChart(summary: Summary): Markup {
  const { deepMinutes, lightMinutes, remMinutes } = summary?.sleep ?? {}
  const stages = [
    { name: 'Глубокий', className: 'is-deep', minutes: deepMinutes ?? 0 },
    { name: 'REM', className: 'is-rem', minutes: remMinutes ?? 0 },
    { name: 'Лёгкий', className: 'is-light', minutes: lightMinutes ?? 0 },
  ].filter(({ minutes }) => isPositiveNumber(minutes))
  if (stages.length === 0) return renderEmptyNote('Детализация сна появится после синхронизации.')
  return html`<div class="watch-detail-sleep-chart">
    <div class="watch-stage-bar" aria-hidden="true">${stages.map(({ className, minutes }) => html`<i class="${className}" style="flex: ${minutes}"></i>`)}</div>
    <div class="watch-detail-sleep-grid">${stages.map(
      ({ className, minutes, name }) =>
        html`<div class="tile ${className}"><span>${name}</span> <strong>${renderFigure(formatDurationHours(minutes))}</strong></div>`,
    )}</div>
  </div>`
}

/**
 * Renders a bar for every day. A month is wider than the phone and begins with today in view. A single day and a period
 * without any value have no bars to compare: only screen readers get them.
 */
export function renderWatchDetailTrendChart(
  metric: WatchDetailMetric,
  trend: readonly WatchMetricTrendPoint[],
  period: WatchPeriod,
): Markup {
  const values = trend.map(({ value }) => value).filter(isDefined)
  const bottom = Math.min(0, ...values)
  const range = Math.max(1, Math.max(1, ...values) - bottom)
  const getHeight = (value: number | null) =>
    value === null ? EMPTY_BAR : Math.max(SHORTEST_BAR, Math.round(((value - bottom) / range) * TALLEST_BAR))
  const hasBars = values.length > 0 && trend.length > 1
  const hasLegend = hasBars && values.length < trend.length
  return html`${values.length === 0 && renderEmptyNote('Данных за выбранный период пока нет.')}
    <div class="watch-detail-trend-scroll ${!hasBars && 'for-readers'}" role="group" aria-label="По дням" ${hasBars && html`tabindex="0"`} data-keep="trend ${metric} ${period}">
      <div class="watch-detail-trend-chart is-${metric} is-${period}">${trend.map(
        ({ displayValue, label, value }) =>
          html`<div class="${value === null && 'is-empty'}"><i style="block-size: ${getHeight(value)}px"></i><strong>${displayValue}</strong> <small>${label}</small></div>`,
      )}</div>
    </div>
    <p class="watch-detail-trend-legend ${!hasLegend && 'for-readers'}" aria-hidden="true"><span>есть данные</span> <span class="is-empty">нет данных</span></p>`
}

function renderEmptyNote(text: string): Markup {
  return html`<p class="watch-empty-note">${text}</p>`
}
