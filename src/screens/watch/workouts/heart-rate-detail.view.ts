/** The large heart rate chart of a workout, with zones, average and maximum. */
import { buildAdaptiveHeartRateScale } from '../../../lib/device-health/charts/chart-scales'
import {
  reduceTimeSeries,
  splitAtGaps,
  type WatchTimedPoint,
} from '../../../lib/device-health/charts/graph-samples'
import {
  type DeviceWorkoutGraphSeries,
  getSeriesRange,
} from '../../../lib/device-health/charts/workout-graph-series'
import {
  getEstimatedHeartRateMax,
  type HeartRateZone,
} from '../../../lib/device-health/workouts/heart-rate-zones'
import { getDeviceWorkoutSummaryHeartRateStats } from '../../../lib/device-health/workouts/workout-summary-heart-rate'
import { html, type Markup } from '../../../lib/markup'
import { memoize } from '../../../lib/memoize'
import { formatCount } from '../../../lib/text'
import type { DeviceWorkout } from '../../../types/device-health'
import { getAxisPercent, getMaxGap, getWorkoutTimeAxis, renderTimeLabels, type TimeAxis } from './time-axis'
import { renderDeviceWorkoutSeriesGraph } from './workout-graphs.view'
import {
  getDeviceWorkoutHeartRateZonesForRender,
  renderDeviceWorkoutRawZones,
  renderZonePanel,
} from './zone-rows.view'

interface DeviceWorkoutHeartRateDetailChart {
  /** The number of all samples, including those that are not drawn. */
  sampleCount: number
  /** The samples through which the line is drawn. */
  shownSamples: readonly WatchTimedPoint[]
  lowest: number
  highest: number
  mean: number
  /** `lower` and `upper` are the ends of the value axis. */
  lower: number
  upper: number
  /** The values of the grid lines, from top to bottom. */
  axisValues: readonly number[]
  axis: TimeAxis
  zones: readonly HeartRateZone[]
}

const SOURCE_LABELS = { workout: 'ТОЧКИ ТРЕНИРОВКИ', 'day-window': 'ОКНО ТРЕНИРОВКИ' }

/**
 * Renders the main chart in the detail view of a workout: a large chart with zones for the heart rate, and a
 * bar chart for all other series.
 */
export function renderDeviceWorkoutSeriesDetailGraph(
  series: DeviceWorkoutGraphSeries,
  workout: DeviceWorkout,
): Markup {
  return series.key === 'heartRate'
    ? deviceWorkoutHeartRateDetailHtmlCache(workout)(series)
    : renderDeviceWorkoutSeriesGraph(series, workout)
}

/**
 * Returns the markup for a workout and series, and caches it. Changed samples lead to a new render, because
 * `buildDeviceWorkoutGraphSeries` then returns new series objects.
 */
const deviceWorkoutHeartRateDetailHtmlCache = memoize((workout: DeviceWorkout) =>
  memoize((series: DeviceWorkoutGraphSeries) =>
    renderDetail(buildDeviceWorkoutHeartRateDetailChart(series, workout), series),
  ),
)

function buildDeviceWorkoutHeartRateDetailChart(
  series: DeviceWorkoutGraphSeries,
  workout: DeviceWorkout,
): DeviceWorkoutHeartRateDetailChart {
  const first = series.samples[0]?.sampledAt ?? 0
  const last = series.samples.at(-1)?.sampledAt ?? 0
  const { lowest, highest, mean } = getSeriesRange(series)
  return {
    sampleCount: series.everyPoint.values.length,
    shownSamples: reduceTimeSeries(series.everyPoint),
    lowest,
    highest,
    mean,
    ...buildAdaptiveHeartRateScale(lowest, highest),
    // Uses an axis of one millisecond if all samples have the same timestamp, because an axis without length
    // would cause a division by zero.
    axis: getWorkoutTimeAxis(workout, first, last) ?? { start: first, end: first + 1 },
    zones: getDeviceWorkoutHeartRateZonesForRender(workout, series, getEstimatedHeartRateMax(highest)),
  }
}

function renderDetail(
  chart: DeviceWorkoutHeartRateDetailChart,
  { source }: DeviceWorkoutGraphSeries,
): Markup {
  const { sampleCount, shownSamples, lowest, mean, highest } = chart
  const counts = `${formatCount(sampleCount, 'точка', 'точки', 'точек')} ЧСС · на графике ${formatCount(shownSamples.length, 'ключевая точка', 'ключевые точки', 'ключевых точек')}`
  return html`<div class="device-workout-series heartRate is-approved-detail">
    <p class="device-workout-source muted">${SOURCE_LABELS[source ?? 'day-window']}</p>
    <h3>Пульс тренировки</h3>
    <p class="device-workout-source muted">${counts}</p>
    <span class="visually-hidden">${Math.round(mean)} средний</span>
    ${renderHeartRateStats(lowest, mean, highest)}
    <div class="device-workout-chart-column">
      <p class="device-workout-axis-y" aria-hidden="true">${chart.axisValues.map(value => html`<span style="inset-block-start: ${getYPercent(chart, value)}%">${value}</span> `)}</p>
      ${renderChartSvg(chart)}
      ${renderTimeLabels(chart.axis)}
    </div>
    ${renderZonePanel(chart.zones, '', 'watch-heart-rate-approved-zone-row')}
  </div>`
}

/**
 * Renders the heart rate of a workout without samples: only the values and zones that the watch has
 * calculated.
 */
export function renderDeviceWorkoutHeartRateSummary(workout: DeviceWorkout): Markup | null {
  const { min, avg, max } = getDeviceWorkoutSummaryHeartRateStats(workout)
  if ((min ?? avg ?? max) === null) return null
  return html`<div class="device-workout-series heartRate">
    <p class="device-workout-source muted">СВОДКА ЧАСОВ</p>
    <h3>Пульс тренировки</h3>
    ${renderHeartRateStats(min, avg, max)}
    ${renderDeviceWorkoutRawZones(workout)}
  </div>`
}

function renderHeartRateStats(min: number | null, avg: number | null, max: number | null): Markup {
  const stats = Object.entries({ Мин: min, Сред: avg, Макс: max })
  return html`<div class="tiles">${stats.map(
    ([label, value]) =>
      html`<div class="tile"><span>${label}</span> <strong>${value === null ? '-' : Math.round(value)}</strong></div>`,
  )}</div>`
}

/**
 * Returns the y coordinate of a value in a box of 100 by 100. The value axis goes from 8 (top) to 92
 * (bottom).
 */
function getYPercent({ lower, upper }: DeviceWorkoutHeartRateDetailChart, value: number): string {
  return (92 - ((value - lower) / Math.max(1, upper - lower)) * 84).toFixed(2)
}

function renderChartSvg(chart: DeviceWorkoutHeartRateDetailChart): Markup {
  const { shownSamples, mean, lower, upper, axis, axisValues, zones } = chart
  const x = (time: number) => getAxisPercent(axis, time).toFixed(2)
  const y = (value: number) => getYPercent(chart, value)
  // Finds the highest of all samples, because `reduceTimeSeries` never leaves it out.
  const peak = shownSamples.reduce((best, point) => (point.value > best.value ? point : best))
  return html`<svg viewBox="0 0 100 100" preserveAspectRatio="none" role="img" aria-label="График пульса тренировки">
    ${zones.map(zone => {
      const [top, bottom] = [Math.min(upper, zone.upper), Math.max(lower, zone.lower)]
      if (bottom >= top) return null
      return html`<rect class="hr-zone-strip z${zone.zone}" x="0" y="${y(top)}" width="1.7" height="${(Number(y(bottom)) - Number(y(top))).toFixed(2)}"/>`
    })}
    ${axisValues.map(value => html`<line class="grid" x1="0" y1="${y(value)}" x2="100" y2="${y(value)}"/>`)}
    <line class="average" x1="0" y1="${y(mean)}" x2="100" y2="${y(mean)}"/>
    <line class="coverage" x1="${x(shownSamples[0]?.sampledAt ?? 0)}" y1="97" x2="${x(shownSamples.at(-1)?.sampledAt ?? 0)}" y2="97"/>
    ${splitAtGaps(shownSamples, getMaxGap(axis, shownSamples)).map(
      run =>
        html`<polyline class="heart-rate" points="${run.map(({ sampledAt, value }) => `${x(sampledAt)},${y(value)}`).join(' ')}"/>`,
    )}
    <line class="peak-line" x1="${x(peak.sampledAt)}" y1="${y(peak.value)}" x2="${x(peak.sampledAt)}" y2="96"/>
    <line class="peak-dot" x1="${x(peak.sampledAt)}" y1="${y(peak.value)}" x2="${x(peak.sampledAt)}" y2="${y(peak.value)}"/>
  </svg>`
}
