/**
 * What a line chart draws. A screen is built as text, so it leaves a host element and registers the data under its id;
 * `line-charts.ts` draws them once the page stands.
 */
import { todayValue } from '../../../lib/dates'
import {
  limitDeviceWorkoutSamples,
  splitAtGaps,
  type WatchTimedPoint,
} from '../../../lib/device-health/charts/graph-samples'
import { html, type Markup } from '../../../lib/markup'

export interface MobileChartPayload {
  /** Whole Unix seconds, ascending. */
  x: readonly number[]
  /** A value for each moment. */
  y: readonly number[]
  /** Of all values, also of those that are not drawn; null draws no line. */
  average: number | null
  /** The ends of the value axis, whatever is zoomed. */
  lower: number
  upper: number
  label: string
  title: string
  color: string
  /** A pace is in seconds per kilometre. */
  format: 'integer' | 'percent' | 'pace' | 'decimal'
}

/** More points than a phone is wide draw nothing new. */
const DRAWN_POINTS = 900

/** The points must be in the order of their moments. */
export function toChartPoints(points: readonly WatchTimedPoint[]): Pick<MobileChartPayload, 'x' | 'y'> {
  const drawn = limitDeviceWorkoutSamples(points, DRAWN_POINTS)
  return {
    x: drawn.map(({ sampledAt }) => Math.round(sampledAt / 1000)),
    y: drawn.map(({ value }) => value),
  }
}

/** Between two readings that are further apart nothing is known. */
const LONGEST_BRIDGE_MS = 90 * 60_000

/** What a line goes through, with a value of null in each gap. */
export function toLineData({ x, y }: MobileChartPayload): [times: number[], values: (number | null)[]] {
  const points = x.map((time, index) => ({ sampledAt: time * 1000, time, value: y[index] ?? null }))
  const runs = splitAtGaps(points, LONGEST_BRIDGE_MS)
  const parted = runs.flatMap((run, index) =>
    index === 0 ? run : [{ time: (run[0]?.time ?? 0) - 1, value: null }, ...run],
  )
  return [parted.map(({ time }) => time), parted.map(({ value }) => value)]
}

const mobileChartPayloads = new Map<string, MobileChartPayload>()

/** The id holds until the next render. */
export function registerMobileChartPayload(payload: MobileChartPayload): string {
  const id = `chart-${mobileChartPayloads.size + 1}`
  mobileChartPayloads.set(id, payload)
  return id
}

export function findMobileChartPayload(id: string): MobileChartPayload | null {
  return mobileChartPayloads.get(id) ?? null
}

/** Before the markup is built, or the new charts would be lost. */
export function resetMobileChartPayloads(): void {
  mobileChartPayloads.clear()
}

/**
 * Its name to keep is what it shows, the day and the time zone of its axis: a chart of the same name goes on where the last
 * one was.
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
