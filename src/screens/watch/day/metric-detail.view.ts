/** The detail view of one metric: its main values, and a chart for today, the last week or the last month. */
import { getDeviceHealthSamplesForDate } from '../../../lib/device-health/day/device-health-day'
import {
  formatDeviceHealthHeartRateDetail,
  formatDeviceHealthOxygenDetail,
  formatDeviceHealthSleepDetail,
  getDeviceHealthHeartRateDetails,
  listDeviceHealthSleepDetails,
} from '../../../lib/device-health/day/device-health-texts'
import { formatWatchStepsDetail } from '../../../lib/device-health/day/watch-day-texts'
import {
  buildWatchMetricStats,
  buildWatchMetricTrend,
  findWatchMetricSummary,
  getDeviceHealthSummariesForDates,
  getMainStat,
  getWatchDetailSampleMetric,
  getWatchDetailTitle,
  getWatchMetricNumericValue,
  isInformativeStat,
  isMeasuredStat,
  toWatchDetailMetric,
  type WatchDetailMetric,
  type WatchMetricStat,
  type WatchMetricTrendPoint,
} from '../../../lib/device-health/day/watch-metrics'
import {
  formatWatchDetailPeriodLabel,
  getWatchDetailPeriodDates,
  type WatchPeriod,
} from '../../../lib/device-health/day/watch-periods'
import { isDefined } from '../../../lib/guards'
import { html, type Markup } from '../../../lib/markup'
import { formatCount } from '../../../lib/text'
import { formatCalendarDayCountLabel } from '../../../lib/training/day/execution-texts'
import type { DeviceHealthDailySummary, DeviceHealthSample } from '../../../types/device-health'
import type { AppState } from '../../common/state'
import { formatReadinessDeviceHealthSyncLabel } from '../../common/watch-source-texts'
import { renderDetailHeader, renderPeriodTabs } from '../detail-head.view'
import { renderValueTile } from '../value-tile.view'
import {
  renderWatchDetailPulseChart,
  renderWatchDetailSampleChart,
  renderWatchDetailSleepChart,
  renderWatchDetailTrendChart,
} from './metric-charts.view'

/**
 * The data of one rendering. The screen collects it once and passes it to the values, the subtitle
 * and the chart, so that these describe the same state.
 */
interface MetricDetail {
  metric: WatchDetailMetric
  period: WatchPeriod
  /** Today's summary from the source with the best data for this metric. */
  summary: DeviceHealthDailySummary | null
  /** Today's samples. Empty if the chart doesn't need them. */
  samples: readonly DeviceHealthSample[]
  trend: readonly WatchMetricTrendPoint[]
}

/**
 * Collects the data for the metric and period selected in the state, and renders the header, the
 * period tabs and the body. For a single day, `date` selects the summary and the samples. For
 * longer periods the chart comes from the trend.
 */
export function renderWatchMetricDetailScreen(
  state: AppState,
  athleteId: string | null,
  date: string,
): Markup {
  const metric = toWatchDetailMetric(state.watchDetailMetric)
  const period = state.watchDetailPeriod
  const periodDates = getWatchDetailPeriodDates(date, period)
  // The same summaries supply both the summary of the day and the trend, so the two cannot come
  // from different data.
  const summaries = getDeviceHealthSummariesForDates(state, athleteId, periodDates)
  // Null for longer periods, whose chart only uses the trend. The samples then stay empty, and the
  // code below relies on that to choose its texts.
  const sampleMetric = period === 'day' ? getWatchDetailSampleMetric(metric) : null
  return html`<section class="watch-detail-screen">
    ${renderDetailHeader(getWatchDetailTitle(metric), html`data-watch-detail-back`)}
    <p class="watch-detail-date muted">${formatWatchDetailPeriodLabel(date, period)}</p>
    ${renderPeriodTabs('Период', html`data-watch-detail-period`, period)}
    ${renderWatchMetricDetailBody({
      metric,
      period,
      summary: findWatchMetricSummary(summaries, metric, date),
      samples: sampleMetric ? getDeviceHealthSamplesForDate(state, athleteId, date, sampleMetric) : [],
      trend: buildWatchMetricTrend(metric, periodDates, summaries),
    })}
  </section>`
}

function renderWatchMetricDetailBody(detail: MetricDetail): Markup {
  const { metric, period, summary, trend } = detail
  const stats = buildWatchMetricStats(metric, period, summary, trend)
  // Compared by identity below, so this must be an element of `stats` and not a copy. With a copy,
  // no tile would become the lead.
  const mainStat = getMainStat(stats)
  // The set is declared further down. That works because it is only read when this function runs,
  // after the whole module has been evaluated.
  const hasSingleValue = period === 'day' && SINGLE_VALUE_METRICS.has(metric)
  const isShown = (stat: WatchMetricStat) => !hasSingleValue && isInformativeStat(stat, trend)
  // The main stat is tested first, so it stays visible even for a metric with a single value. For
  // the steps of one day, the lead tile is visible and the others are left to screen readers. If
  // nothing was measured, the whole grid is visually hidden, including the lead.
  return html`<div class="watch-detail-card is-${metric}">
    <div class="watch-detail-stat-grid ${!stats.some(isMeasuredStat) && 'visually-hidden'}">${stats.map(
      stat =>
        renderValueTile(
          stat.label,
          stat.value,
          stat.detail,
          stat === mainStat ? 'is-lead' : !isShown(stat) && 'visually-hidden',
        ),
    )}</div>
    ${renderSubtitle(detail)}
    ${renderChart(detail)}
  </div>`
}

/**
 * Metrics with only one value per day. In the view of one day, their other stats are only for screen readers,
 * because they repeat this value or the sleep stages of the chart.
 */
const SINGLE_VALUE_METRICS = new Set<WatchDetailMetric>(['sleep', 'steps', 'load'])

/**
 * Renders details about the values. Only screen readers get the parts that the values or the chart already
 * show.
 */
function renderSubtitle(detail: MetricDetail): Markup {
  const { metric, period, samples, summary } = detail
  const text = formatWatchMetricDetailSubtitle(detail)
  const { average, origin } = getDeviceHealthHeartRateDetails(summary)
  // Applies only without samples, because with samples the text starts with their count, which no
  // other part shows. An origin also keeps the text visible.
  const startsWithAverage = metric === 'pulse' && samples.length === 0 && !origin && average
  if (period !== 'day' || startsWithAverage) {
    return html`<p class="watch-detail-subtitle visually-hidden">${text}</p>`
  }
  // For sleep, the list replaces `text`: its first entry is visible, and the others follow for
  // screen readers only, as the chart shows the stages. For other metrics, `stages` is empty and
  // the whole text is visible.
  const [main, ...stages] = metric === 'sleep' ? listDeviceHealthSleepDetails(summary) : [text]
  return html`<p class="watch-detail-subtitle muted">${main}${stages.map(stage => html`<span class="visually-hidden"> · ${stage}</span>`)}</p>`
}

/**
 * Selects the chart. Only the view of one day has charts made for a metric, and only those for
 * pulse, oxygen and stress use the samples.
 */
function renderChart({ metric, period, samples, summary, trend }: MetricDetail): Markup {
  if (period === 'day' && metric === 'pulse') return renderWatchDetailPulseChart(summary, samples)
  if (period === 'day' && metric === 'sleep') return renderWatchDetailSleepChart(summary)
  if (period === 'day' && (metric === 'oxygen' || metric === 'stress')) {
    return renderWatchDetailSampleChart(metric, summary, samples)
  }
  // Reached for the longer periods, and also for the steps and load of one day. A trend with a
  // single point is visually hidden by the trend chart itself.
  return renderWatchDetailTrendChart(metric, trend, period)
}

/**
 * Returns plain text and leaves it to the caller to decide who sees it. The period is checked
 * first, so a longer period gets the count of its days whatever the metric is.
 */
function formatWatchMetricDetailSubtitle({ metric, period, samples, summary, trend }: MetricDetail): string {
  if (period !== 'day') {
    // Uses the same test as the trend chart, so the count matches the bars that have a value. With
    // values on 5 of 7 days the text contains "5/7".
    const count = trend.filter(({ value }) => isDefined(value)).length
    return `Данные: ${count}/${trend.length} ${formatCalendarDayCountLabel(trend.length)}. Пустые дни показаны серым.`
  }
  // Without samples, pulse falls through to the text based on the summary, like the other metrics.
  if (metric === 'pulse' && samples.length > 0) {
    return `${formatCount(samples.length, 'точка', 'точки', 'точек')} за день · ${formatReadinessDeviceHealthSyncLabel(summary)}`
  }
  return formatWatchMetricDayDetail(metric, summary)
}

/** Describes what the value of the day is based on, or why there is no value. */
export function formatWatchMetricDayDetail(
  metric: WatchDetailMetric,
  summary: DeviceHealthDailySummary | null,
): string {
  // Compared with null, so a measured 0 counts as a value. Only stress and load use this, as the
  // other formatters get the summary itself.
  const isMissing = getWatchMetricNumericValue(summary, metric) === null
  // There is no default case. With strict null checks, a metric added to the type fails to compile
  // here until it has a text.
  switch (metric) {
    case 'pulse':
      return formatDeviceHealthHeartRateDetail(summary)
    case 'sleep':
      return formatDeviceHealthSleepDetail(summary)
    case 'oxygen':
      return formatDeviceHealthOxygenDetail(summary)
    case 'steps':
      return formatWatchStepsDetail(summary)
    case 'stress':
      return isMissing ? 'часы не передали стресс' : 'среднее значение за день'
    case 'load':
      return isMissing ? 'часы не передали нагрузку' : 'дневная нагрузка'
  }
}
