import type uPlot from 'uplot'
import { formatMobileChartTime } from '../../../lib/dates'
import { formatMinutesAndSeconds } from '../../../lib/device-health/clock-texts'
import type { MobileChartPayload } from './chart-payloads'

const GRID: uPlot.Axis.Grid = { stroke: 'rgba(100, 116, 139, 0.18)', width: 1 }
const AXIS: uPlot.Axis = { stroke: '#64748b', grid: GRID, ticks: { show: false } }

/** The time that is shown before and after the samples if all of them have the same timestamp. */
const SINGLE_TIME_MARGIN_SECONDS = 1800

/** The minimum length of a drag that changes the zoom. A shorter drag counts as a tap. */
const MIN_DRAG_PX = 10

/** Steps between the labels of an axis without decimals. A step of 2.5 would label 97.5 as 98. */
const INTEGER_AXIS_STEPS = [1, 2, 5, 10, 20, 50, 100, 200, 500, 1000]

/**
 * Returns the indexes of the points with a gap on both sides. They are drawn as dots, because no line leads
 * through them. Returns null if all points are drawn as dots anyway.
 */
function findIsolatedPoints({ data }: uPlot, series: number, areAllPointsDrawn: boolean): number[] | null {
  const values = data[series] ?? []
  if (areAllPointsDrawn) return null
  return Array.from(values, (_, index) => index).filter(
    index => values[index] != null && values[index - 1] == null && values[index + 1] == null,
  )
}

/**
 * Returns the options for the chart component. The user can zoom into a time range by dragging. The value
 * axis doesn't change.
 */
export function buildMobileChartOptions(
  payload: MobileChartPayload,
  width: number,
  height: number,
): uPlot.Options {
  const { average, color, format, label, lower } = payload
  // Prevents an endless loop of the component, which occurs if both ends of the value axis are equal.
  const upper = Math.max(payload.upper, lower + 1)
  const [first = 0, last = first] = [payload.x[0], payload.x.at(-1)]
  const hasSingleTime = first === last
  const x: uPlot.Scale = {
    time: true,
    ...(hasSingleTime && { range: [first - SINGLE_TIME_MARGIN_SECONDS, first + SINGLE_TIME_MARGIN_SECONDS] }),
  }
  // Draws dots if all samples have the same timestamp, because a line without length is invisible.
  const line: uPlot.Series = { points: { show: hasSingleTime, filter: findIsolatedPoints } }
  return {
    width,
    height,
    // Leaves room on the right for the latest value, and for half of the last time label.
    padding: [8, 40, 4, 0],
    legend: { show: false },
    cursor: { drag: { x: true, y: false, dist: MIN_DRAG_PX }, points: { show: false } },
    scales: { x, y: { range: [lower, upper] } },
    axes: [
      { ...AXIS, size: 28, values: (_, ticks) => ticks.map(formatMobileChartTime) },
      {
        ...AXIS,
        size: 48,
        ...(format !== 'decimal' && { incrs: INTEGER_AXIS_STEPS }),
        values: (_, ticks) => ticks.map(value => formatMobileChartValue(value, payload)),
      },
    ],
    series: [
      {},
      { ...line, label, stroke: color, fill: `${color}17`, width: 2.4 },
      ...(average === null
        ? []
        : [{ ...line, label: 'Среднее', stroke: 'rgba(173, 106, 21, 0.75)', width: 1.2, dash: [6, 5] }]),
    ],
  }
}

/**
 * Draws a dot at the latest value and writes the value next to it, unless the user has zoomed to an earlier
 * time.
 */
export function drawLatestValueLabel(
  { bbox, ctx, root, valToPos }: uPlot,
  payload: MobileChartPayload,
): void {
  const [time, value] = [payload.x.at(-1), payload.y.at(-1)]
  if (time === undefined || value === undefined) return
  const x = valToPos(time, 'x', true)
  const y = valToPos(value, 'y', true)
  const isZoomedAway = x < bbox.left || x > bbox.left + bbox.width + 1
  if (isZoomedAway) return
  const scale = window.devicePixelRatio
  ctx.save()
  ctx.fillStyle = payload.color
  ctx.beginPath()
  ctx.arc(x, y, 4.5 * scale, 0, 2 * Math.PI)
  ctx.fill()
  ctx.fillStyle = '#14212b'
  ctx.font = `700 ${12 * scale}px ${getComputedStyle(root).fontFamily}`
  ctx.textAlign = 'start'
  ctx.textBaseline = 'middle'
  ctx.fillText(formatMobileChartValue(value, payload), x + 8 * scale, y)
  ctx.restore()
}

export function formatMobileChartValue(
  value: number,
  { format }: Pick<MobileChartPayload, 'format'>,
): string {
  if (!Number.isFinite(value)) return ''
  if (format === 'pace') return formatMinutesAndSeconds(value)
  return `${value.toFixed(format === 'decimal' ? 1 : 0)}${format === 'percent' ? '%' : ''}`
}
