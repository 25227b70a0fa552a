/*
 * Turns the readiness entries of an athlete into a card with the latest value, the trend and an
 * SVG line chart. Entries without a number for the metric are dropped first, and the remaining
 * points feed the trend, the scale and the drawing. The scale comes from `chart-rules.ts` and the
 * label positions from `value-labels.ts`; the code here converts values to coordinates and writes
 * the markup.
 */
import { formatDate, formatShortDate } from '../../../lib/dates'
import { isFiniteNumber } from '../../../lib/guards'
import { html, type Markup } from '../../../lib/markup'
import type { CoachReadinessChartMetric } from '../../../storage/chart-preferences'
import type { CoachAthlete } from '../../../types/coach-review'
import type { ReadinessEntry } from '../../../types/readiness'
import { COACH_READINESS_CHART_DEFINITIONS, type CoachReadinessChartDefinition } from './chart-definitions'
import {
  type CoachReadinessChartScale,
  formatCoachReadinessAxisValue,
  formatCoachReadinessMetricTrend,
  getCoachReadinessChartScale,
  getCoachReadinessMetricTrendClass,
  shouldRenderCoachMetricValueLabel,
} from './chart-rules'
import { placeValueLabels } from './value-labels'

/** Sizes within the SVG, which is 300 wide. Charts with value labels are higher. */
const WIDTH = 300
/**
 * The lines and points lie between LEFT and RIGHT. The space to the left holds the axis values,
 * which begin at x = 0.
 */
const LEFT = 34
const RIGHT = 290
const BOTTOM_MARGIN = 18
/**
 * The larger top margin leaves room for a value above the highest point.
 */
const WITH_LABELS = { height: 132, top: 28 }
const WITHOUT_LABELS = { height: 116, top: 14 }
const LAST_DATE_X = 248
/**
 * The strip at the bottom for the dates. Its top edge is passed to `placeValueLabels`.
 */
const DATES_HEIGHT = 12

export interface MetricPoint {
  entry: Pick<ReadinessEntry, 'entryDate'>
  value: number
}

/**
 * Renders the latest value of a metric, its change since the first entry, and a line chart. `entries` must be
 * sorted by date, oldest first. `isValueRepeated` hides the latest value, because the screen also shows it
 * above the charts.
 */
export function renderCoachReadinessMetricChart(
  entries: readonly ReadinessEntry[],
  metric: CoachReadinessChartMetric,
  athlete: CoachAthlete | null,
  isValueRepeated = false,
): Markup {
  const definition = COACH_READINESS_CHART_DEFINITIONS[metric]
  const { label, lineClass, reference, unit } = definition
  // Zero is a valid answer, for example no pain, so only null removes an entry. The number of
  // measurements shown in the card counts these points, not the entries.
  const points = entries.flatMap(entry => {
    const value = toNumberOrNull(entry[definition.field])
    return value === null ? [] : [{ entry, value }]
  })
  // With a single point, both are the same one, so the change is 0.
  const [first, last] = [points[0], points.at(-1)]
  if (!first || !last) {
    return html`<article class="metric-chart ${lineClass}">
      <header>
        <p>${label}</p>
        <span class="chip is-watch">нет данных</span>
        <p>Спортсмен ещё не отправлял этот показатель.</p>
      </header>
    </article>`
  }
  // Rounded before use, so that the text and the color of the chip are based on the same number.
  // Otherwise a weight change of 0.01 would count as a change but read "+0.0".
  const delta = Number((last.value - first.value).toFixed(definition.decimals))
  const scale = getCoachReadinessChartScale(
    points.map(({ value }) => value),
    definition,
  )
  return html`<article class="metric-chart ${lineClass}">
    <header>
      <p>${label}</p>
      <strong class="figure ${isValueRepeated && 'visually-hidden'}">${formatCoachReadinessAxisValue(last.value, definition)} ${
        unit && html`<span class="unit">${unit}</span>`
      }</strong>
      <small><span class="visually-hidden">${formatDate(last.entry.entryDate)} ·</span> ${points.length} замеров</small>
      <span class="chip ${getCoachReadinessMetricTrendClass(delta, definition)}">${formatCoachReadinessMetricTrend(
        delta,
        definition,
      )}</span>
    </header>
    ${renderCoachReadinessMetricSvg(points, definition, scale, toNumberOrNull(reference && athlete?.[reference]))}
  </article>`
}

/** Renders the line chart. `points` must not be empty. */
export function renderCoachReadinessMetricSvg(
  points: readonly MetricPoint[],
  definition: CoachReadinessChartDefinition,
  scale: CoachReadinessChartScale,
  referenceValue: number | null,
): Markup {
  // The height of the SVG and the top of the plot must come from the same set, since `bottom` is
  // derived from the height: 132 - 18 = 114 with labels, 116 - 18 = 98 without.
  const { height, top } = definition.hasValueLabels ? WITH_LABELS : WITHOUT_LABELS
  const bottom = height - BOTTOM_MARGIN
  // Gives 0 at the bottom of the axis and 1 at its top. The divisor is at least 1, which rules out
  // a division by zero.
  const toFraction = (value: number) => (value - scale.min) / Math.max(scale.max - scale.min, 1)
  // In SVG, y grows downwards, so larger values get a smaller y. A pulse of 58 on an axis from 45
  // to 65 has the fraction 0.65 and lands at 114 - 86 * 0.65 = 58.1.
  const toY = (fraction: number) => bottom - (bottom - top) * fraction
  // Points are spaced evenly by index, not by date, so skipped days leave no gap. Three points lie
  // at x = 34, 162 and 290, and a single one at 34. The fraction is clamped, so a value beyond a
  // fixed axis is drawn at its edge, while its text keeps the real number.
  const positions = points.map(({ value }, index) => ({
    x: LEFT + ((RIGHT - LEFT) * index) / Math.max(points.length - 1, 1),
    y: toY(Math.min(Math.max(toFraction(value), 0), 1)),
    text: formatCoachReadinessAxisValue(value, definition),
  }))
  const line = positions.map(({ x, y }) => `${x.toFixed(1)},${y.toFixed(1)}`).join(' ')
  const ticks = scale.ticks.map(tick => ({
    y: toY(toFraction(tick)),
    text: formatCoachReadinessAxisValue(tick, definition),
  }))
  // Each label carries the `index` of its point. The dots and the hidden values below use it to
  // find out which points have a visible label.
  const labels = definition.hasValueLabels ? placeValueLabels(positions, ticks, height - DATES_HEIGHT) : []
  // The markup also contains the values of other points, which CSS hides.
  const hiddenValues = positions.filter(
    (_, index) =>
      shouldRenderCoachMetricValueLabel(index, positions.length, definition) &&
      !labels.some(label => label.index === index),
  )
  // Not clamped, unlike the points: a usual value outside the axis gets no line, because a line at
  // the edge would show a wrong value.
  const referenceY = referenceValue === null ? null : toY(toFraction(referenceValue))
  // The area follows the line and is closed through two corners at the bottom, below the last
  // point and at LEFT, where the first point lies.
  return html`<svg viewBox="0 0 ${WIDTH} ${height}" role="img" aria-label="График ${definition.label.toLowerCase()}">
    ${ticks.map(
      ({ text, y }) => html`${renderHorizontalLine('chart-grid', y)}
        <text class="chart-axis" x="0" y="${(y + 3).toFixed(1)}">${text}</text>`,
    )}
    ${referenceY !== null && referenceY >= top && referenceY <= bottom && renderHorizontalLine('chart-reference', referenceY)}
    <polygon class="chart-area" points="${line} ${positions.at(-1)?.x.toFixed(1)},${bottom} ${LEFT},${bottom}"/>
    <polyline class="chart-line" points="${line}"/>
    ${positions.map(
      ({ x, y }, index) =>
        html`<circle class="chart-dot ${labels.some(label => label.index === index) && 'is-labeled'}" cx="${x.toFixed(1)}" cy="${y.toFixed(1)}" r="3.7"/>`,
    )}
    <g class="chart-values">
      ${labels.map(({ text, x, y }) => html`<text x="${x.toFixed(1)}" y="${y.toFixed(1)}">${text}</text>`)}
      ${hiddenValues.map(({ text }) => html`<text class="visually-hidden">${text}</text>`)}
    </g>
    <text class="chart-axis" x="${LEFT}" y="${height - 2}">${formatShortDate(points[0]?.entry.entryDate)}</text>
    <text class="chart-axis" x="${LAST_DATE_X}" y="${height - 2}">${formatShortDate(points.at(-1)?.entry.entryDate)}</text>
  </svg>`
}

/** Returns null if the value is missing, which can happen in older entries. */
export function toNumberOrNull(value: unknown): number | null {
  return isFiniteNumber(value) ? value : null
}

/**
 * Draws across the full width of the plot, for both the grid and the usual value.
 */
function renderHorizontalLine(className: string, y: number): Markup {
  return html`<line class="${className}" x1="${LEFT}" y1="${y.toFixed(1)}" x2="${RIGHT}" y2="${y.toFixed(1)}"/>`
}
