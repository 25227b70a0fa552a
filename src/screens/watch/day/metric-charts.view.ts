/*
 * Turns one metric's data into the markup of its chart: a line for pulse, oxygen and stress,
 * proportional parts for sleep, and a bar per trend point for longer periods. The line charts
 * first build a payload from the samples, and a null payload is replaced by a note that depends on
 * where the summary came from. Sleep and trend charts need no payload and compute their sizes
 * here. Nothing is kept between calls, so the result depends only on the arguments.
 */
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
import { renderValueWithUnit } from '../value-tile.view'

type Summary = DeviceHealthDailySummary | null
type Samples = readonly DeviceHealthSample[]

/**
 * Providers for which waiting for another sync would not bring a chart, so they get their own
 * explanation.
 */
const HEALTH_STORES = new Set(['apple-health', 'health-connect'])

const LINE_HEIGHT = 274
const MAX_BAR_HEIGHT = 124
const MIN_BAR_HEIGHT = 12
/**
 * Lower than MIN_BAR_HEIGHT, so that a day without a value stays distinguishable from a day with
 * the lowest value.
 */
const EMPTY_BAR_HEIGHT = 8

export function renderWatchDetailPulseChart(summary: Summary, samples: Samples): Markup {
  const payload = buildWatchHeartRateChartPayload(summary, samples)
  return renderLineChartOrNote(payload, 'is-pulse', describeMissingChart(summary, 'пульса'))
}

export function renderWatchDetailSampleChart(
  metric: 'oxygen' | 'stress',
  summary: Summary,
  samples: Samples,
): Markup {
  // Samples can exist without a summary, so the day falls back to that of the first sample. It is
  // null only if both are missing.
  const entryDate = summary?.entryDate ?? samples[0]?.entryDate ?? null
  const payload = buildWatchSampleChartPayload(metric, entryDate, samples)
  const text = describeMissingChart(summary, metric === 'oxygen' ? 'SpO₂' : 'стресса')
  return renderLineChartOrNote(payload, `is-${metric}`, text)
}

/** Explains why there is no chart. A health store only returns the totals of a day, without samples. */
function describeMissingChart(summary: Summary, dataName: string): string {
  // Without a summary the provider is unknown, so the text about the next sync is used.
  const isOfStore = summary && HEALTH_STORES.has(summary.provider)
  return isOfStore
    ? `${formatWatchProviderLabel(summary)} передаёт только итоги дня, без графика ${dataName}.`
    : `После синхронизации здесь появится график ${dataName} за день.`
}

function renderLineChartOrNote(
  payload: MobileChartPayload | null,
  className: string,
  emptyText: string,
): Markup {
  return payload ? renderMobileLineChart(payload, className, LINE_HEIGHT) : renderEmptyNote(emptyText)
}

/** Renders how long each sleep stage was. Time awake is not included. */
export function renderWatchDetailSleepChart(summary: Summary): Markup {
  // The empty object allows for a missing summary or missing sleep data. Each stage then counts as
  // 0 minutes and is filtered out below, which leads to the note.
  const { deepMinutes, lightMinutes, remMinutes } = summary?.sleep ?? {}
  const stages = [
    { name: 'Глубокий', className: 'is-deep', minutes: deepMinutes ?? 0 },
    { name: 'REM', className: 'is-rem', minutes: remMinutes ?? 0 },
    { name: 'Лёгкий', className: 'is-light', minutes: lightMinutes ?? 0 },
  ].filter(({ minutes }) => isPositiveNumber(minutes))
  if (stages.length === 0) return renderEmptyNote('Детализация сна появится после синхронизации.')
  // The minutes serve directly as flex factors, so no percentages are needed: 90, 60 and 150
  // minutes share the bar as 30, 20 and 50 percent. The bar is hidden from screen readers because
  // the grid below gives the same stages with names and durations.
  return html`<div class="watch-detail-sleep-chart">
    <div class="watch-stage-bar" aria-hidden="true">${stages.map(({ className, minutes }) => html`<i class="${className}" style="flex: ${minutes}"></i>`)}</div>
    <div class="watch-detail-sleep-grid">${stages.map(
      ({ className, minutes, name }) =>
        html`<div class="tile ${className}"><span>${name}</span> <strong>${renderValueWithUnit(formatDurationHours(minutes))}</strong></div>`,
    )}</div>
  </div>`
}

/**
 * Renders a bar for each day of the period. If there is only one day or no value, only screen readers get the
 * bars, because there is nothing to compare. The legend is only visible beside bars of which some have no
 * value.
 */
export function renderWatchDetailTrendChart(
  metric: WatchDetailMetric,
  trend: readonly WatchMetricTrendPoint[],
  period: WatchPeriod,
): Markup {
  const values = trend.map(({ value }) => value).filter(isDefined)
  // The scale always includes 0, so positive values are drawn in proportion to their size and not
  // to their distance from the smallest one. A negative value moves the bottom down.
  const bottom = Math.min(0, ...values)
  // The inner 1 keeps the maximum finite if there are no values, and prevents a division by zero
  // if all of them are 0.
  const range = Math.max(1, Math.max(1, ...values) - bottom)
  // With the values 50 and 100 the bars are 62 and 124 pixels high. A value of 0 gets 12 pixels
  // and null gets 8.
  const getHeight = (value: number | null) =>
    value === null
      ? EMPTY_BAR_HEIGHT
      : Math.max(MIN_BAR_HEIGHT, Math.round(((value - bottom) / range) * MAX_BAR_HEIGHT))
  const hasBars = values.length > 0 && trend.length > 1
  const isLegendShown = hasBars && values.length < trend.length
  // The scroll area can only be focused while its bars are visible. Otherwise keyboard users would
  // stop at something they cannot see.
  return html`${values.length === 0 && renderEmptyNote('Данных за выбранный период пока нет.')}
    <div class="watch-detail-trend-scroll ${!hasBars && 'visually-hidden'}" role="group" aria-label="По дням" ${hasBars && html`tabindex="0"`} data-keep="trend ${metric} ${period}">
      <div class="watch-detail-trend-chart is-${metric} is-${period}">${trend.map(
        ({ displayValue, label, value }) =>
          html`<div class="${value === null && 'is-empty'}"><i style="block-size: ${getHeight(value)}px"></i><strong>${displayValue}</strong> <small>${label}</small></div>`,
      )}</div>
    </div>
    <p class="watch-detail-trend-legend ${!isLegendShown && 'visually-hidden'}" aria-hidden="true"><span>есть данные</span> <span class="is-empty">нет данных</span></p>`
}

function renderEmptyNote(text: string): Markup {
  return html`<p class="watch-empty-note">${text}</p>`
}
