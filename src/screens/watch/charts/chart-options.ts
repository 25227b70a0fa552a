import type uPlot from 'uplot'
import { formatMobileChartTime } from '../../../lib/dates'
import { formatMinutesAndSeconds } from '../../../lib/device-health/clock-texts'
import type { MobileChartPayload } from './chart-payloads'

const GRID: uPlot.Axis.Grid = { stroke: 'rgba(100, 116, 139, 0.18)', width: 1 }
const AXIS: uPlot.Axis = { stroke: '#64748b', grid: GRID, ticks: { show: false } }

/** Half of what is shown around readings of one and the same moment, in seconds. */
const AROUND_A_MOMENT = 1800

/** A finger that moves less than this has only touched the chart. */
const LEAST_DRAG = 10

/** Of an axis without decimals, which would write 97.5 as 98. */
const WHOLE_STEPS = [1, 2, 5, 10, 20, 50, 100, 200, 500, 1000]

/** Readings with a gap on both sides. */
function findLonePoints({ data }: uPlot, series: number, isShown: boolean): number[] | null {
  const values = data[series] ?? []
  if (isShown) return null
  return Array.from(values, (_, index) => index).filter(
    index => values[index] != null && values[index - 1] == null && values[index + 1] == null,
  )
}

/** The value axis stays as it is; a drag chooses a stretch of time. */
export function buildMobileChartOptions(
  payload: MobileChartPayload,
  width: number,
  height: number,
): uPlot.Options {
  const { average, color, format, label, lower } = payload
  // Without any height the component never finishes its axis.
  const upper = Math.max(payload.upper, lower + 1)
  const [first = 0, last = first] = [payload.x[0], payload.x.at(-1)]
  const isOneMoment = first === last
  const x: uPlot.Scale = {
    time: true,
    ...(isOneMoment && { range: [first - AROUND_A_MOMENT, first + AROUND_A_MOMENT] }),
  }
  // A line without any length cannot be seen.
  const line: uPlot.Series = { points: { show: isOneMoment, filter: findLonePoints } }
  return {
    width,
    height,
    // The latest value stands to the right of its line, and so does half of the last time.
    padding: [8, 40, 4, 0],
    legend: { show: false },
    cursor: { drag: { x: true, y: false, dist: LEAST_DRAG }, points: { show: false } },
    scales: { x, y: { range: [lower, upper] } },
    axes: [
      { ...AXIS, size: 28, values: (_, ticks) => ticks.map(formatMobileChartTime) },
      {
        ...AXIS,
        size: 48,
        ...(format !== 'decimal' && { incrs: WHOLE_STEPS }),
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

/** Marks the latest value with a dot at the end of the line, and writes it into the margin beside the dot. */
export function drawLatestValue({ bbox, ctx, root, valToPos }: uPlot, payload: MobileChartPayload): void {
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
