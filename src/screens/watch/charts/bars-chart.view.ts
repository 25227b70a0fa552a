/*
 * Draws the values as plain HTML elements whose heights are percentages of the range from `lower`
 * to `upper`. The samples are thinned out first, but the average line uses the payload's own
 * average, so it isn't affected by dropped bars.
 */
import { limitDeviceWorkoutSamples } from '../../../lib/device-health/charts/graph-samples'
import { html, type Markup } from '../../../lib/markup'
import type { MobileChartPayload } from './chart-payloads'

const MAX_BARS = 54

export const renderTooFewSamplesNote = (): Markup =>
  html`<p class="watch-empty-note">Недостаточно точек для графика.</p>`

/**
 * Renders a bar chart from HTML elements. The distance between the bars doesn't depend on the time between
 * their values.
 */
export function renderMobileBarsChart(
  payload: MobileChartPayload,
  className: string,
  height: number,
): Markup {
  const { x, y, lower, upper, average, title } = payload
  if (x.length < 2 || x.length !== y.length) return renderTooFewSamplesNote()
  // At least 1, so that equal or reversed ends can't cause a division by zero or negative heights.
  const span = Math.max(1, upper - lower)
  // With `lower` 40 and `upper` 120, 80 becomes 50.0%, and 41 becomes 1.3% or, with `least` 4,
  // 4.0%. The bars use 4 to stay visible at the bottom of the scale.
  const toPercent = (value: number, least: number) =>
    `${Math.min(100, Math.max(least, ((value - lower) / span) * 100)).toFixed(1)}%`
  const bars = limitDeviceWorkoutSamples(
    y.map(value => ({ value })),
    MAX_BARS,
  )
  return html`<div class="mobile-line-chart mobile-bars-chart ${className}" style="--mobile-bars-height: ${height}px">
    <div class="mobile-bars-plot" role="img" aria-label="${title}">
      ${average !== null && html`<span class="mobile-bars-average" style="inset-block-end: ${toPercent(average, 0)}"></span>`}
      ${bars.map(({ value }) => html`<i style="block-size: ${toPercent(value, 4)}"></i>`)}
    </div>
  </div>`
}
