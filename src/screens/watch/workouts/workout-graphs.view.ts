/**
 * Bar charts for the series of a workout, such as heart rate or pace, and the note that replaces them if
 * there is no data.
 */
import {
  buildAdaptiveHeartRateScale,
  buildWorkoutScale,
} from '../../../lib/device-health/charts/chart-scales'
import {
  buildDeviceWorkoutGraphSeries,
  type DeviceWorkoutGraphSeries,
  getSeriesRange,
} from '../../../lib/device-health/charts/workout-graph-series'
import { getEstimatedHeartRateMax } from '../../../lib/device-health/workouts/heart-rate-zones'
import type { WatchWorkoutDetailContext } from '../../../lib/device-health/workouts/workout-metrics'
import { html, type Markup } from '../../../lib/markup'
import type { DeviceWorkout } from '../../../types/device-health'
import { renderMobileBarsChart } from '../charts/bars-chart.view'
import { buildDeviceWorkoutChartPayload } from '../charts/workout-charts'
import { getAxisPercent, getWorkoutTimeAxis, renderTimeLabels, type TimeAxis } from './time-axis'
import {
  getDeviceWorkoutHeartRateZonesForRender,
  renderDeviceWorkoutRawZoneSummary,
  renderZonePanel,
} from './zone-rows.view'

const BARS_HEIGHT = 158

/** Renders the chart of the first series, and only the names of the others. */
export function renderDeviceWorkoutGraph(
  workout: DeviceWorkout,
  context: WatchWorkoutDetailContext | null,
  series: readonly DeviceWorkoutGraphSeries[] = buildDeviceWorkoutGraphSeries(workout, context),
): Markup {
  // An omitted `series` is built here, but an empty list is kept. A caller can thus ask for the
  // fallback directly.
  const [main, ...others] = series
  // Zones from the watch are still useful without samples, so the general note appears only if
  // these are missing too.
  if (!main) return renderDeviceWorkoutRawZoneSummary(workout) ?? renderNoGraphsNote()
  return html`<div class="device-workout-graph">
    ${renderDeviceWorkoutSeriesGraph(main, workout)}
    ${others.length > 0 && html`<p class="device-workout-secondary-series muted">${others.map(({ label }) => html`<span>${label}</span> `)}</p>`}
  </div>`
}

const renderNoGraphsNote = () => html`<section class="watch-workout-data-note">
  <strong>Графики пока недоступны</strong>
  <p>Часы отдали тренировку, но без точек пульса, SpO2 или стресса рядом со стартом. После следующей синхронизации данные появятся здесь, если часы их передадут.</p>
</section>`

/** Renders a bar chart of one series. For the heart rate, also renders how long each zone was. */
export function renderDeviceWorkoutSeriesGraph(
  series: DeviceWorkoutGraphSeries,
  workout: DeviceWorkout,
): Markup {
  const { key, label, detail, valueLabel } = series
  // The highest value is also used to estimate the maximum heart rate, from which zones are
  // calculated if the watch has sent none.
  const { lowest, highest, mean } = getSeriesRange(series)
  const isHeartRate = key === 'heartRate'
  // The heart rate caption names only the unit, while other series have their minimum, mean and
  // maximum here. The filter below drops an empty detail, so no separator is left at the end.
  const valuesText = isHeartRate
    ? 'ЧСС, уд/мин'
    : `мин ${valueLabel(lowest)} · сред ${valueLabel(mean)} · макс ${valueLabel(highest)}`
  const chartColumn = renderChartColumn(series, workout)
  return html`<div class="device-workout-series ${key}">
    <p class="device-workout-series-caption"><strong>${label}</strong> <small>${[valuesText, detail].filter(Boolean).join(' · ')}</small></p>
    ${
      isHeartRate
        ? html`<div class="device-workout-heart-rate-layout">
          ${chartColumn}
          ${renderZonePanel(getDeviceWorkoutHeartRateZonesForRender(workout, series, getEstimatedHeartRateMax(highest)))}
        </div>`
        : chartColumn
    }
  </div>`
}

/**
 * Renders the bars with the time labels and the coverage below them. The vertical scale comes from
 * the range of the values, with a separate rule for the heart rate. The horizontal axis is the
 * workout itself, or the span of the samples if some lie outside it.
 */
function renderChartColumn(series: DeviceWorkoutGraphSeries, workout: DeviceWorkout): Markup {
  const { key, samples } = series
  const { lowest, highest, mean } = getSeriesRange(series)
  const { lower, upper } =
    key === 'heartRate'
      ? buildAdaptiveHeartRateScale(lowest, highest)
      : buildWorkoutScale(key, lowest, highest)
  const first = samples[0]?.sampledAt ?? 0
  const last = samples.at(-1)?.sampledAt ?? 0
  // The axis is null if no range longer than zero can be found. The labels and the coverage are
  // then left out, because positions on the axis are calculated by dividing by its length.
  const axis = getWorkoutTimeAxis(workout, first, last)
  const payload = buildDeviceWorkoutChartPayload(series, lower, upper, mean)
  return html`<div class="device-workout-chart-column">
    ${renderMobileBarsChart(payload, `is-workout is-${key}`, BARS_HEIGHT)}
    ${axis && [renderTimeLabels(axis), renderCoverage(axis, first, last, key === 'heartRate')]}
  </div>`
}

/** Renders a bar that shows for which part of the workout there are samples. */
function renderCoverage(axis: TimeAxis, first: number, last: number, isNamed: boolean): Markup {
  // For a workout of 60 minutes with samples from minute 15 to 45, the bar starts at 25% and is
  // 50% wide.
  const start = getAxisPercent(axis, first)
  // The minimum of 2% keeps a very short span visible. It applies only to the bar, not to the
  // percentage in the note.
  const width = Math.max(2, getAxisPercent(axis, last) - start)
  // Moves the span of the samples to the start of the axis to get its share of the whole, 50% in
  // the example above. Only the first and last sample count, so pauses between them don't lower
  // the share. If the axis is the span of the samples itself, the share is 100%.
  const share = getAxisPercent(axis, axis.start + last - first)
  // Only the heart rate chart spells out the percentage. The others have just the bar.
  return html`<div class="device-workout-coverage-bar"><i style="margin-inline-start: ${start.toFixed(2)}%; inline-size: ${width.toFixed(2)}%"></i></div>
    ${isNamed && html`<p class="device-workout-coverage-note">Покрытие данных: ${Math.round(share)}%</p>`}`
}
