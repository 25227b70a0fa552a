import type { CoachReadinessChartDefinition } from './chart-definitions'
import { shouldRenderCoachMetricValueLabel } from './chart-rules'

interface Place {
  x: number
  y: number
  text: string
}

interface ValueLabel extends Place {
  anchor: 'start' | 'middle' | 'end'
}

/** The outer labels are held inside the drawing. */
const FIRST_X = 42
const LAST_X = 282
const TOP = 11
const ABOVE_POINT = 8
/** In a wide type. */
const DIGIT_WIDTH = 7
const POINT_WIDTH = 3
const LINE_HEIGHT = 10

/** The figures above their points. None covers another or the axis; the newest comes first. */
export function placeValueLabels(
  points: readonly Place[],
  ticks: readonly Omit<Place, 'x'>[],
  definition: Pick<CoachReadinessChartDefinition, 'hasValueLabels'>,
): ValueLabel[] {
  const taken = ticks.map(({ text, y }) => getBox({ anchor: 'start', text, x: 0, y: y + 3 }))
  const placed: ValueLabel[] = []
  for (const [index, point] of [...points.entries()].reverse()) {
    if (!shouldRenderCoachMetricValueLabel(index, points.length, definition)) continue
    const label = placeLabel(point)
    const box = getBox(label)
    if (taken.some(other => isOverlapping(box, other))) continue
    taken.push(box)
    placed.unshift(label)
  }
  return placed
}

function placeLabel({ text, x, y }: Place): ValueLabel {
  const anchor = x < FIRST_X ? 'end' : x > LAST_X ? 'start' : 'middle'
  return { anchor, text, x: Math.min(Math.max(x, FIRST_X), LAST_X), y: Math.max(TOP, y - ABOVE_POINT) }
}

function getBox({ anchor, text, x, y }: ValueLabel) {
  const width = text.replace('.', '').length * DIGIT_WIDTH + (text.includes('.') ? POINT_WIDTH : 0)
  const left = { start: x, middle: x - width / 2, end: x - width }[anchor]
  return { left, right: left + width, y }
}

type Box = ReturnType<typeof getBox>

function isOverlapping(one: Box, other: Box): boolean {
  return one.left < other.right && other.left < one.right && Math.abs(one.y - other.y) < LINE_HEIGHT
}
