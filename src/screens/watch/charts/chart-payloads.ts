/**
 * The data of the line charts. The markup of a screen contains only an empty host element for each chart.
 * When this markup is on the page, `line-charts.ts` finds the data here by its id and draws the chart.
 */
import { todayValue } from '../../../lib/dates'
import {
  limitDeviceWorkoutSamples,
  splitAtGaps,
  type WatchTimedPoint,
} from '../../../lib/device-health/charts/graph-samples'
import { html, type Markup } from '../../../lib/markup'

export interface MobileChartPayload {
  /** Timestamps in whole Unix seconds, ascending. */
  x: readonly number[]
  /** The value for each timestamp. */
  y: readonly number[]
  /**
   * The average of all values, including those that are not drawn. If this is null, no average line is drawn.
   */
  average: number | null
  /** `lower` and `upper` are the ends of the value axis. They stay the same when the user zooms. */
  lower: number
  upper: number
  label: string
  title: string
  color: string
  /** How a value is shown. With `pace`, the values are in seconds per kilometer. */
  format: 'integer' | 'percent' | 'pace' | 'decimal'
}

/** The maximum number of points in a chart. A phone is too narrow to show more. */
const MAX_POINTS = 900

/**
 * Converts samples to chart data, and leaves out some if there are too many. The samples must be sorted by
 * time.
 */
export function toChartPoints(points: readonly WatchTimedPoint[]): Pick<MobileChartPayload, 'x' | 'y'> {
  const drawn = limitDeviceWorkoutSamples(points, MAX_POINTS)
  return {
    x: drawn.map(({ sampledAt }) => Math.round(sampledAt / 1000)),
    y: drawn.map(({ value }) => value),
  }
}

/** The longest time between two points that a line connects. */
const MAX_GAP_MS = 90 * 60_000

/** Returns the times and values of the line, with a null value in each gap. */
export function toLineDataWithGaps({
  x,
  y,
}: MobileChartPayload): [times: number[], values: (number | null)[]] {
  const points = x.map((time, index) => ({ sampledAt: time * 1000, time, value: y[index] ?? null }))
  const runs = splitAtGaps(points, MAX_GAP_MS)
  const pointsWithGaps = runs.flatMap((run, index) =>
    index === 0 ? run : [{ time: (run[0]?.time ?? 0) - 1, value: null }, ...run],
  )
  return [pointsWithGaps.map(({ time }) => time), pointsWithGaps.map(({ value }) => value)]
}

const mobileChartPayloads = new Map<string, MobileChartPayload>()

/** Stores the data of a chart and returns its id, which is valid until the next render. */
export function registerMobileChartPayload(payload: MobileChartPayload): string {
  const id = `chart-${mobileChartPayloads.size + 1}`
  mobileChartPayloads.set(id, payload)
  return id
}

export function findMobileChartPayload(id: string): MobileChartPayload | null {
  return mobileChartPayloads.get(id) ?? null
}

/**
 * Deletes the data of all charts. Call this before the markup of a screen is built, so that the data of the
 * new charts is kept.
 */
export function resetMobileChartPayloads(): void {
  mobileChartPayloads.clear()
}

/**
 * Renders the host element of a line chart. Its `data-keep` name consists of title, date and time zone. A
 * chart with the same name keeps its zoom during a render.
 */
export function renderMobileLineChart(
  payload: MobileChartPayload,
  className: string,
  height: number,
): Markup {
  const [first = 0] = payload.x
  const start = new Date(first * 1000)
  return html`<div class="mobile-line-chart ${className}" data-keep="${payload.title} ${todayValue(start)} ${start.getTimezoneOffset()}" data-line-chart-id="${registerMobileChartPayload(payload)}" data-line-chart-height="${height}">
    <div class="mobile-line-plot" role="img" aria-label="${payload.title}"></div>
    <button class="mobile-line-reset" type="button" hidden>Весь график</button>
  </div>`
}
