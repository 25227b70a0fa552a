/** The heart rate of a workout in full: its line with zones, average and peak. */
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
import { getLongestBridge, getPlaceOnAxis, getTimeAxis, renderTimeLabels, type TimeAxis } from './time-axis'
import { renderDeviceWorkoutSeriesGraph } from './workout-graphs.view'
import {
  getDeviceWorkoutHeartRateZonesForRender,
  renderDeviceWorkoutRawZones,
  renderZonePanel,
} from './zone-rows.view'

interface DeviceWorkoutHeartRateDetailChart {
  /** Of all points, also those that are not drawn. */
  count: number
  /** The points that the line goes through. */
  drawn: readonly WatchTimedPoint[]
  lowest: number
  highest: number
  mean: number
  /** The ends of the value axis, and its lines from the top down. */
  lower: number
  upper: number
  axisValues: readonly number[]
  axis: TimeAxis
  zones: readonly HeartRateZone[]
}

const SOURCES = { workout: 'ТОЧКИ ТРЕНИРОВКИ', 'day-window': 'ОКНО ТРЕНИРОВКИ' }

/** The main graph of a workout's own screen. */
export function renderDeviceWorkoutSeriesDetailGraph(
  series: DeviceWorkoutGraphSeries,
  workout: DeviceWorkout,
): Markup {
  return series.key === 'heartRate'
    ? deviceWorkoutHeartRateDetailHtmlCache(workout)(series)
    : renderDeviceWorkoutSeriesGraph(series, workout)
}

/** What an unchanged workout has drawn once is not drawn again: its series are the same records then. */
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
    count: series.everyPoint.values.length,
    drawn: reduceTimeSeries(series.everyPoint),
    lowest,
    highest,
    mean,
    ...buildAdaptiveHeartRateScale(lowest, highest),
    // Points of one and the same moment still need a width to stand on.
    axis: getTimeAxis(workout, first, last) ?? { start: first, end: first + 1 },
    zones: getDeviceWorkoutHeartRateZonesForRender(workout, series, getEstimatedHeartRateMax(highest)),
  }
}

function renderDetail(
  chart: DeviceWorkoutHeartRateDetailChart,
  { source }: DeviceWorkoutGraphSeries,
): Markup {
  const { count, drawn, lowest, mean, highest } = chart
  const counts = `${formatCount(count, 'точка', 'точки', 'точек')} ЧСС · на графике ${formatCount(drawn.length, 'ключевая точка', 'ключевые точки', 'ключевых точек')}`
  return html`<div class="device-workout-series heartRate is-approved-detail">
    <p class="device-workout-source muted">${SOURCES[source ?? 'day-window']}</p>
    <h3>Пульс тренировки</h3>
    <p class="device-workout-source muted">${counts}</p>
    <span class="for-readers">${Math.round(mean)} средний</span>
    ${renderFigures(lowest, mean, highest)}
    <div class="device-workout-chart-column">
      <p class="device-workout-axis-y" aria-hidden="true">${chart.axisValues.map(value => html`<span style="inset-block-start: ${getHeight(chart, value)}%">${value}</span> `)}</p>
      ${renderDrawing(chart)}
      ${renderTimeLabels(chart.axis)}
    </div>
    ${renderZonePanel(chart.zones, '', 'watch-heart-rate-approved-zone-row')}
  </div>`
}

/** What the watch tells of the pulse without its points: no line, and only zones that it has counted itself. */
export function renderDeviceWorkoutHeartRateSummary(workout: DeviceWorkout): Markup | null {
  const { min, avg, max } = getDeviceWorkoutSummaryHeartRateStats(workout)
  if ((min ?? avg ?? max) === null) return null
  return html`<div class="device-workout-series heartRate">
    <p class="device-workout-source muted">СВОДКА ЧАСОВ</p>
    <h3>Пульс тренировки</h3>
    ${renderFigures(min, avg, max)}
    ${renderDeviceWorkoutRawZones(workout)}
  </div>`
}

function renderFigures(min: number | null, avg: number | null, max: number | null): Markup {
  const figures = Object.entries({ Мин: min, Сред: avg, Макс: max })
  return html`<div class="tiles">${figures.map(
    ([label, value]) =>
      html`<div class="tile"><span>${label}</span> <strong>${value === null ? '-' : Math.round(value)}</strong></div>`,
  )}</div>`
}

/** In a box of 100 by 100 that the page stretches: 8 is the top of the scale, 92 its foot. */
function getHeight({ lower, upper }: DeviceWorkoutHeartRateDetailChart, value: number): string {
  return (92 - ((value - lower) / Math.max(1, upper - lower)) * 84).toFixed(2)
}

function renderDrawing(chart: DeviceWorkoutHeartRateDetailChart): Markup {
  const { drawn, mean, lower, upper, axis, axisValues, zones } = chart
  const x = (time: number) => getPlaceOnAxis(axis, time).toFixed(2)
  const y = (value: number) => getHeight(chart, value)
  // The highest point of all is always among those that are drawn.
  const peak = drawn.reduce((best, point) => (point.value > best.value ? point : best))
  return html`<svg viewBox="0 0 100 100" preserveAspectRatio="none" role="img" aria-label="График пульса тренировки">
    ${zones.map(zone => {
      const [top, bottom] = [Math.min(upper, zone.upper), Math.max(lower, zone.lower)]
      if (bottom >= top) return null
      return html`<rect class="hr-zone-strip z${zone.zone}" x="0" y="${y(top)}" width="1.7" height="${(Number(y(bottom)) - Number(y(top))).toFixed(2)}"/>`
    })}
    ${axisValues.map(value => html`<line class="grid" x1="0" y1="${y(value)}" x2="100" y2="${y(value)}"/>`)}
    <line class="average" x1="0" y1="${y(mean)}" x2="100" y2="${y(mean)}"/>
    <line class="coverage" x1="${x(drawn[0]?.sampledAt ?? 0)}" y1="97" x2="${x(drawn.at(-1)?.sampledAt ?? 0)}" y2="97"/>
    ${splitAtGaps(drawn, getLongestBridge(axis, drawn)).map(
      run =>
        html`<polyline class="heart-rate" points="${run.map(({ sampledAt, value }) => `${x(sampledAt)},${y(value)}`).join(' ')}"/>`,
    )}
    <line class="peak-line" x1="${x(peak.sampledAt)}" y1="${y(peak.value)}" x2="${x(peak.sampledAt)}" y2="96"/>
    <line class="peak-dot" x1="${x(peak.sampledAt)}" y1="${y(peak.value)}" x2="${x(peak.sampledAt)}" y2="${y(peak.value)}"/>
  </svg>`
}
